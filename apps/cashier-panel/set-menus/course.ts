/** One course at the till: its dishes as large tiles, and below them the units with wishes of their own. */
import { html, nothing } from 'lit-html'
import { keyed } from 'lit-html/directives/keyed.js'
import {
  type Composition,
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

/** Each course starts at its top. */
export const coursePanel = (composition: Composition, course: MenuCourse) =>
  keyed(
    course.id,
    html`<section
      class="course-arrives min-h-0 flex-1 overflow-y-auto overscroll-contain px-4 pb-4"
      aria-label=${course.nombre}
    >
      <header class="flex min-h-16 items-center gap-3 py-1 max-md:flex-wrap max-md:gap-2 max-md:*:first:basis-full">
        ${courseTitle(composition, course)}
        ${
          formatCourses(composition).length > 1
            ? html`<button class="btn btn-lg bg-base-100 text-base max-md:px-3 max-md:text-sm" @click=${() => openOtherCourses(course.id)}>
                ${icon('swap_horiz', 'opacity-70')} Elegir de otro pase
              </button>`
            : nothing
        }
        ${doubling(composition, course, 'btn-lg text-base max-md:px-3 max-md:text-sm')}
      </header>
      <div class="grid grid-cols-[repeat(auto-fill,minmax(14rem,1fr))] gap-4 max-md:grid-cols-2 max-md:gap-2">
        ${course.menu_items?.map(dish => dishTile(composition, course, dish))}
      </div>
      ${unitsApart(composition, course)}
    </section>`,
  )

/**
 * Keyed by what kindOf returns, the same key that picks the tap handler from `taps`. A new kind
 * needs an entry in both. The empty text of 'plain' means that no badge is drawn.
 */
const marks = { choice: 'ELEGIR', options: 'PERSONALIZABLE', plain: '' }

/**
 * Everything on the tile is worked out from the composition at each drawing; the tile keeps no
 * count of its own.
 */
function dishTile(composition: Composition, course: MenuCourse, dish: MenuDish) {
  const product = productOf(dish)
  const name = dishName(dish, product)
  const kind = kindOf(dish)
  // Only the picks made in this course count, so the same dish chosen in another course does not
  // raise the number here.
  const picks = picksOfDish(composition, course.id, dish)
  // One pick can stand for several units: picks with qty 2 and 1 show 3. The starting 0 covers a
  // dish that nobody has picked yet.
  const units = picks.reduce((sum, pick) => sum + pick.qty, 0)
  const gone = isGone(dish)
  // A dish that has run out disappears only if none of it is chosen. With units on it the tile
  // stays, or there would be no minus button here to take them off.
  if (gone && !units) return nothing
  // Stops adding, not removing: the tile is disabled when the dish is gone or the course has all
  // it may hold, while the minus button stays usable.
  const full = gone || isFull(composition, course.id)
  // The dish's own picture goes before the product's. With || an empty text falls through to the
  // next one too, and a dish without a product ends at the empty text.
  const imagen_url = dish.imagen_libre || product?.imagen_url || ''
  // Chosen units outweigh a full course: such a tile is outlined, not dimmed. The minus and note
  // buttons lie beside the large button and not inside it, as HTML allows no button within a
  // button. The strip around the minus lets taps through to the tile, and only the minus itself
  // catches them. The note button appears for plain dishes with at least one unit, which is why
  // picks[0] is sure to exist there.
  return html`<article class="card relative bg-base-100 ${units ? 'outline-2 outline-primary' : full ? 'opacity-50' : ''}">
    <button
      class="card flex-1 overflow-hidden text-left active:bg-base-200"
      aria-label="${kind === 'choice' ? 'Elegir' : 'Añadir'} ${name}"
      ?disabled=${full}
      data-every-tap
      @click=${() => taps[kind](course.id, dish.id)}
    >
      ${picture({ imagen_url }, kind === 'choice' ? 'list' : 'restaurant', 'h-28 w-full max-md:h-16')}
      ${marks[kind] ? html`<span class="badge badge-sm absolute top-2 left-2">${marks[kind]}</span>` : nothing}
      <span class="flex w-full flex-1 flex-col justify-between gap-2 p-3 pl-4 max-md:p-2">
        <span class="leading-snug font-medium break-words">${name}${picks.some(pick => pick._nota) ? ' 📝' : ''}</span>
        <span class="flex min-h-14 items-center justify-between max-md:min-h-11">
          <span class="money text-sm">${dish.suplemento ? `+${formatPrice(dish.suplemento)}` : ''}</span>
          <span class="btn btn-circle size-14 text-2xl max-md:size-11 ${full ? 'btn-disabled' : 'btn-primary'} ${units ? '' : 'btn-soft'}">+</span>
        </span>
      </span>
    </button>
    ${
      units
        ? html`<span class="pointer-events-none absolute right-19 bottom-3 flex items-center gap-1 max-md:right-14 max-md:bottom-2">
            ${less({
              words: `Quitar ${name}`,
              take: () => changeDish(course.id, dish.id, -1),
              look: 'pointer-events-auto size-14 text-2xl max-md:size-11',
            })}
            <b class="money min-w-6 text-center text-xl">${units}</b>
          </span>`
        : nothing
    }
    ${
      units && kind === 'plain'
        ? html`<button
            class="btn btn-circle absolute top-2 right-2 size-14 bg-base-100/90 text-2xl max-md:top-1 max-md:right-1 max-md:size-11"
            title="Nota"
            aria-label="Nota para ${name}"
            @click=${() => openDishOptions(course.id, picks[0].id)}
          >${icon('edit_note')}</button>`
        : nothing
    }
  </article>`
}
