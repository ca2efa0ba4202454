/**
 * The waiters' page, for a phone in one hand. Start-up, in the order it happens. Its rooms:
 *
 *   floor/       the table map (floor.ts), dishes at the pass, calls; opens, moves, joins and frees tables
 *   order/       taking an order (order.ts): products go into the cart, the summary shows all of the table and sends it
 *   set-menus/   set menus, course by course (builder.ts)
 *   checkout/    takes the payment (checkout.ts) and prints
 *
 * Restaurant, tables and orders come from shared/dining-room, what else the rooms share is in state.ts. Screens lean on
 * them and they know no screen: what follows from news is connected here.
 */
import '../shared/debug-console.ts'
import '../shared/update-detector.ts'
import { afterLoading, fetchData, followChanges } from '../shared/dining-room/data.ts'
import { appendPax, backspacePax, clearPax, setPax } from '../shared/dining-room/diners-pad.ts'
import { orders, tables } from '../shared/dining-room/live.ts'
import { restaurant } from '../shared/dining-room/restaurant.ts'
import { leaveMenus } from '../shared/dining-room/set-menus/controls.ts'
import { openDishOptions, splitDish } from '../shared/dining-room/set-menus/dish-options.ts'
import {
  changeDish,
  changeFormat,
  changeSize,
  changeUnits,
  doubleDishes,
  takeWithOptions,
} from '../shared/dining-room/set-menus/dishes.ts'
import { openOtherCourses, takeFromOtherCourse } from '../shared/dining-room/set-menus/other-courses.ts'
import { openProductPicker, takeProduct } from '../shared/dining-room/set-menus/products.ts'
import { showCourse } from '../shared/dining-room/set-menus/run.ts'
import { joinSync, type SyncMessages } from '../shared/dining-room/sync.ts'
import { redraw, startDrawing } from '../shared/draw.ts'
import { toggleFullScreen } from '../shared/full-screen.ts'
import { publish } from '../shared/handlers.ts'
import { ownRestaurant } from '../shared/own-restaurant.ts'
import { openStaffPage } from '../shared/staff-page.ts'
import {
  confirmPaymentMethod,
  openPaymentTerminalModal,
  processTerminalPayment,
  resumePayments,
} from './checkout/checkout.ts'
import { reenviarComandaCamarero } from './checkout/printing.ts'
import { ringForCall } from './floor/calls.ts'
import { abrirMesa, closePaxView, editComanderoPax } from './floor/diners.ts'
import { handleMesaClick, toggleOccupiedFilter } from './floor/floor.ts'
import { liberarMesaCamarero } from './floor/free-table.ts'
import { openChangeTableCamarero } from './floor/move-table.ts'
import { marcarServidoDirecto, servirTodoMesaWaiter, togglePaseDropdown, watchPass } from './floor/pass.ts'
import { stayInRoom, switchSalon } from './floor/rooms.ts'
import { crearMesaVirtual } from './floor/virtual-table.ts'
import { addToCart } from './order/cart.ts'
import { removeItemFromCart, setItemCourse, toggleCartRow, updateItemNote } from './order/cart-rows.ts'
import { keepCarts } from './order/kept-carts.ts'
import {
  clearWaiterSubcategory,
  setWaiterSubcategory,
  stayInMenu,
  switchCategory,
} from './order/menu-tree.ts'
import { closeComanderoView, openComanderoView, tellGuestsHaveLeft } from './order/open.ts'
import { switchCourse } from './order/order.ts'
import { _searchAddToCart, closeProductSearch, openProductSearch } from './order/search.ts'
import { enviarComanda, marcharSiguientePase, setSendMode } from './order/send.ts'
import { _toggleItemUrgente, deleteItemFromComanda, toggleItemServed } from './order/sent-lines.ts'
import { settleCarts } from './order/settle.ts'
import { openEspecialSheet } from './order/special-dish.ts'
import { toggleOrderSummary } from './order/summary.ts'
import { handleMenuClick } from './set-menus/builder.ts'
import { choosePendingDessert } from './set-menus/later-dessert.ts'
import { confirmDmSelectionModal, dmSendPase } from './set-menus/sending.ts'
import { _debugVerifactuIncompleteMenusWaiter, _waiterResumeIncompleteMenu } from './set-menus/unfinished.ts'
import { page } from './state.ts'
import { keepStepsBack } from './step-back.ts'
import { waiterToast } from './toast.ts'
import { view } from './view.ts'

