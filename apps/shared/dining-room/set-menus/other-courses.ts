/** Dishes of the other courses, taken for this one against a surcharge. */
import { html, nothing } from 'lit-html'
import {
  addDish,
  type Composition,
  dishName,
  formatCourses,
  isFull,
  isLater,
  type MenuDish,
  otherCourseSurcharge,
  pickFromCourse,
  picksOf,
  removeDish,
} from '../../../../domain/set-menus/index.ts'
import { formatPrice } from '../../currency.ts'
import { less, more, openDialog } from '../../kit/index.ts'
import { picture } from '../product-look.ts'
import { firstOptionsOf, isGone, productOf } from './menus.ts'
import { chooseDishes, menuRun } from './run.ts'

/**
 * Lists the dishes of every course but the given one and lets guests take them into that course
 * for a surcharge. The dialog draws from the open run and does nothing without one. Each button
 * goes through `takeFromOtherCourse`, which hands its change to `chooseDishes`. That replaces
 * `run.composition` on the same run object, so the body reads it from `run` at each drawing
 * instead of keeping a copy.
 */
export function openOtherCourses(courseId: string) {
  const run = menuRun()
  if (!run) return
  return openDialog(close => ({
    title: 'Elegir de otro pase',
    close,
    body: otherCourses(run.composition, courseId),
  }))
}

/** One unit more or less, for the course `courseId`, of a dish that belongs to another one. */
export function takeFromOtherCourse(courseId: string, dishId: string, change: 1 | -1) {
  const courses = menuRun()?.composition.menu.menu_pases ?? []
  const target = courses.find(({ id }) => id === courseId)
  const origin = courses.find(({ menu_items }) => menu_items?.some(({ id }) => id === dishId))
  const dish = origin?.menu_items?.find(({ id }) => id === dishId)
  // Both courses and the dish must be in the menu of the open builder; otherwise nothing changes.
  if (!target || !origin || !dish) return
  chooseDishes(courseId, composition => {
    const surcharge = otherCourseSurcharge(composition.menu, target)
    // Built for a removal too, because its id is what `removeDish` goes by.
    const pick = pickFromCourse(origin, dish, surcharge, productOf(dish), firstOptionsOf(dish))
    return change > 0 ? addDish(composition, courseId, pick) : removeDish(composition, courseId, pick.id)
  })
}

function otherCourses(composition: Composition, courseId: string) {
  const courses = formatCourses(composition)
  const target = courses.find(({ id }) => id === courseId)
  // The surcharge depends on the receiving course, not on where a dish comes from, so one figure
  // serves all rows.
  const surcharge = formatPrice(target ? otherCourseSurcharge(composition.menu, target) : 0)
  const full = isFull(composition, courseId)
  const row = (dish: MenuDish) => {
    const product = productOf(dish)
    const name = dishName(dish, product)
    // Dish "d7" is looked up as "cross_d7". Without such a pick this is undefined, and the row
    // shows neither count nor minus button.
    const units = picksOf(composition, courseId).find(({ id }) => id === `cross_${dish.id}`)?.qty
    const take = (change: 1 | -1) => () => takeFromOtherCourse(courseId, dish.id, change)
    return html`<li class="flex items-center gap-2 py-1">
      ${picture({ imagen_url: product?.imagen_url ?? '' }, 'restaurant', 'size-12 shrink-0 rounded-field')}
      <span class="min-w-0 flex-1 text-sm leading-tight">
        <span class="font-medium break-words">${name}</span>
        <small class="money block opacity-70">+${surcharge}</small>
      </span>
      ${
        units
          ? html`${less({ words: `Quitar ${name}`, take: take(-1) })}
              <b class="money min-w-5 text-center">${units}</b>`
          : nothing
      }
      ${more({ words: `Añadir ${name}`, take: take(1), closed: full })}
    </li>`
  }
  // `target` comes out of `courses` itself, so comparing by identity is enough to leave it out.
  return html`
    <p class="opacity-70">Recargo de +${surcharge} por plato cruzado</p>
    ${courses
      .filter(course => course !== target)
      .map(
        course => html`<h3 class="pt-4 pb-1 font-semibold">${course.nombre}</h3>
          <ul class="divide-y divide-base-200">${course.menu_items?.filter(dish => !isLater(dish) && !isGone(dish)).map(row)}</ul>`,
      )}`
}
