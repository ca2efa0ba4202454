/** What the kitchen display reads: the restaurant's data once, its live orders again and again. */
import { backendClient } from '../shared/backend/index.ts'
import { serviceTime } from '../shared/clock.ts'
import { redraw } from '../shared/draw.ts'
import { oneAtATime } from '../shared/one-at-a-time.ts'
import { showCancelledCard } from './cancellations.ts'
import { kitchenStates, longestWait } from './kitchen-orders.ts'
import { takeOrders, takeTables } from './live-orders.ts'
import type { Category, Order, TableNumber } from './records.ts'
import { learnRouting } from './selection.ts'
import { chosenHideWaiting } from './settings.ts'
import { page } from './state.ts'

/** Stations, menu and settings; the first orders follow. What could not be read is asked for again. */
export async function loadKitchenReference() {
  const here = page.restaurantId
  const answers = await Promise.all([
    backendClient.from('kds_stations').select('*').eq('local_id', here).order('orden'),
    backendClient.from('categorias').select('id, nombre, prioridad').eq('local_id', here),
    backendClient
      .from('productos')
      .select('id, nombre, estacion_id, estaciones_ids, categoria_id')
      .eq('local_id', here),
    backendClient
      .from('menu_items')
      .select('id, estacion_id, producto_id, nombre_libre')
      .eq('local_id', here),
    backendClient.from('mesas').select('id, numero_mesa').eq('local_id', here),
    backendClient.from('locales').select('config_kds, config_impresoras').eq('id', here).maybeSingle(),
  ])
  const [stations, categories, products, slots, tables, settings] = answers
  page.stationList = stations.data ?? page.stationList
  page.stationsById = new Map(page.stationList.map(station => [station.id, station]))
  page.menuSlotsById = new Map((slots.data ?? []).map(slot => [slot.id, slot]))
  page.productList = products.data ?? page.productList
  learnRouting()
  takeCategories(categories.data ?? page.categoryList)
  takeTables(tables.data ?? [])
  page.hideWaiting = chosenHideWaiting() ?? settings.data?.config_kds.ocultar_espera === true
  page.printerConfig = settings.data?.config_impresoras ?? page.printerConfig
  if (answers.some(({ error }) => error)) setTimeout(loadKitchenReference, 5000)
  await fetchComandas()
}

export function takeCategories(categories: Category[]) {
  page.categoryList = categories
  page.priorityCategoryIds = new Set(
    categories.filter(category => category.prioridad === true).map(category => category.id),
  )
  redraw()
}

/** Reads the live orders afresh: whatever the change feed has missed is on the board after it. */
export const fetchComandas = oneAtATime(async () => {
  if (!page.restaurantId) return console.warn('[KDS] Todavía no hay restaurante')
  const { data, error } = await backendClient
    .from('comandas')
    .embedding<TableNumber>()
    .select('*, mesas(numero_mesa)')
    .eq('local_id', page.restaurantId)
    .eq('kds_archivada', false)
    .eq('por_servir', true)
    .in('estado', kitchenStates)
    .gte('creado_el', new Date(serviceTime() - longestWait).toISOString())
    .order('creado_el')
  if (error) {
    console.error('❌ Error fetching comandas:', error)
    if (page.start === 'loading') page.start = 'unreached'
    return redraw()
  }
  page.readAt = serviceTime()
  takeOrders([...data, ...(await vanishedOrders(data))])
  page.start = 'running'
})

/**
 * Orders on the board that an answer does not hold. The cancelled and deleted ones get their red card; what has come
 * in since the answer was made is given back.
 */
async function vanishedOrders(answer: Order[]): Promise<Order[]> {
  const answered = new Set(answer.map(order => order.id))
  const vanished = page.liveOrders.filter(({ id }) => !answered.has(id) && !page.cancelledCards.has(id))
  if (!vanished.length) return []
  const { data } = await backendClient
    .from('comandas')
    .embedding<TableNumber>()
    .select('*, mesas(numero_mesa)')
    .in(
      'id',
      vanished.map(order => order.id),
    )
  // without an answer they stay, and the next poll looks again: no cancellation may get lost
  if (!data) return vanished
  for (const order of vanished) {
    if (data.some(({ id }) => id === order.id)) continue
    console.warn('⛔ [Polling] Comanda eliminada de DB, mostrando como cancelada:', order.id)
    showCancelledCard(order)
  }
  return data
}
