/** To which stations' printers a dish goes: with its ticket, and with the word that it is cancelled. */
import type { OrderLine } from '../orders/order-line.ts'

interface Kitchen<Station> {
  /** Those that have a printer. */
  stations: readonly Station[]
  products: readonly KitchenProduct[]
}

interface KitchenProduct {
  id: string
  nombre: string
  categoria_id: string | null
  estacion_id: string | null
  estaciones_ids: string[] | null
}

/** What the line says itself comes first, then what its product says, then who takes the product's category. */
export function printerStationsOf<Station extends { id: string; categorias_asignadas: string[] | null }>(
  dish: OrderLine,
  { stations, products }: Kitchen<Station>,
): Station[] {
  const product =
    products.find(({ id }) => id === (dish.producto_id ?? dish.product_id)) ??
    products.find(({ nombre }) => plain(nombre) === plain(dish.nombre))
  const named = [namedBy(dish), product ? namedBy(product) : []].find(ids => ids.length)
  const category = product?.categoria_id ?? dish.categoria_id
  return stations.filter(({ id, categorias_asignadas }) =>
    named ? named.includes(id) : !!category && categorias_asignadas?.includes(category),
  )
}

const namedBy = ({ estaciones_ids, estacion_id }: Pick<OrderLine, 'estacion_id' | 'estaciones_ids'>) =>
  estaciones_ids?.length ? estaciones_ids : estacion_id ? [estacion_id] : []

const plain = (name: string) => name.trim().toLowerCase()
