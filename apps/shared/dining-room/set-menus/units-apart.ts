/** The units of a course that no tile tells apart: those with options, a note or from another course. */
import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import {
  type Composition,
  type DishPick,
  dishOfPick,
  isFull,
  type MenuCourse,
  picksOf,
} from '../../../../domain/set-menus/index.ts'
import { iconButton } from '../../icon.ts'
import { less, more } from '../../kit/index.ts'
import { optionsOf } from '../restaurant.ts'
import { openDishOptions } from './dish-options.ts'
import { changeUnits } from './dishes.ts'
import { productOf } from './menus.ts'

/**
 * Draws a row for each pick of a course that differs from the plain dish, with buttons for its
 * options and its quantity. It keeps no state: rows are worked out from the composition passed in,
 * and every button hands the course id and pick id to the functions that make the change.
 */
export function unitsApart(composition: Composition, course: MenuCourse) {
  // A plain pick carries the id of its dish and is left out. One whose dish is not found is listed
  // too, since undefined never equals its id.
  const picks = picksOf(composition, course.id).filter(pick => pick.id !== dishOfPick(composition, pick)?.id)
  if (!picks.length) return nothing
  return html`
    <h4 class="pt-4 pb-2 text-sm font-semibold">Personalizaciones individuales</h4>
    <ul class="divide-y divide-base-200 rounded-box bg-base-100">
      ${repeat(
        picks,
        pick => pick.id,
        pick => unitRow(composition, course, pick),
      )}
    </ul>`
}

/**
 * Buttons address the pick rather than its dish, so two variants of one dish are counted
 * separately. A full course closes only the plus button.
 */
function unitRow(composition: Composition, { id }: MenuCourse, pick: DishPick) {
  // No modifiers, or an empty list, gives a falsy value, and the row then shows the hint, provided
  // the product has options at all.
  const options = pick._modifiers_flat?.map(({ opcion }) => opcion).join(' · ')
  const hasOptions = optionsOf(productOf(dishOfPick(composition, pick))).length > 0
  return html`<li class="flex items-center gap-1 py-1 pr-1 pl-3">
    <span class="min-w-0 flex-1 py-1 text-sm leading-tight">
      <span class="font-medium break-words">${pick.nombre}</span>
      <small class="block opacity-70">
        ${options || (hasOptions ? 'Sin modificadores — toca ⚙ para personalizar' : '')}
        ${pick._nota ? html`<span class="block">📝 ${pick._nota}</span>` : nothing}
      </small>
    </span>
    ${iconButton('settings', `Personalizar ${pick.nombre}`, () => openDishOptions(id, pick.id))}
    ${less({ words: `Quitar ${pick.nombre}`, take: () => changeUnits(id, pick.id, -1) })}
    <b class="money min-w-5 text-center">${pick.qty}</b>
    ${more({
      words: `Otro ${pick.nombre}`,
      take: () => changeUnits(id, pick.id, 1),
      closed: isFull(composition, id),
    })}
  </li>`
}
