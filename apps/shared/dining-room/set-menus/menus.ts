/** The set menu and its dishes, as the builder looks them up. */
import { firstOptions } from '../../../../domain/options.ts'
import { isOffered, type MenuDish } from '../../../../domain/set-menus/index.ts'
import { momentOf } from '../../../../domain/wall-clock.ts'
import { backendClient } from '../../backend/index.ts'
import { serviceTime } from '../../clock.ts'
import { afterLoading } from '../data.ts'
import type { MenuCourse, Product, SetMenu } from '../records.ts'
import { optionsOf, productWith, restaurant } from '../restaurant.ts'
import { menuRun } from './run.ts'

/** The set menus that can be ordered at this hour. */
export function offeredMenus() {
  const now = momentOf(new Date(serviceTime()))
  return restaurant.menus.filter(menu => isOffered(menu.franjas_horarias, now))
}

/** Every set menu as this page last had it. */
const seen = new Map<string, SetMenu>()
afterLoading(() => {
  for (const menu of restaurant.menus) seen.set(menu.id, menu)
})

/**
 * A table may have begun a menu that has been switched off since: that one is read for itself. One that has been deleted
 * is served to the end as it was.
 */
export async function menuWithId(id: string): Promise<SetMenu | null> {
  const known = restaurant.menus.find(menu => menu.id === id)
  if (known) return known
  const { data, error } = await backendClient
    .from('menus')
    .embedding<{ menu_pases: MenuCourse[] }>()
    .select('*, menu_pases(*, menu_items(*))')
    .eq('id', id)
    .maybeSingle()
  if (error) console.error('[menuWithId] No se pudo cargar el menú pendiente:', error)
  for (const course of data?.menu_pases ?? [])
    course.menu_items.sort((one, other) => one.posicion - other.posicion)
  return data ?? seen.get(id) ?? null
}

/** A dish of the menus that are being put together. */
export const dishWith = (courseId: string, dishId: string) =>
  menuRun()
    ?.composition.menu.menu_pases.find(course => course.id === courseId)
    ?.menu_items?.find(dish => dish.id === dishId)

export const productOf = (dish?: Pick<MenuDish, 'producto_id'>): Product | undefined =>
  productWith(dish?.producto_id)

/** What a dish is taken with. */
export const firstOptionsOf = (dish: MenuDish) => firstOptions(optionsOf(productOf(dish)))

/** Sold out, or taken off the menu since these menus were begun. What was chosen before stays chosen. */
export function isGone(dish: MenuDish) {
  const begun = menuRun()?.composition.menu
  // a menu that was switched off meanwhile is served to the end as it was
  const now = restaurant.menus.find(({ id }) => id === begun?.id)
  const isListed = !now || now.menu_pases.some(course => course.menu_items.some(({ id }) => id === dish.id))
  const { opciones_productos: choices } = dish
  return !isListed || (choices?.length ? choices : [dish]).every(one => productOf(one)?.activo === false)
}

/** A text never used before. */
export const newKey = () => `${Date.now()}_${Math.random().toString(36).slice(2, 7)}`
