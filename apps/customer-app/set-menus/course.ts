/** A course: its dishes, those taken from other courses, and the units that have options of their own. */
import { html, nothing } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { repeat } from 'lit-html/directives/repeat.js'
import {
  type Composition,
  type DishPick,
  doubleCourse,
  formatCourses,
  isDoubled,
  isFromOtherCourse,
  isFull,
  isOfferedElsewhere,
  type MenuCourse,
  pickedIn,
  picksOf,
  quotaOf,
  surchargeOf,
} from '../../../domain/set-menus/index.ts'
import { currency, formatPrice } from '../../shared/currency.ts'
import { icon, iconButton } from '../../shared/icon.ts'
import { less, more } from '../../shared/kit/step.ts'
import { changeMenus } from './composing.ts'
import { dishCard } from './dish.ts'
import { openDmPickCustomizer } from './dish-options.ts'
import { openCrossModal } from './other-courses.ts'
import { changeUnits } from './take-dish.ts'

/**
 * Draws one course from its picks, which fall into three kinds: plain dishes of the course itself
 * get no row here and are left to their cards, while crossed dishes and units with their own
 * options are listed below the cards.
 */
export function courseSection(composition: Composition, course: MenuCourse) {
  const picks = picksOf(composition, course.id)
  // A crossed dish that is also a variant is left out here and goes to `own`; without the second
  // condition it would get two rows.
  const plain = picks.filter(pick => isFromOtherCourse(pick) && !pick._variantOf)
  const own = picks.filter(pick => pick._variantOf)
  return html`<section id="pase-${course.id}" class="scroll-mt-2 space-y-2" aria-labelledby="name-${course.id}">
    ${title(composition, course)} ${doubling(composition, course)}
    <ul class="grid gap-2 sm:grid-cols-2">
      ${course.menu_items?.map(dish => dishCard(composition, course, dish))}
    </ul>
    ${offersOthers(composition, course) ? otherCourses(course) : nothing}
    ${
      plain.length
        ? units(plain, pick =>
            unitRow(composition, course, pick, `CRUZADO · +${formatPrice(pick.suplemento)}`),
          )
        : nothing
    }
    ${
      own.length
        ? html`<h4 class="px-1 pt-1 font-semibold">Personalizaciones individuales</h4>
            ${units(own, pick => unitRow(composition, course, pick, optionsOf(pick) || 'Toca ⚙ para personalizar'))}`
        : nothing
    }
  </section>`
}

/**
 * Keyed by the pick's id, so that a row keeps its own elements when another above it goes away.
 */
const units = (picks: DishPick[], row: (pick: DishPick) => unknown) =>
  html`<ul class="grid gap-2">${repeat(picks, pick => pick.id, row)}</ul>`

/**
 * Options can be missing, which counts as none. The result is then '', and courseSection puts the
 * hint to personalise in its place; two options come out as "A · B".
 */
export const optionsOf = ({ _modifiers_flat = [] }: DishPick) =>
  _modifiers_flat.map(({ opcion }) => opcion).join(' · ')

/**
 * The id of the heading must stay in step with aria-labelledby in courseSection, which names the
 * section by it.
 */
function title(composition: Composition, { id, nombre }: MenuCourse) {
  const [picked, quota] = [pickedIn(composition, id), quotaOf(composition, id)]
  // More than the quota counts as done too. With a quota of 3, 2/3 shows as a warning and 3/3 as a
  // success with a tick.
  const isDone = picked >= quota
  return html`<header class="flex flex-wrap items-center gap-x-2 px-1 pt-2">
    <h3 id="name-${id}" class="max-w-full flex-auto text-xl leading-tight font-bold wrap-break-word hyphens-auto" dir="auto">${nombre}</h3>
    <span class="text-sm font-medium whitespace-nowrap">ELIGE ${quota === 1 ? 'UNO' : quota}</span>
    <span class="badge badge-lg shrink-0 gap-0.5 font-semibold ${isDone ? 'badge-success' : 'badge-warning'}">
      ${isDone ? icon('check', 'text-base') : nothing}${picked}/${quota}
    </span>
  </header>`
}

/** A course that is taken twice stays so in a half menu, and can be taken once again. */
function doubling(composition: Composition, course: MenuCourse) {
  // Undefined means that the course cannot be doubled. The test below is against undefined and not
  // for falsiness, so a surcharge of 0 still shows the box, as +0.
  const surcharge = surchargeOf(composition.menu, course)
  const isOn = isDoubled(composition, course.id)
  if (surcharge === undefined || (composition.half && !isOn)) return nothing
  // Takes the state that the diner has just set from the box itself, rather than turning over
  // `isOn`, which dates from the last drawing.
  const turn = ({ target }: Event) =>
    changeMenus(menus => doubleCourse(menus, course.id, (target as HTMLInputElement).checked))
  // The browser ticks the box by itself before any redraw. `live` compares with the real box, so
  // if the change leaves `isOn` as it was, the tick is set back; a plain binding would see the
  // same value as last time and skip it.
  return html`<label class="flex min-h-12 items-center gap-3 rounded-box bg-base-100 px-3 py-1.5 leading-tight">
    <input class="checkbox checkbox-primary" type="checkbox" .checked=${live(isOn)} @change=${turn} />
    <span class="min-w-0 wrap-anywhere">x2 platos de ${course.nombre} · +${surcharge}${currency().symbol}</span>
  </label>`
}

/**
 * Courses are told apart by identity, so `course` must be the very object that the composition
 * holds: a copy would pass for another course and could offer the diner its own dishes. A course
 * without a list of dishes offers none.
 */
const offersOthers = (composition: Composition, course: MenuCourse) =>
  formatCourses(composition).some(
    other => other !== course && other.menu_items?.some(dish => isOfferedElsewhere(composition.menu, dish)),
  )

const otherCourses = ({ id }: MenuCourse) => html`
  <button class="btn w-full border-dashed border-base-content/30 bg-transparent" @click=${() => openCrossModal(id)}>
    ${icon('swap_horiz')} Elegir de otro pase
  </button>`

/**
 * Serves crossed dishes and variants alike; only variants get the settings button. "More" closes
 * when the whole course is full, not by this pick's own number. "Less" is never closed, so at 1
 * the step down to 0 goes to changeUnits as well.
 */
function unitRow(composition: Composition, { id }: MenuCourse, pick: DishPick, about: string) {
  return html`<li class="flex items-center gap-1 rounded-box bg-base-100 py-2 pr-2 pl-3">
    <span class="min-w-0 flex-1 leading-tight">
      <span class="font-medium wrap-anywhere" dir="auto">${pick.nombre}</span>
      <small class="block text-sm opacity-75 wrap-anywhere">${about}</small>
    </span>
    ${pick._variantOf ? iconButton('settings', `Personalizar ${pick.nombre}`, () => openDmPickCustomizer(id, pick.id)) : nothing}
    ${less({ words: `Quitar ${pick.nombre}`, take: () => changeUnits(id, pick.id, -1) })}
    <b class="min-w-5 text-center">${pick.qty}</b>
    ${more({ words: `Otro ${pick.nombre}`, take: () => changeUnits(id, pick.id, 1), closed: isFull(composition, id) })}
  </li>`
}
