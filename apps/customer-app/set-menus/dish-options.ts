/** The options of one chosen dish. */
import { html } from 'lit-html'
import {
  type DishPick,
  dishOfPick,
  optionGroupsOf,
  picksOf,
  withPicks,
} from '../../../domain/set-menus/index.ts'
import { formatPrice } from '../../shared/currency.ts'
import { choices } from '../../shared/kit/fields.ts'
import { type Form, newForm, openForm } from '../../shared/kit/form.ts'
import type { ModifierGroup } from '../state.ts'
import { changeMenus, composing, larder } from './composing.ts'

/** The names of the ticked options, by group. */
type Ticked = Record<string, string[]>

/** Leaving the dialog keeps the dish as it was. */
export async function openDmPickCustomizer(courseId: string, pickId: string) {
  const menus = composing()
  const pick = menus && picksOf(menus.composition, courseId).find(({ id }) => id === pickId)
  if (!pick) return
  const groups = optionGroupsOf(larder(), dishOfPick(menus.composition, pick)?.producto_id)
  const before = pick._modifiers_flat ?? []
  const form = newForm<Ticked>(
    'dish',
    Object.fromEntries(
      groups.map(({ id }) => [id, before.flatMap(({ grupo, opcion }) => (grupo === id && opcion) || [])]),
    ),
  )
  const isSaved = await openForm(form, {
    title: pick.nombre,
    fields: () => html`<p class="text-sm opacity-75">Personalizar plato</p>${optionFields(form, groups)}`,
  })
  if (!isSaved) return
  const _modifiers_flat: DishPick['_modifiers_flat'] = groups.flatMap(({ id, opciones }) =>
    opciones
      .filter(({ nombre }) => form.values[id].includes(nombre))
      .map(({ nombre, precio }) => ({ grupo: id, opcion: nombre, precio: Number(precio) || 0 })),
  )
  changeMenus(composition =>
    withPicks(
      composition,
      courseId,
      picksOf(composition, courseId).map(one => (one.id === pickId ? { ...one, _modifiers_flat } : one)),
    ),
  )
}

export const optionFields = (
  form: Form<Ticked>,
  groups: Pick<ModifierGroup, 'id' | 'nombre' | 'tipo' | 'opciones'>[],
) =>
  groups.map(({ id, nombre, tipo, opciones }) =>
    choices(form, id, {
      label: `${nombre} - ${tipo === 'radio' ? 'Elige uno' : 'Puedes elegir varios'}`,
      atMostOne: tipo === 'radio',
      even: true,
      options: Object.fromEntries(
        opciones.map(option => [
          option.nombre,
          html`<span class="min-w-0 wrap-anywhere">${option.nombre}</span>
            ${Number(option.precio) > 0 ? html`<span class="text-sm">+${formatPrice(option.precio)}</span>` : ''}`,
        ]),
      ),
    }),
  )
