/** What the kitchen display reads and follows: the restaurant's data, its orders and tables all the time. */
import { backendClient } from '../shared/backend/index.ts'
import { serviceTime } from '../shared/clock.ts'
import { redraw } from '../shared/draw.ts'
import { oneAtATime } from '../shared/one-at-a-time.ts'
import { orders, tables } from './live.ts'
import { learnRouting } from './selection.ts'
import { chosenHideWaiting, leaveDeletedStations } from './settings.ts'
import { page } from './state.ts'

/** Stations, menu and settings, and then the orders. What could not be read is asked for again. */
export const loadKitchenReference = oneAtATime(async () => {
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
    backendClient.from('locales').select('config_kds, config_impresoras').eq('id', here).maybeSingle(),
  ])
  const [stations, categories, products, slots, settings] = answers
  leaveDeletedStations(stations.data ?? page.stationList)
  page.stationList = stations.data ?? page.stationList
  page.stationsById = new Map(page.stationList.map(station => [station.id, station]))
  page.menuSlotsById = new Map((slots.data ?? []).map(slot => [slot.id, slot]))
  page.productList = products.data ?? page.productList
  learnRouting()
  page.categoryList = categories.data ?? page.categoryList
  page.priorityCategoryIds = new Set(page.categoryList.filter(one => one.prioridad).map(({ id }) => id))
  if (settings.data)
    page.hideWaiting = chosenHideWaiting() ?? settings.data.config_kds.ocultar_espera === true
  page.printerConfig = settings.data?.config_impresoras ?? page.printerConfig
  if (answers.some(({ error }) => error)) setTimeout(loadKitchenReference, 5000)
  await fetchComandas()
})

/** Reads the live orders afresh: whatever the change feed has missed is on the board after it. */
export const fetchComandas = oneAtATime(async () => {
  if (!page.restaurantId) return console.warn('[KDS] Todavía no hay restaurante')
  const errors = await Promise.all([orders.refresh(), tables.refresh()])
  const error = errors.find(each => each)
  if (error) {
    console.error('❌ Error fetching comandas:', error)
    return tellUnreached()
  }
  page.readAt = serviceTime()
  page.start = 'running'
  redraw()
})

/** An empty board would say that there is nothing to do. */
export function tellUnreached() {
  if (page.start === 'loading') page.start = 'unreached'
  redraw()
}

// ---------------------------------------------------------------- what is followed

/** A dish that is new on the menu, or has another station, is cooked this evening. */
const referenceTables = ['categorias', 'productos', 'menus', 'kds_stations'] as const

export function followChanges() {
  const filter = `local_id=eq.${page.restaurantId}`
  const channel = backendClient
    .channel('kds-changes')
    .onChange({ table: 'mesas', event: '*', filter }, tables.hear)
    .onChange({ table: 'comandas', event: '*', filter }, orders.hear)
    .onChange({ table: 'locales', event: '*', filter: `id=eq.${page.restaurantId}` }, loadKitchenReference)
  for (const table of referenceTables) channel.onChange({ table, event: '*', filter }, loadKitchenReference)
  channel.join(status => {
    console.log('KDS Realtime status:', status)
    // changes may have been missed until now
    if (status === 'SUBSCRIBED') loadKitchenReference()
  })
  setInterval(fetchComandas, 3000)
}
