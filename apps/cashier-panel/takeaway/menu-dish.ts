/** Options and a note for one dish of a set menu that is in the cart already. The menu costs what it did. */
import { html } from 'lit-html'
import { optionInMenu } from '../../../domain/options.ts'
import type { KeptOption, OrderLine } from '../../../domain/orders/order-line.ts'
import { noteOf, optionNames } from '../../../domain/orders/readers.ts'
import type { MenuLine } from '../../shared/dining-room/cart-lines.ts'
import { chosenOf, menuDishFields, ticked, type Wishes } from '../../shared/dining-room/modifiers.ts'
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
  // An option kept as a bare string cannot be matched to a tick, so it is left out here.
  const places = ticked(
    groups,
    (dish.modificaciones ?? []).flatMap(option => (typeof option === 'string' ? [] : option)),
  )
  // The field starts without the names of ticked options: they are put before the note again on
  // confirming, and would otherwise stand there twice.
  const form = newForm<Wishes>('menu-dish', { ...places, note: noteBeside(dish, chosenOf(groups, places)) })
  const isConfirmed = await openForm(form, {
    title: 'Personalizar plato del menú',
    fields: () => html`
      <p><b>${dish.nombre}</b> <span class="opacity-70">${menu.nombre}</span></p>
      ${menuDishFields(form, groups)}`,
  })
  if (!isConfirmed) return
  const modifiers = chosenOf(groups, form.values)
  const modificaciones = modifiers.map(optionInMenu)
  // Options "Sin sal" and "Poco hecho" with the note "rápido" give "Sin sal | Poco hecho ·
  // rápido". An empty half is filtered out, so no separator is left dangling.
  const notas = [modifiers.map(({ nombre }) => nombre).join(' | '), form.values.note.trim()]
    .filter(Boolean)
    .join(' · ')
  // The list is replaced by a copy in which one position differs; the other dishes stay the same
  // objects.
  menu.subItems = menu.subItems.with(place, { ...dish, notas, nota: notas, modifiers, modificaciones })
  redraw()
}

/** The kitchen reads the options before the note, in one text. Those that cannot be ticked any more stay in it as words. */
function noteBeside(dish: OrderLine, options: KeptOption[]) {
  const names = optionNames(dish)
  const before = names.join(' | ')
  const note = noteOf(dish)
  // Without option names, or when the note does not begin with them, there is nothing to split off
  // and the note stays whole.
  if (!before || !note.startsWith(before)) return note
  const gone = names.filter(
    name => !options.some(({ nombre }) => nombre.toLowerCase() === name.toLowerCase()),
  )
  // From "Sin sal | Extra queso · rápido", with only "Sin sal" still ticked, comes "Extra queso ·
  // rápido": the names are cut off the front, then the separator, and the lost one is put back.
  return [gone.join(' | '), note.slice(before.length).replace(/^ · /, '')].filter(Boolean).join(' · ')
}
