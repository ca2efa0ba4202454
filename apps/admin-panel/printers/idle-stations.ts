/** Which stations have nothing to print: where a dish is cooked is for the kitchen's own rule to say. */
import { stationRule } from '../../../domain/orders/stations.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { derived } from '../../shared/derived.ts'
import { newList } from '../../shared/kit/index.ts'
import { products, type Station, stations } from '../catalogue.ts'
import { page } from '../state.ts'

/** Dishes of set menus that name their station, as those do that are no products. */
const menuDishes = newList<{ id: string; estacion_id: string | null }>({
  read: () =>
    backendClient
      .from('menu_items')
      .select('id, estacion_id')
      .eq('local_id', page.adminLocalId)
      .not('estacion_id', 'is', null),
})

export const loadDishes = () => Promise.all([products.load(), menuDishes.load()])

/** Unknown until there is a menu. */
const cooking = derived(
  () => [stations.rows, products.rows, menuDishes.rows],
  (stations, products, menuDishes) => {
    if (!stations || !products?.length || !menuDishes) return null
    const cookedAt = stationRule({ stations, products, menuDishes: new Map() })
    return new Set([
      ...products.flatMap(({ id, nombre }) =>
        cookedAt({ producto_id: id, nombre }).map(station => station.id),
      ),
      ...menuDishes.map(({ estacion_id }) => estacion_id),
    ])
  },
)

/** A general station takes whatever no other one claims. */
export const isIdle = ({ id, categorias_asignadas }: Station) =>
  categorias_asignadas.length > 0 && cooking()?.has(id) === false
