/**
 * The waiters' page, for a phone in one hand. Start-up, in the order it happens. The screens:
 *
 *   floor.ts          the table map; tiles.ts, calls.ts and pass.ts tell what it shows
 *   diners.ts         how many sit down: opens a table
 *   order-view.ts     taking an order: courses, categories, products; search.ts finds a product
 *   cart.ts           what has been picked; modifiers.ts, weight.ts and special-dish.ts ask for more about a dish
 *   set-menus/        set menus, course by course: builder, options of a dish, unfinished menus
 *   summary.ts        the table's whole order, line by line; send.ts sends it and releases courses
 *   move-table.ts     moves or joins tables; free-table.ts, virtual-table.ts
 *   checkout.ts       takes the payment; printing.ts prints
 *
 * state.ts holds everything the page remembers, data.ts reads and follows it, view.ts draws it.
 */
import { backendClient, connectBackend } from '../shared/backend/index.ts'
import { __zvInstallAuthSync, _zvAuthOpts } from '../shared/backend/tab-sign-in.ts'
import { startDrawing } from '../shared/draw.ts'
import { publish } from '../shared/handlers.ts'
import { session } from '../shared/session.ts'
import { joinCashiers } from './cashiers.ts'
import { fetchData, followChanges } from './data.ts'
import {
  abrirMesa,
  appendPax,
  backspacePax,
  clearPax,
  closePaxView,
  editComanderoPax,
  setPax,
} from './diners.ts'
import { handleMesaClick, switchSalon, toggleOccupiedFilter } from './floor.ts'
import { liberarMesaCamarero } from './free-table.ts'
import { toggleFullScreen } from './full-screen.ts'
import {
  closeChangeTableCamarero,
  confirmChangeTableCamarero,
  openChangeTableCamarero,
} from './move-table.ts'
import { closeComanderoView, openComanderoView } from './order-view.ts'
import { page } from './state.ts'
import { view } from './view.ts'
import { crearMesaVirtual } from './virtual-table.ts'

publish({
  ...{ handleMesaClick, switchSalon, toggleOccupiedFilter, toggleFullScreen, crearMesaVirtual },
  ...{ setPax, appendPax, clearPax, backspacePax, closePaxView, abrirMesa, editComanderoPax },
  ...{ openChangeTableCamarero, closeChangeTableCamarero, confirmChangeTableCamarero, liberarMesaCamarero },
  ...{ openComanderoView, closeComanderoView },
})

startDrawing(view)
await connectBackend(_zvAuthOpts())
__zvInstallAuthSync(backendClient)
await waiterStart()

async function waiterStart() {
  page.restaurantId =
    session()?.local_id || localStorage.getItem('current_local_id') || (await firstRestaurant())
  if (!page.restaurantId) {
    console.warn('No locales found for this user')
    page.start = 'none'
    return startDrawing(view)
  }
  await fetchData()
  followChanges()
  joinCashiers()
}

async function firstRestaurant() {
  const { data } = await backendClient.from('locales').select('id').limit(1).maybeSingle()
  if (data) localStorage.setItem('current_local_id', data.id)
  return data?.id ?? ''
}
