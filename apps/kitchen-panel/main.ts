/**
 * The kitchen display: every live order at the stations that cook it. It runs for days without a reload. Start-up, in
 * the order it happens. Where things are:
 *
 *   header.ts, footer.ts  the frame: stations, switches, figures; settings.ts keeps what is set there
 *   board.ts              the cards in their order (board-order.ts); card.ts draws one (card-view.ts says what it shows),
 *                         dish-row.ts a dish, syllables.ts breaks its long words
 *                         column-names.ts says where an order goes on, card-sorting.ts lets cards be dragged
 *                         keep-place.ts keeps the board still while it is scrolled, more-orders.ts says when it goes on
 *   hand.ts               the cook's fingers on the board: under them nothing moves (cards-on-board.ts, held-card.ts), and
 *                         a press counts only for what was seen there (aim.ts)
 *   workflow.ts           taps, long presses, marching a course, "TODO LISTO"; undo.ts takes steps back
 *   pass-tickets.ts       the tickets that go with dishes to the pass
 *   table-strip.ts        the active tables under the board; quick-view.ts shows one whole
 *                         (while no orders arrive, ../shared/cut-off.ts stands there)
 *   summary.ts            how many portions of each dish are to be made
 *   history.ts            today's finished orders, which can come back
 *   kitchen-module.ts     the kitchen's own affairs, over the page: recipes, costs, tasks (kitchen-office.ts, and what it
 *                         shares with the back office in ../shared/kitchen-office)
 *   over-board.ts         what covers the board, such as a drawer (drawer.ts), with the red cards beside it
 *
 *   data.ts               reads the restaurant and its orders, and follows them
 *   live.ts               has the orders as they stand now, and stores the cook's steps (`takeStep`)
 *   news.ts               tells what has changed in an order: sounds.ts, marks on new dishes, red cards
 *                         (cancellations.ts, drawn by red-cards.ts)
 *
 * state.ts holds everything the page remembers, view.ts draws it.
 */
import '../shared/update-detector.ts'
import { redraw, startDrawing } from '../shared/draw.ts'
import { toggleFullScreen } from '../shared/full-screen.ts'
import { publish } from '../shared/handlers.ts'
import { ownRestaurant } from '../shared/own-restaurant.ts'
import { openStaffPage } from '../shared/staff-page.ts'
import { stayInApp } from '../shared/step-back.ts'
import { playTones } from '../shared/tones.ts'
import { dismissCancelled, hearTill } from './cancellations.ts'
import { toggleMinimize } from './card.ts'
import { fetchComandas, followChanges, loadKitchenReference, tellUnreached } from './data.ts'
import { closeDrawer } from './drawer.ts'
import { itemTouchEnd, itemTouchMove, updateInteractionTime } from './hand.ts'
import { reviveComanda, showHistory } from './history.ts'
import { closeCocinaModule, openCocinaModule } from './kitchen-module.ts'
import { orders } from './live.ts'
import { tellNews } from './news.ts'
import { askForPassPrinters } from './pass-tickets.ts'
import { openMesaQuickView } from './quick-view.ts'
import {
  applyDeviceSettings,
  setFontSize,
  setStation,
  toggleLayout,
  toggleOcultarEspera,
} from './settings.ts'
import { toggleSound } from './sounds.ts'
import { page } from './state.ts'
import { showSummary } from './summary.ts'
import { toggleMesaCarousel } from './table-strip.ts'
import { undoLast } from './undo.ts'
import { view } from './view.ts'
import {
  completeOrder,
  itemTouchStart,
  marcharPase,
  todoListoEstacion,
  toggleItemStatus,
  undoItemStatus,
} from './workflow.ts'

/** Handlers that scripts and the console reach by name. A dialog's own are not among them: they live as long as it is open. */
publish({ setStation, setFontSize, toggleLayout, toggleOcultarEspera, toggleFullScreen, toggleSound })
publish({ fetchComandas, updateInteractionTime, toggleMinimize, dismissCancelled })
publish({ itemTouchStart, itemTouchMove, itemTouchEnd, toggleItemStatus, undoItemStatus })
publish({ marcharPase, todoListoEstacion, completeOrder, undoLast })
publish({ showSummary, hideSummary: closeDrawer, showHistory, hideHistory: closeDrawer, reviveComanda })
publish({ toggleMesaCarousel, openMesaQuickView })
publish({ openCocinaModule, closeCocinaModule })

applyDeviceSettings()
startDrawing(view)
stayInApp()
const session = await openStaffPage({ branded: false })
await startKitchenDisplay()

async function startKitchenDisplay() {
  page.restaurantId = await ownRestaurant(session, tellUnreached)
  if (!page.restaurantId) {
    page.start = 'none'
    return redraw()
  }
  // the bell tells from the beginning whether it is heard
  playTones([]).catch(redraw)
  orders.onNews(tellNews)
  await loadKitchenReference()
  followChanges()
  hearTill()
  askForPassPrinters()
  // the ages on the cards; a board that somebody is using keeps still
  setInterval(() => Date.now() - page.lastInteractionAt > 5000 && redraw(), 10_000)
}
