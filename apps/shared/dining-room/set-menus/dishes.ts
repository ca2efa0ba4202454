/** Dishes go into the course that is being chosen, and out of it again. */
import {
  addDish,
  type Composition,
  chooseFormat,
  doubleCourse,
  isFull,
  type MenuDish,
  pickDish,
  pickedIn,
  picksOf,
  pickVariant,
  removeDish,
  resize,
  takeBackDish,
} from '../../../../domain/set-menus/index.ts'
import { optionsOf } from '../restaurant.ts'
import { openDishOptions } from './dish-options.ts'
import { dishWith, firstOptionsOf, newKey, productOf } from './menus.ts'
import { openProductPicker } from './products.ts'
import { changeRun, chooseDishes, menuRun } from './run.ts'

// ---------------------------------------------------------------- the menus

export const changeSize = (change: 1 | -1) =>
  changeMenus(composition => resize(composition, composition.size + change))

export const doubleDishes = (courseId: string, on: boolean) =>
  changeMenus(composition => doubleCourse(composition, courseId, on))

/** Whole or half menus. */
export function changeFormat(half: boolean) {
  const before = menuRun()?.composition
  if (!before) return
  const composition = chooseFormat(before, half)
  const loses = Object.keys(before.picks).some(id => pickedIn(before, id) > pickedIn(composition, id))
  if (!loses || confirm('El ½ menú tiene menos pases. ¿Quitar los platos elegidos de los demás?'))
    changeRun({ composition, slide: 0 })
}

function changeMenus(change: (composition: Composition) => Composition) {
  const run = menuRun()
  if (run) changeRun({ composition: change(run.composition) })
}

// ---------------------------------------------------------------- their dishes

/** One unit more or less of a plain dish. */
export function changeDish(courseId: string, dishId: string, change: 1 | -1) {
  const dish = dishWith(courseId, dishId)
  if (!dish) return
  chooseDishes(courseId, composition =>
    change > 0
      ? addDish(composition, courseId, pickDish(dish, productOf(dish), firstOptionsOf(dish)))
      : takeBackDish(composition, courseId, dish),
  )
}

/** One unit more of a dish with options, which are asked for at once. */
export function takeWithOptions(courseId: string, dishId: string) {
  const dish = dishWith(courseId, dishId)
  const run = menuRun()
  if (!dish || !run || isFull(run.composition, courseId)) return
  const variant = pickVariant(dish, newKey(), productOf(dish), firstOptionsOf(dish))
  chooseDishes(courseId, composition => addDish(composition, courseId, variant))
  openDishOptions(courseId, variant.id)
}

/** One unit more or less with the very same options. */
export function changeUnits(courseId: string, pickId: string, change: 1 | -1) {
  const composition = menuRun()?.composition
  const pick = composition && picksOf(composition, courseId).find(({ id }) => id === pickId)
  if (!pick) return
  changeRun({
    composition:
      change > 0 ? addDish(composition, courseId, pick) : removeDish(composition, courseId, pickId),
  })
}

/** A tap on a dish leaves a choice of products, asks for options, or simply takes it. */
export const taps = {
  choice: openProductPicker,
  options: takeWithOptions,
  plain: (courseId: string, dishId: string) => changeDish(courseId, dishId, 1),
}

export const kindOf = (dish: MenuDish): keyof typeof taps =>
  dish.opciones_productos?.length ? 'choice' : optionsOf(productOf(dish)).length ? 'options' : 'plain'