/** What scripts and the console reach by name. A dialog's own buttons are not among it: they live as long as it is open. */
publish({ switchSalon, toggleOccupiedFilter, handleMesaClick, toggleFullScreen })
publish({ togglePaseDropdown, marcarServidoDirecto, servirTodoMesaWaiter })
publish({ setPax, appendPax, clearPax, backspacePax, closePaxView, abrirMesa, editComanderoPax })
publish({ crearMesaVirtual, openChangeTableCamarero, liberarMesaCamarero })
publish({ openComanderoView, closeComanderoView, switchCourse, switchCategory })
publish({
  setWaiterSubcategory,
  clearWaiterSubcategory,
  openProductSearch,
  closeProductSearch,
  _searchAddToCart,
})
publish({ addToCart, openEspecialSheet, toggleOrderSummary })
publish({ updateItemNote, setItemCourse, toggleCartRow, removeItemFromCart })
publish({ toggleItemServed, _toggleItemUrgente, deleteItemFromComanda })
publish({ setSendMode, enviarComanda, marcharSiguientePase, reenviarComandaCamarero })
publish({ openPaymentTerminalModal, processTerminalPayment, confirmPaymentMethod })
publish({ handleMenuClick, updateDmBatchSize: changeSize, selectMenuType: changeFormat })
publish({
  dmGoToSlide: showCourse,
  prevDmStep: leaveMenus,
  updateDmItemQty: changeDish,
  toggleDmRepeatMode: doubleDishes,
})
publish({ confirmDmSelectionModal, dmSendPase, choosePendingDessert })
publish({ openProductPicker, selectProductFromPicker: takeProduct })
publish({ openCrossModal: openOtherCourses, crossSelect: takeFromOtherCourse })
publish({ waiterDmAddVariantFromItem: takeWithOptions, waiterDmUpdateVariantQty: changeUnits })
publish({ waiterDmOpenPickCustomizer: openDishOptions, waiterDmSplitPick: splitDish })
publish({ _waiterResumeIncompleteMenu, _debugVerifactuIncompleteMenusWaiter })

startDrawing(view)
keepStepsBack()
keepCarts()
const session = await openStaffPage()
await waiterStart()

async function waiterStart() {
  restaurant.id = await ownRestaurant(session, () => waiterToast('Reconectando…', 3000))
  if (!restaurant.id) {
    console.warn('No locales found for this user')
    page.start = 'none'
    return redraw()
  }
  afterLoading(() => {
    page.start = 'running'
  })
  afterLoading(stayInRoom)
  afterLoading(stayInMenu)
  afterLoading(watchPass)
  afterLoading(settleCarts)
  await fetchData()
  // what was there when the page was opened is no news
  tables.onNews(ringForCall)
  tables.onNews(stayInRoom)
  tables.onNews(tellGuestsHaveLeft)
  orders.onNews(watchPass)
  orders.onNews(settleCarts)
  followChanges('waiter-panel-changes', 5000)
  joinSync({ mesa_compartida: tellOfColleague })
  resumePayments()
}

function tellOfColleague({ mesa_id, nombre }: SyncMessages['mesa_compartida']) {
  if (page.screen === 'order' && page.tableId === mesa_id)
    waiterToast(`👥 ${nombre || 'Otra persona'} también ha abierto esta mesa`, 4000)
}
