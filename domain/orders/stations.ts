/** At which stations of the kitchen a dish is cooked. */
import type { OrderLine } from './order-line.ts'

/** What the rules need to know of the restaurant. */
interface Kitchen {
  stations: ReadonlyMap<string, { categorias_asignadas: string[] | null }>
  /** Where several match a dish, the first one counts. */
  products: readonly KitchenProduct[]
  /** The dishes of the set menus, by their id. */
  menuDishes: ReadonlyMap<string, MenuDish>
}

export interface KitchenProduct {
  id: string
  nombre: string
  estacion_id: string | null
  estaciones_ids: string[] | null
  categoria_id: string | null
}

interface MenuDish {
  estacion_id: string | null
  producto_id: string | null
  nombre_libre: string | null
}

type Stations = ReadonlySet<string>
type Id = string | null | undefined

/**
 * Gives the rule whether a dish belongs to one of the chosen stations. Stations that were deleted count for nothing; a dish
 * that only they have cooked belongs to every station rather than to none.
 */
export function routing({ stations, products, menuDishes }: Kitchen) {
  const find = productFinder(products)
  const allStations: Stations = new Set(stations.keys())
  const exists = (id: Id): id is string => !!id && stations.has(id)

  const takesCategory = (chosen: Stations, category: Id) =>
    !!category && [...chosen].some(id => stations.get(id)?.categorias_asignadas?.includes(category))

  const cooks = (chosen: Stations, product: KitchenProduct) =>
    holds(chosen, product.estacion_id) ||
    holdsOne(chosen, product.estaciones_ids) ||
    takesCategory(chosen, product.categoria_id)

  const placeInMenu = (dish: OrderLine) => uuidsIn(dish.id).flatMap(id => menuDishes.get(id) ?? [])[0]

  function routesMenuDish(dish: OrderLine, chosen: Stations) {
    const menuDish = placeInMenu(dish)
    const station = menuDish ? menuDish.estacion_id : dish.estacion_id
    if (exists(station)) return chosen.has(station)
    const product =
      find([(menuDish ?? dish).producto_id]) ?? find([], dish.nombre || menuDish?.nombre_libre || '')
    if (product) return cooks(chosen, product)
    // a free dish of a menu goes to the general stations, which have no categories of their own; also when it has left
    // the menu since it was ordered
    return [...chosen].some(id => !stations.get(id)?.categorias_asignadas?.length)
  }

  function belongsTo(dish: OrderLine, chosen: Stations) {
    if (dish.es_menu && dish.id) return routesMenuDish(dish, chosen)
    const ids = [dish.product_id, dish.producto_id]
    if (exists(dish.estacion_id))
      return (
        chosen.has(dish.estacion_id) ||
        holdsOne(chosen, dish.estaciones_ids) ||
        holdsOne(chosen, find(ids, dish.nombre)?.estaciones_ids)
      )
    const product = find([...ids, dish.id], dish.nombre)
    return product ? cooks(chosen, product) : takesCategory(chosen, dish.categoria_id)
  }

  function hasLostItsStation(dish: OrderLine) {
    const product = find([dish.product_id, dish.producto_id], dish.nombre)
    const named = [dish, product, placeInMenu(dish)].map(one => one?.estacion_id)
    return named.some(id => id && !exists(id)) && !belongsTo(dish, allStations)
  }

  return (dish: OrderLine, chosen: Stations) => belongsTo(dish, chosen) || hasLostItsStation(dish)
}

const holds = (chosen: Stations, id: Id) => !!id && chosen.has(id)
const holdsOne = (chosen: Stations, ids: string[] | null | undefined) => !!ids?.some(id => chosen.has(id))

/** The ids of a set menu's records stand within the ids of its lines. */
const uuidsIn = (text?: string | null) => text?.match(/[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}/gi) ?? []

/** Finds the first product that has one of the ids or the name, whatever its case. */
function productFinder(products: readonly KitchenProduct[]) {
  const places = new Map<string, number>()
  const keep = (key: string, place: number) => places.has(key) || places.set(key, place)
  products.forEach((product, place) => {
    keep(`id ${product.id}`, place)
    keep(`name ${product.nombre?.toLowerCase()}`, place)
  })
  return (ids: Id[], name = ''): KitchenProduct | undefined => {
    const keys = [
      ...ids.filter(Boolean).map(id => `id ${id}`),
      ...(name ? [`name ${name.toLowerCase()}`] : []),
    ]
    const found = keys.flatMap(key => places.get(key) ?? [])
    return products[Math.min(...found)]
  }
}

// ---------------------------------------------------------------- the one station of a dish

export interface KitchenStation {
  id: string
  categorias_asignadas: string[] | null
}

interface Places<Station> {
  /** In their order: of several that could cook a dish, the first one does. */
  stations: readonly Station[]
  products: readonly KitchenProduct[]
  menuDishes: ReadonlyMap<string, MenuDish>
}

/** The station that works on a dish: it decides how many taps the dish takes, and prints its tickets. */
export function stationOf<Station extends KitchenStation>(dish: OrderLine, places: Places<Station>) {
  const withId = (id: Id) => places.stations.find(station => station.id === id)
  const name = plain(dish.nombre)
  const product = places.products.find(
    ({ id, nombre }) =>
      id === dish.product_id || id === dish.producto_id || (name !== '' && plain(nombre) === name),
  )
  const ofProduct = ({ id, categorias_asignadas }: KitchenStation) =>
    id === product?.estacion_id ||
    product?.estaciones_ids?.includes(id) ||
    (!!product?.categoria_id && categorias_asignadas?.includes(product.categoria_id))
  const ofMenu = dish.es_menu ? uuidsIn(dish.id).map(id => places.menuDishes.get(id)?.estacion_id) : []
  return withId(dish.estacion_id) ?? places.stations.find(ofProduct) ?? withId(ofMenu.find(Boolean))
}

const plain = (name: string | null | undefined) => (name ?? '').trim().toLowerCase()
