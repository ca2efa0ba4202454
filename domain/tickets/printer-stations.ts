/** To which stations' printers a dish goes: with its ticket, and with the word that it is cancelled. */
import type { OrderLine } from '../orders/order-line.ts'
import type { KitchenProduct, KitchenStation } from '../orders/stations.ts'

interface Kitchen<Station> {
  /** Those that have a printer. */
  stations: readonly Station[]
  /** With those that have none. */
  allStations: readonly KitchenStation[]
  products: readonly KitchenProduct[]
  /** A printer gets every order whole, whatever the stations print. */
  printsWhole?: boolean
}

/**
 * What the line says itself comes first, then what its product says, then who takes the product's category. Stations that
 * were deleted count for nothing; a dish that only they have cooked is printed everywhere rather than nowhere.
 */
export function printerStationsOf<Station extends KitchenStation>(
  dish: OrderLine,
  { stations, allStations, products, printsWhole }: Kitchen<Station>,
): readonly Station[] {
  const product =
    products.find(({ id }) => id === (dish.producto_id ?? dish.product_id)) ??
    products.find(({ nombre }) => plain(nombre) === plain(dish.nombre))
  const given = [namedBy(dish), product ? namedBy(product) : []]
  const isThere = (id: string) => allStations.some(station => station.id === id)
  const named = given.map(ids => ids.filter(isThere)).find(ids => ids.length)
  if (named) return stations.filter(({ id }) => named.includes(id))
  const category = product?.categoria_id ?? dish.categoria_id
  const takesIt = ({ categorias_asignadas }: KitchenStation) =>
    !!category && categorias_asignadas?.includes(category) === true
  const hasLostItsStation = given.some(ids => ids.length) && !allStations.some(takesIt)
  return hasLostItsStation && !printsWhole ? stations : stations.filter(takesIt)
}

const namedBy = ({ estaciones_ids, estacion_id }: Pick<OrderLine, 'estacion_id' | 'estaciones_ids'>) =>
  estaciones_ids?.length ? estaciones_ids : estacion_id ? [estacion_id] : []

const plain = (name: string) => name.trim().toLowerCase()
