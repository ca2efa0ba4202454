/** Data of the kitchen display, read and followed: the restaurant's data, its orders and tables all the time. */
import { areSizes } from '../../domain/options.ts'
import { backendClient } from '../shared/backend/index.ts'
import { serviceTime } from '../shared/clock.ts'
import { redraw } from '../shared/draw.ts'
import { oneAtATime } from '../shared/one-at-a-time.ts'
import { keep, reference as newReference } from '../shared/reference.ts'
import { orders, tables } from './live.ts'
import { categoryColumns, productColumns, slotColumns } from './records.ts'
import { learnRouting } from './selection.ts'
import { chosenHideWaiting, leaveDeletedStations } from './settings.ts'
import { page } from './state.ts'

const here = () => page.restaurantId

const reference = newReference(
  {
    kds_stations: () =>
      keep(backendClient.from('kds_stations').select('*').eq('local_id', here()).order('orden'), stations => {
        leaveDeletedStations(stations)
        page.stationList = stations
        page.stationsById = new Map(stations.map(station => [station.id, station]))
      }),
    categorias: () =>
      keep(backendClient.from('categorias').select(categoryColumns).eq('local_id', here()), list => {
        page.categoryList = list
        page.priorityCategoryIds = new Set(list.filter(one => one.prioridad).map(({ id }) => id))
      }),
    productos: () =>
      keep(backendClient.from('productos').select(productColumns).eq('local_id', here()), products => {
        page.productList = products
      }),
    modificadores: () =>
      keep(
        backendClient.from('modificadores').select('id, tipo, opciones').eq('local_id', here()),
        groups => {
          page.sizeGroups = new Set(groups.filter(areSizes).map(({ id }) => id))
        },
      ),
    menus: () =>
      keep(backendClient.from('menu_items').select(slotColumns).eq('local_id', here()), slots => {
        page.menuSlotsById = new Map(slots.map(slot => [slot.id, slot]))
      }),
    locales: () =>
      keep(
        backendClient.from('locales').select('config_kds, config_impresoras').eq('id', here()).maybeSingle(),
        settings => {
          page.hideWaiting = chosenHideWaiting() ?? settings.config_kds.ocultar_espera === true
          page.printerConfig = settings.config_impresoras ?? page.printerConfig
        },
      ),
  },
  () => void loadKitchenReference(),
)

/** Stations, menu and settings, and then the orders. A dish that is new on the menu, or has another station, is cooked this evening. */
export async function loadKitchenReference(): Promise<void> {
  await reference.read()
  learnRouting()
  await fetchComandas()
}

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

export function followChanges() {
  const filter = `local_id=eq.${page.restaurantId}`
  const channel = backendClient
    .channel('kds-changes')
    .onChange({ table: 'mesas', event: '*', filter }, tables.hear)
    .onChange({ table: 'comandas', event: '*', filter }, orders.hear)
  reference.follow(channel, here()).join(status => {
    console.log('KDS Realtime status:', status)
    reference.hearStatus(status)
  })
  setInterval(fetchComandas, 3000)
}
