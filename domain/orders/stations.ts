/** At which stations of the kitchen a dish is cooked: every screen and every printer there asks for it here. */
import type { OrderLine } from './order-line.ts'

type Id = string | null | undefined

interface Kitchen<Station> {
  /** In their order. */
  stations: readonly Station[]
  /** Where several match a dish, the first one counts. */
  products: readonly KitchenProduct[]
  /** The dishes of the set menus, by their id. */
  menuDishes: ReadonlyMap<string, MenuDish>
}

interface KitchenStation {
  id: string
  /** None: a general station. */
  categorias_asignadas: string[] | null
}

interface KitchenProduct {
  id: string
  nombre: string
  estacion_id: string | null
  estaciones_ids: string[] | null
  categoria_id: string | null
}

interface MenuDish {
  estacion_id?: Id
  producto_id?: Id
  nombre_libre?: Id
}

/**
 * Gives the rule for a restaurant's kitchen. The first station that it names for a dish is the one that works on it: it
 * decides how many taps the dish takes, and prints its tickets. What no station claims goes to the general ones. Where
 * there is none, the rule names nobody, and the dish is everybody's business.
 */
export function stationRule<Station extends KitchenStation>({
  stations,
  products,
  menuDishes,
}: Kitchen<Station>) {
  const find = productFinder(products)
  const general = stations.filter(({ categorias_asignadas }) => !categorias_asignadas?.length)
  // stations that were deleted count for nothing
  const withId = (ids: Id[]) => stations.filter(({ id }) => ids.includes(id))
  const takesCategory = (station: Station, category: Id) =>
    !!category && station.categorias_asignadas?.includes(category) === true

  const cooking = ({ estacion_id, estaciones_ids, categoria_id }: KitchenProduct) =>
    stations.filter(
      station =>
        station.id === estacion_id ||
        estaciones_ids?.includes(station.id) ||
        takesCategory(station, categoria_id),
    )

  function cookingForMenu(dish: OrderLine) {
    const place = uuidsIn(dish.id).flatMap(id => menuDishes.get(id) ?? [])[0]
    const own = withId([(place ?? dish).estacion_id])
    if (own.length) return own
    const product = find([(place ?? dish).producto_id]) ?? find([], dish.nombre || place?.nombre_libre)
    return product ? cooking(product) : []
  }

  function claiming(dish: OrderLine) {
    if (dish.es_menu && dish.id) return cookingForMenu(dish)
    const ids = [dish.product_id, dish.producto_id]
    const own = withId([dish.estacion_id])
    if (own.length) {
      const others = [...(dish.estaciones_ids ?? []), ...(find(ids, dish.nombre)?.estaciones_ids ?? [])]
      return [...own, ...withId(others).filter(station => station !== own[0])]
    }
    const product = find([...ids, dish.id], dish.nombre)
    return product ? cooking(product) : stations.filter(station => takesCategory(station, dish.categoria_id))
  }

  return (dish: OrderLine): Station[] => {
    const own = claiming(dish)
    return own.length ? own : general
  }
}

/** The ids of a set menu's records stand within the ids of its lines. */
const uuidsIn = (text?: string | null) => text?.match(/[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}/gi) ?? []

const plain = (name: string | null | undefined) => (name ?? '').trim().toLowerCase()

/** Finds the first product that has one of the ids or the name, whatever its case. */
function productFinder(products: readonly KitchenProduct[]) {
  const places = new Map<string, number>()
  const keep = (key: string, place: number) => places.has(key) || places.set(key, place)
  products.forEach((product, place) => {
    keep(`id ${product.id}`, place)
    keep(`name ${plain(product.nombre)}`, place)
  })
  return (ids: Id[], name?: string | null): KitchenProduct | undefined => {
    const keys = [
      ...ids.filter(Boolean).map(id => `id ${id}`),
      ...(plain(name) ? [`name ${plain(name)}`] : []),
    ]
    const found = keys.flatMap(key => places.get(key) ?? [])
    return products[Math.min(...found)]
  }
}
