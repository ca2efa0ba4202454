/** The options of a dish, chosen before it goes into the cart or into a set menu. */
import { html, nothing } from 'lit-html'
import { keptOption } from '../../../domain/options.ts'
import type { KeptOption } from '../../../domain/orders/order-line.ts'
import { formatPrice } from '../currency.ts'
import { choices, type Form, longText, newForm, openForm } from '../kit/index.ts'
import type { ModifierGroup, Product } from './records.ts'

/** Returns the options in the order of the sheet, and nothing when the person leaves it. */
export const openModifierSheet = async (dish: Pick<Product, 'nombre'>, groups: ModifierGroup[]) =>
  (await askWishes(dish, groups, false))?.options

/** The options, and a note for the kitchen. */
export async function askWishes(dish: Pick<Product, 'nombre'>, groups: ModifierGroup[], withNote = true) {
  const blank = groups.map(({ id, tipo }) => [id, tipo === 'radio' ? '0' : []])
  const form = newForm<{ note: string; [group: string]: string | string[] }>('options', {
    ...Object.fromEntries(blank),
    note: '',
  })
  const isConfirmed = await openForm(form, {
    title: dish.nombre || 'Personalizar',
    button: 'Añadir',
    fields: () => html`
      ${groups.map(group =>
        choices(form, group.id, {
          label: `${group.nombre} ${group.tipo === 'radio' ? '(elige 1)' : '(varios)'}`,
          options: asChoices(group),
          even: true,
        }),
      )}
      ${
        withNote
          ? longText(form, 'note', {
              label: 'Nota para el plato (opcional)',
              placeholder: 'Ej: sin cebolla, poco hecho...',
              most: 240,
            })
          : nothing
      }`,
  })
  if (!isConfirmed) return
  const { note, ...chosen } = form.values
  return { options: groups.flatMap(group => chosenOf(group, chosen[group.id])), note: note.trim() }
}

/** Fields for wishes about a dish of a set menu; `isFixed` says that it offers no options. */
export const menuDishFields = (
  form: Form<{ note: string; [group: string]: string | string[] }>,
  groups: ModifierGroup[],
  isFixed = !groups.length,
) => html`
  ${groups.map(group =>
    choices(form, group.id, {
      label: `${group.nombre} — ${group.tipo === 'radio' ? 'Elige uno' : 'Puedes elegir varios'}`,
      options: asChoices(group),
      atMostOne: group.tipo === 'radio',
      even: true,
    }),
  )}
  ${
    isFixed
      ? html`<p class="text-sm opacity-70">
          Este plato no tiene modificadores configurados. Usa la nota libre para cualquier indicación a cocina.
        </p>`
      : nothing
  }
  ${longText(form, 'note', {
    label: 'Nota para cocina',
    placeholder: 'Ej: sin salsa, sin guisantes, alérgico a frutos secos...',
    most: 300,
  })}`

/** The options of a group by their places, with what they cost. */
const asChoices = ({ opciones }: ModifierGroup) =>
  Object.fromEntries(
    opciones.map(({ nombre, precio }, place) => [
      place,
      html`<span class="min-w-0 break-words">${nombre}</span>
        ${Number(precio) ? html`<span class="money text-sm">+${formatPrice(precio)}</span>` : nothing}`,
    ]),
  )

/** Where the options of these names stand by now: the office may have changed the group since they were chosen. */
export const placesOf = ({ opciones }: ModifierGroup, names: string[]) => {
  const wanted = names.map(name => name.toLowerCase())
  return opciones.flatMap(({ nombre }, place) => (wanted.includes(nombre.toLowerCase()) ? String(place) : []))
}

/** Options at the chosen places. */
export const chosenOf = ({ id, opciones }: ModifierGroup, places: string | string[]): KeptOption[] =>
  opciones
    .filter((_option, place) => [places].flat().includes(String(place)))
    .map(option => keptOption(id, option))
