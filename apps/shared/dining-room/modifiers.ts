/** The options of a dish, chosen before it goes into the cart or into a set menu. */
import { html, nothing } from 'lit-html'
import { formatPrice } from '../currency.ts'
import { choices, newForm, openForm } from '../kit/index.ts'
import type { ModifierGroup, Product } from './records.ts'

/** Answers the options in the order of the sheet, and nothing when the person leaves it. */
export async function openModifierSheet(dish: Pick<Product, 'nombre'>, groups: ModifierGroup[]) {
  const blank = groups.map(({ id, tipo }) => [id, tipo === 'radio' ? '0' : []])
  const form = newForm<Record<string, string | string[]>>('options', Object.fromEntries(blank))
  const isConfirmed = await openForm(form, {
    title: dish.nombre || 'Personalizar',
    button: 'Añadir',
    fields: () =>
      groups.map(group =>
        choices(form, group.id, {
          label: `${group.nombre} ${group.tipo === 'radio' ? '(elige 1)' : '(varios)'}`,
          options: asChoices(group),
          even: true,
        }),
      ),
  })
  return isConfirmed && groups.flatMap(group => chosenOf(group, form.values[group.id]))
}

/** The options of a group by their places, with what they cost. */
export const asChoices = ({ opciones }: ModifierGroup) =>
  Object.fromEntries(
    opciones.map(({ nombre, precio }, place) => [
      place,
      html`<span class="min-w-0 break-words">${nombre}</span>
        ${Number(precio) ? html`<span class="money text-sm">+${formatPrice(precio)}</span>` : nothing}`,
    ]),
  )

/** Those that stand at the chosen places. */
export const chosenOf = ({ opciones }: ModifierGroup, places: string | string[]) =>
  opciones
    .filter((_option, place) => [places].flat().includes(String(place)))
    .map(({ nombre, precio }) => ({ nombre, precio: Number(precio) || 0 }))
