/** Dishes of the other courses, taken for this one against a surcharge. */
import { html, nothing } from 'lit-html'
import {
  dishName,
  formatCourses,
  isFull,
  isOfferedElsewhere,
  isSoldOut,
  type MenuDish,
  otherCourseSurcharge,
  picksOf,
} from '../../../domain/set-menus/index.ts'
import { formatPrice } from '../../shared/currency.ts'
import { less, more } from '../../shared/kit/step.ts'
import { openDialog } from '../../shared/modal.ts'
import { productOf } from '../state.ts'
import { composing, larder } from './composing.ts'
import { dishPicture } from './dish.ts'
import { openDmPickCustomizer } from './dish-options.ts'
import { changeUnits, takeDish } from './take-dish.ts'

export function openCrossModal(courseId: string) {
  const menus = composing()
  if (!menus) return
  // The body is made inside the callback by others(), which fetches the composition itself, so
  // each time it is built it shows the units and the room left at that moment.
  return openDialog(close => ({
    title: 'Elegir de otro pase',
    close,
    body: others(courseId),
    actions: html`<button class="btn btn-lg w-full" @click=${() => close()}>Hecho</button>`,
  }))
}

function others(courseId: string) {
  const composition = composing()?.composition
  const courses = composition ? formatCourses(composition) : []
  const target = courses.find(({ id }) => id === courseId)
  // A composition that is gone, or a course no longer in it, leaves the body empty instead of
  // failing.
  if (!composition || !target) return nothing
  // The surcharge depends on the course being filled, not on the dish or the course it comes from,
  // so one amount serves the heading and each row.
  const surcharge = formatPrice(otherCourseSurcharge(composition.menu, target))
  const row = (dish: MenuDish) => {
    const name = dishName(dish, productOf(dish))
    // A dish borrowed from another course is counted under an id of its own: dish 'd7' is looked
    // for as 'cross_d7'. If this prefix stopped matching the ids of the picks, the count and the
    // minus button would disappear.
    const pickId = `cross_${dish.id}`
    const units = picksOf(composition, courseId).find(({ id }) => id === pickId)?.qty
    // The dish goes into the course being filled, not its own. It is taken first and its options
    // are asked afterwards.
    const take = () => {
      const pick = takeDish({ course: courseId, dish: dish.id })
      if (pick?._variantOf) openDmPickCustomizer(courseId, pick.id)
    }
    // Minus takes one unit from exactly this pick. It is drawn only while there are units, and
    // plus closes once the course is full.
    return html`<li class="flex items-center gap-2 py-1.5">
      ${dishPicture(dish, 'size-12')}
      <span class="min-w-0 flex-1 leading-tight">
        <span class="font-medium wrap-anywhere" dir="auto">${name}</span>
        <small class="block text-sm opacity-75">+${surcharge}</small>
      </span>
      ${
        units
          ? html`${less({ words: `Quitar ${name}`, take: () => changeUnits(courseId, pickId, -1) })}
              <b class="min-w-5 text-center">${units}</b>`
          : nothing
      }
      ${more({ words: `Añadir ${name}`, take, closed: isFull(composition, courseId) })}
    </li>`
  }
  // The target was found in this same list, so comparing by identity is enough to leave it out.
  // Dishes that have sold out are dropped here, whereas a course's own cards keep them with a tag.
  return html`
    <p>Recargo +${surcharge} por plato de otro pase</p>
    ${isFull(composition, courseId) ? html`<p class="font-semibold" dir="auto">${target.nombre}: no caben más platos.</p>` : nothing}
    ${courses
      .filter(course => course !== target)
      .map(
        course => html`<h3 class="pt-4 pb-1 font-semibold" dir="auto">${course.nombre}</h3>
          <ul class="divide-y divide-base-300">
            ${course.menu_items
              ?.filter(dish => isOfferedElsewhere(composition.menu, dish) && !isSoldOut(larder(), dish))
              .map(row)}
          </ul>`,
      )}`
}
