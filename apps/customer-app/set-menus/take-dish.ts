/** Dishes go into a course, and out of it again. */
import { addDish, isFull, pickForGuest, picksOf, removeDish } from '../../../domain/set-menus/index.ts'
import { idempotencyKey } from '../../shared/idempotency-key.ts'
import { changeMenus, composing, larder } from './composing.ts'
import { goOnSoon } from './scrolling.ts'

export interface Wanted {
  course: string
  dish: string
  product?: string
  options?: { group: string; name: string }[]
}

/** Takes one unit of a dish, and gives its pick; nothing when the course is full or the dish is gone. */
export function takeDish({ options = [], ...wanted }: Wanted) {
  const menus = composing()
  if (!menus || isFull(menus.composition, wanted.course)) return
  const pick = pickForGuest(menus.composition, larder(), { ...wanted, options }, idempotencyKey())
  if (!pick) return
  changeMenus(composition => addDish(composition, wanted.course, pick))
  goOnSoon(wanted.course)
  return pick
}

export function changeUnits(courseId: string, pickId: string, change: 1 | -1) {
  changeMenus(composition => {
    const pick = picksOf(composition, courseId).find(({ id }) => id === pickId)
    if (!pick) return composition
    return change > 0 ? addDish(composition, courseId, pick) : removeDish(composition, courseId, pickId)
  })
}
