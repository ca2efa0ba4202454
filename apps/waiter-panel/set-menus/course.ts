/** A course: its dishes as tiles that count what was chosen, and below them the units with wishes of their own. */
import { html, nothing } from 'lit-html'
import {
  type Composition,
  type DishPick,
  dishName,
  formatCourses,
  isFull,
  type MenuCourse,
  type MenuDish,
  picksOfDish,
} from '../../../domain/set-menus/index.ts'
import { formatPrice } from '../../shared/currency.ts'
import { picture } from '../../shared/dining-room/product-look.ts'
import { courseTitle, doubling } from '../../shared/dining-room/set-menus/controls.ts'
import { openDishOptions } from '../../shared/dining-room/set-menus/dish-options.ts'
import { changeDish, kindOf, taps } from '../../shared/dining-room/set-menus/dishes.ts'
import { isGone, productOf } from '../../shared/dining-room/set-menus/menus.ts'
import { openOtherCourses } from '../../shared/dining-room/set-menus/other-courses.ts'
import { unitsApart } from '../../shared/dining-room/set-menus/units-apart.ts'
import { icon } from '../../shared/icon.ts'
import { less } from '../../shared/kit/index.ts'

// ---------------------------------------------------------------- the course

export function courseSlide(composition: Composition, course: MenuCourse, shown: boolean) {
  // Slides stand side by side in one strip, so a course that is not shown is made inert: its
  // buttons take neither taps nor focus. The tile for another course comes only when formatCourses
  // counts more than one, as otherwise there would be nothing to borrow from. A course without
  // menu_items simply draws no tiles.
  return html`<section
    class="h-full w-full shrink-0 overflow-y-auto overscroll-contain px-3 pb-4 ${shown ? 'course-arrives' : ''}"
    aria-label=${course.nombre}
    ?inert=${!shown}
  >
    <header class="flex min-h-14 items-center gap-2 py-1">
      ${courseTitle(composition, course)}
      ${doubling(composition, course)}
    </header>
    <div class="grid grid-cols-2 gap-3">
      ${course.menu_items?.map(dish => dishTile(composition, course, dish))}
      ${
        formatCourses(composition).length > 1
          ? html`<button
              class="grid min-h-16 place-content-center place-items-center gap-1 rounded-box border-2 border-dashed border-base-300 p-2 text-sm font-medium"
              @click=${() => openOtherCourses(course.id)}
            >
              ${icon('swap_horiz', 'opacity-70')} Elegir de otro pase
            </button>`
          : nothing
      }
    </div>
    ${unitsApart(composition, course)}
  </section>`
}

// ---------------------------------------------------------------- a dish

function dishTile(composition: Composition, course: MenuCourse, dish: MenuDish) {
  const product = productOf(dish)
  const name = dishName(dish, product)
  const kind = kindOf(dish)
  // One dish can have several picks, for instance when a unit was set apart with its own note, so
  // the number on the tile is a sum: picks of 2 and 1 show 3.
  const picks = picksOfDish(composition, course.id, dish)
  const units = picks.reduce((sum, pick) => sum + pick.qty, 0)
  const gone = isGone(dish)
  // A dish that is gone disappears only while none of it is chosen. With units it stays, closed
  // for adding, so that the waiter still sees them and can take them away.
  if (gone && !units) return nothing
  // Fullness belongs to the whole course, not to this dish. In a full course a plain dish with 1
  // unit is closed but keeps its outline, one with 0 units is closed and dimmed, and a choice with
  // 1 unit stays open.
  const full = isFull(composition, course.id)
  // a product of a choice can still be swapped
  const closed = gone || (full && !(kind === 'choice' && units))
  // The empty mark of a plain dish leaves the badge out below. A choice reads ELEGIR at 0 units
  // and CAMBIAR from 1 on.
  const mark = { choice: units ? 'CAMBIAR' : 'ELEGIR', options: 'PERSONALIZABLE', plain: '' }[kind]
  // The minus and the note button are siblings of the big button, not its children: buttons must
  // not be nested, and inside a disabled one they could not be pressed. That is how units can
  // still be removed from a closed tile. Units above 0 also guarantee that picks[0] exists for the
  // note button.
  return html`<article class="card relative bg-base-100 ${units ? 'outline-2 outline-primary' : full ? 'opacity-50' : ''}">
    <button
      class="card flex-1 overflow-hidden text-left active:bg-base-200"
      aria-label="${kind === 'choice' ? 'Elegir' : 'Añadir'} ${name}"
      ?disabled=${closed}
      data-every-tap
      @click=${() => taps[kind](course.id, dish.id)}
    >
      ${
        kind === 'choice'
          ? html`<span class="grid h-16 w-full place-items-center bg-base-200 text-2xl text-secondary">${icon('list')}</span>`
          : picture({ imagen_url: product?.imagen_url ?? '' }, 'restaurant', 'h-16 w-full')
      }
      ${mark ? html`<span class="badge badge-xs absolute top-2 left-2">${mark}</span>` : nothing}
      <span class="flex w-full flex-1 flex-col justify-between gap-1 p-3 pt-2">
        <span class="text-sm leading-snug font-medium break-words">
          ${name}${picks.some(pick => pick._nota) ? ' 📝' : ''}
        </span>
        <span class="flex min-h-8 items-center justify-between">
          <span class="money ${units ? 'text-xs tracking-tight' : 'text-sm'}">${dish.suplemento ? `+${formatPrice(dish.suplemento)}` : ''}</span>
          <span class="btn btn-circle btn-sm ${closed ? 'btn-disabled' : 'btn-primary'} ${units ? '' : 'btn-soft'}">+</span>
        </span>
      </span>
    </button>
    ${units ? fewer(course, dish, name, units) : nothing}
    ${units && kind === 'plain' ? noteButton(course, picks[0], name) : nothing}
  </article>`
}

/** Lies over the tile, so that nothing moves under the finger when the first unit is chosen. */
const fewer = (course: MenuCourse, dish: MenuDish, name: string, units: number) => html`
  <span class="pointer-events-none absolute right-13 bottom-3 flex items-center gap-1">
    ${less({
      words: `Quitar ${name}`,
      take: () => changeDish(course.id, dish.id, -1),
      look: 'btn-sm pointer-events-auto relative after:absolute after:-inset-1.5',
    })}
    <b class="money min-w-4 text-center">${units}</b>
  </span>`

/**
 * Needs the id of the pick, not of the dish, because a note is kept on the chosen units. It comes
 * after the big button in the card and is positioned absolutely, so it lies on top and takes its
 * own taps.
 */
const noteButton = (course: MenuCourse, pick: DishPick, name: string) => html`
  <button
    class="btn btn-circle absolute top-1 right-1 bg-base-100/90"
    title="Añadir nota para cocina (sin sal, alérgenos, etc.)"
    aria-label="Nota para ${name}"
    @click=${() => openDishOptions(course.id, pick.id)}
  >${icon('edit_note')}</button>`
