/** Options and a note for one dish of a set menu that is in the cart already. The menu costs what it did. */
import { html } from 'lit-html'
import type { OrderLine } from '../../../domain/orders/order-line.ts'
import { noteOf, optionNames } from '../../../domain/orders/readers.ts'
import type { MenuLine } from '../../shared/dining-room/cart-lines.ts'
import { chosenOf, menuDishFields, placesOf } from '../../shared/dining-room/modifiers.ts'
import { optionsOf, productWith } from '../../shared/dining-room/restaurant.ts'
import { redraw } from '../../shared/draw.ts'
import { iconButton } from '../../shared/icon.ts'
import { newForm, openForm } from '../../shared/kit/index.ts'

export const menuDishes = (menu: MenuLine) => html`
  <ul class="text-sm">
    ${menu.subItems.map(
      (dish, place) => html`<li class="flex items-center gap-2">
        <span class="min-w-0 flex-1 leading-snug">
          ${dish.nombre || 'Plato'} <small class="block opacity-70">${noteOf(dish)}</small>
        </span>
        ${iconButton(noteOf(dish) ? 'edit_note' : 'add_notes', `Personalizar ${dish.nombre}`, () => customize(menu, place), 'size-11')}
      </li>`,
    )}
  </ul>`

async function customize(menu: MenuLine, place: number) {
  const dish = menu.subItems[place]
  const groups = optionsOf(productWith(dish.producto_id))
  const names = optionNames(dish)
  const ticked = groups.map(group => [group.id, placesOf(group, names)])
  const form = newForm<{ note: string; [group: string]: string | string[] }>('menu-dish', {
    ...Object.fromEntries(ticked),
    note: ownNote(dish, names),
  })
  const isConfirmed = await openForm(form, {
    title: 'Personalizar plato del menú',
    fields: () => html`
      <p><b>${dish.nombre}</b> <span class="opacity-70">${menu.nombre}</span></p>
      ${menuDishFields(form, groups)}`,
  })
  if (!isConfirmed) return
  const options = groups.flatMap(group => chosenOf(group, form.values[group.id]))
  const notas = [options.map(({ nombre }) => nombre).join(' | '), form.values.note.trim()]
    .filter(Boolean)
    .join(' · ')
  const modificaciones = options.map(({ nombre, precio }) => ({ opcion: nombre, precio }))
  menu.subItems = menu.subItems.with(place, {
    ...dish,
    notas,
    nota: notas,
    modifiers: options,
    modificaciones,
  })
  redraw()
}

/** The kitchen reads the options before the note, in one text. */
function ownNote(dish: OrderLine, names: string[]) {
  const note = noteOf(dish)
  const options = names.join(' | ')
  return options && note.startsWith(options) ? note.slice(options.length).replace(/^ · /, '') : note
}
