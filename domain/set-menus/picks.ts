/** The dishes chosen for the courses of set menus, and every way of choosing one. */
import { optionInMenu } from '../options.ts'
import type { KeptOption } from '../orders/order-line.ts'
import { type Composition, type DishPick, isFull, picksOf, withPicks } from './composition.ts'
import { dishName, type MenuCourse, type MenuDish, type ProductChoice } from './menu.ts'

/** The part of a product that a pick needs. */
interface Product {
  id: string
  nombre: string
  estacion_id?: string | null
  estaciones_ids?: string[] | null
}

/** `options` are those that it begins with, here and below: the `firstOptions` of its product. */
export const pickDish = (dish: MenuDish, product?: Product | null, options: KeptOption[] = []): DishPick => ({
  id: dish.id,
  nombre: dishName(dish, product),
  suplemento: dish.suplemento ?? 0,
  qty: 1,
  producto_id: dish.producto_id ?? null,
  estacion_id: dish.estacion_id ?? product?.estacion_id ?? null,
  ...chosen(options),
})

const chosen = (options: KeptOption[]) =>
  options.length ? { _modifiers_flat: options.map(optionInMenu) } : undefined

/** A unit that can have options of its own; `key` is a text never used before, such as the time and a random part. */
export const pickVariant = (
  dish: MenuDish,
  key: string,
  product?: Product | null,
  options: KeptOption[] = [],
): DishPick => ({
  ...pickDish(dish, product, options),
  id: `${dish.id}_u_${key}`,
  _variantOf: dish.id,
  _nota: '',
})

/** A product taken for a dish that leaves the choice. With other options it is another pick. */
export const pickProduct = (
  dish: MenuDish,
  choice: ProductChoice,
  product: Product,
  options: KeptOption[] = [],
): DishPick => ({
  id: ['sel', dish.id, product.id, ...options.flatMap(({ grupo, nombre }) => [grupo, nombre])]
    .join('_')
    .replace(/\s/g, ''),
  nombre: product.nombre,
  suplemento: choice.suplemento ?? 0,
  qty: 1,
  producto_id: product.id,
  estacion_id: product.estacion_id ?? null,
  estaciones_ids: product.estaciones_ids ?? null,
  _selectableParent: dish.id,
  ...chosen(options),
})

/** A dish of another course, for that surcharge in place of its own. The kitchen finds its station by the dish's id. */
export const pickFromCourse = (
  course: MenuCourse,
  dish: MenuDish,
  surcharge: number,
  product?: Product | null,
  options: KeptOption[] = [],
): DishPick => ({
  id: `cross_${dish.id}`,
  nombre: `${dishName(dish, product)} (${course.nombre})`,
  suplemento: surcharge,
  qty: 1,
  ...chosen(options),
})

export const isFromOtherCourse = (pick: DishPick) => (pick._variantOf ?? pick.id).startsWith('cross_')

/** The menu's dish behind a pick, whichever way it was chosen. */
export function dishOfPick({ menu }: Composition, pick: DishPick): MenuDish | undefined {
  const id =
    pick._selectableParent ?? (pick._variantOf ?? pick.id).replace(/^cross_/, '').replace(/_[uv]_.*$/, '')
  return menu.menu_pases.flatMap(course => course.menu_items ?? []).find(dish => dish.id === id)
}

/** The picks of a dish for its own course. */
export const picksOfDish = (composition: Composition, courseId: string, dish: MenuDish) =>
  picksOf(composition, courseId).filter(
    pick => !isFromOtherCourse(pick) && dishOfPick(composition, pick)?.id === dish.id,
  )

/** Takes one unit more. A full course stays as it is. */
export function addDish(composition: Composition, courseId: string, pick: DishPick): Composition {
  if (isFull(composition, courseId)) return composition
  const picks = picksOf(composition, courseId)
  return picks.some(one => one.id === pick.id)
    ? changeUnits(composition, courseId, pick.id, 1)
    : withPicks(composition, courseId, [...picks, { ...pick, qty: 1 }])
}

export const removeDish = (composition: Composition, courseId: string, pickId: string) =>
  changeUnits(composition, courseId, pickId, -1)

/** Takes back one unit of a dish: a plain one, else the one chosen last. */
export function takeBackDish(composition: Composition, courseId: string, dish: MenuDish): Composition {
  const picks = picksOfDish(composition, courseId, dish)
  const pick = picks.find(one => one.id === dish.id) ?? picks.at(-1)
  return pick ? removeDish(composition, courseId, pick.id) : composition
}

function changeUnits(composition: Composition, courseId: string, pickId: string, by: number) {
  const picks = picksOf(composition, courseId).map(pick =>
    pick.id === pickId ? { ...pick, qty: pick.qty + by } : pick,
  )
  return withPicks(
    composition,
    courseId,
    picks.filter(pick => pick.qty > 0),
  )
}

/** Takes a product for a choice. In a full course it replaces one chosen there before. */
export function addOrSwapProduct(composition: Composition, courseId: string, pick: DishPick): Composition {
  if (!isFull(composition, courseId)) return addDish(composition, courseId, pick)
  const replaced = picksOf(composition, courseId).find(
    one => one._selectableParent === pick._selectableParent && one.id !== pick.id,
  )
  if (!replaced) return composition
  return addDish(removeDish(composition, courseId, replaced.id), courseId, pick)
}

/** Sets one unit apart from a pick, with the same options to begin with; `key` as for a variant. */
export function splitPick(composition: Composition, courseId: string, pickId: string, key: string) {
  const pick = picksOf(composition, courseId).find(one => one.id === pickId)
  return pick && pick.qty > 1 ? setApart(composition, courseId, pick, 1, key) : composition
}

const setApart = (composition: Composition, courseId: string, pick: DishPick, units: number, key: string) =>
  withPicks(
    composition,
    courseId,
    picksOf(composition, courseId).flatMap(one => {
      const apart = { ...one, id: `${one.id}_v_${key}`, qty: units, _variantOf: one._variantOf ?? one.id }
      if (one.id !== pick.id) return one
      return one.qty > units ? [{ ...one, qty: one.qty - units }, apart] : apart
    }),
  )

type Customization = Pick<DishPick, '_modifiers_flat' | '_nota'>

/**
 * Options and a note for some units of a pick, in place of their earlier ones. They are set apart with them, so that
 * the same dish taken for another guest comes without.
 */
export function customizePick(
  composition: Composition,
  courseId: string,
  pickId: string,
  { _nota = '', ...options }: Customization,
  { units, key }: { units: number; key: string },
): Composition {
  const pick = picksOf(composition, courseId).find(one => one.id === pickId)
  if (!pick) return composition
  const isApart = pick._variantOf !== undefined && pick.qty <= units
  const id = isApart ? pick.id : `${pick.id}_v_${key}`
  const parted = isApart ? composition : setApart(composition, courseId, pick, units, key)
  return withPicks(
    parted,
    courseId,
    picksOf(parted, courseId).map(one =>
      one.id === id ? { ...one, ...options, _nota: _nota.trim().slice(0, 300) } : one,
    ),
  )
}
