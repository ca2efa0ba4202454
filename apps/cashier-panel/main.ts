/**
 * The till, for a touch screen at the counter. Start-up, in the order it happens. Its rooms:
 *
 *   floor/       the tables as they stand (floor.ts), calls, diners, dishes at the pass; moves, joins and frees tables
 *   table/       the panel of one table (panel.ts): its bill, divided or whole, and the ways of paying
 *   quick-add/   adds products to a table; set-menus/ puts set menus together for it
 *   payment/     takes the money
 *   takeaway/    takes orders that are picked up or delivered; boards/ follows them
 *   club/        the club's member at a table, and what there is for that person; gift-cards/ sells and redeems them
 *   register/    opens, counts and closes the register
 *   printing/    kitchen tickets and receipts
 *   settings/    what is set for this till
 *
 * Restaurant, tables and orders come from shared/dining-room, what else the rooms share is in state.ts. Screens lean on
 * them and they know no screen: what follows from news is connected here.
 */
import '../shared/debug-console.ts'
import '../shared/update-detector.ts'
import { afterLoading, fetchData, followChanges } from '../shared/dining-room/data.ts'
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
import { afterDrawing, redraw, startDrawing } from '../shared/draw.ts'
import { toggleFullScreen } from '../shared/full-screen.ts'
import { publish } from '../shared/handlers.ts'
import { ownRestaurant } from '../shared/own-restaurant.ts'
import { openStaffPage } from '../shared/staff-page.ts'
import { countWaiting } from './badges.ts'
import {
  _advanceTakeawayOrder,
  _collectTakeawayPayment,
  _confirmRiderCash,
  _deleteTakeawayOrder,
  _deliverTakeawayOrder,
  _editTakeawayOrder,
  _printOrderProforma,
  _rewindTakeawayOrder,
  _shipDeliveryOrder,
} from './boards/index.ts'
import { followBookings } from './bookings.ts'
import { openClubCashbackModal } from './club/cashback.ts'
import { _loadMesaClubClient } from './club/member.ts'
import { _hideAutoFreeMenuBanner, unlinkMesaClub } from './club/panel.ts'
import { openClubFreeMenuModal, openClubPrizesModal } from './club/prizes.ts'
import { openMesaClubCreate, openMesaClubModal } from './club/search.ts'
import { _verifyPendingTablePayments } from './diner-payments.ts'
import { ringForCall } from './floor/calls.ts'
import { _cashierAskPax } from './floor/diners.ts'
import { cancelarComanda, liberarMesa } from './floor/free-table.ts'
import { openChangeTableModal } from './floor/move-table.ts'
import {
  cashierMarcarServido,
  cashierServirTodoMesa,
  toggleCashierPaseDropdown,
  watchPass,
} from './floor/pass.ts'
import { leaveEmptyBar, stayInRoom, switchSalon } from './floor/rooms.ts'
import { crearMesaVirtual } from './floor/virtual-table.ts'
import { openRegaloRedeemModal } from './gift-cards/redeem.ts'
import { openRegaloModal } from './gift-cards/sale.ts'
import { mostrarNotificacion } from './notice.ts'
import { openMyPOSPayment, openSimplePayModal, startPayments } from './payment/index.ts'
import { handleAutoPrint } from './printing/auto-print.ts'
import { _printCancelTicket } from './printing/cancel-ticket.ts'
import {
  _emitirRectificativa,
  _emitirTicketFiscal,
  _formatTicketFiscalNumero,
} from './printing/fiscal-tickets.ts'
import { startPrinting } from './printing/index.ts'
import { askPrintTicket, printTicket } from './printing/receipts.ts'
import { reenviarComandaActual } from './printing/resend.ts'
import { _printTakeawayChecklist, _printTakeawayTicket } from './printing/takeaway-tickets.ts'

import {
  _syncTerminalToBackend,
  getReceiptPrinterConfig,
  openTerminalSetupModal,
} from './printing/terminal.ts'
import {
  clearQuickAddSubcategory,
  selectQuickCategory,
  setQuickAddSubcategory,
} from './quick-add/catalogue.ts'

import { _resolveMesaPaxForInsert } from './quick-add/diners.ts'
import {
  openQuickAddNoteModal,
  quickAddProduct,
  quickAddRowQty,
  removeQuickAddItem,
  setCashierCourse,
  setQuickAddItemPase,
} from './quick-add/lines.ts'
import { openQuickAddMenu } from './quick-add/open.ts'
import { confirmQuickAdd, settleQuickAdd } from './quick-add/send.ts'
import { closeQuickAddMenu } from './quick-add/sheet.ts'
import { openCierreCajaModal } from './register/closing.ts'
import {
  abrirCajonMonedero,
  handleCajaBtn,
  openHistorialCierres,
  openRetiradaModal,
} from './register/index.ts'
import { openAperturaModal } from './register/opening.ts'
import { checkAperturaCaja, followRegisters } from './register/session.ts'
import { checkCajaStale } from './register/stale.ts'
import { quickAddMenu } from './set-menus/builder.ts'
import {
  cashierDmConfirm,
  cashierDmSendPase,
  cashierDmSendPases,
  cashierDmSendReady,
} from './set-menus/sending.ts'
import {
  _cashierResumeIncompleteMenu,
  _cashierShowIncompleteMenusPopup,
  _debugVerifactuIncompleteMenus,
} from './set-menus/unfinished.ts'
import { openSettings } from './settings/index.ts'
import { page } from './state.ts'
import { followSync, printNewOrder } from './sync.ts'
import { hearOfOrder, hearOfTable, onBill, readBillAgain } from './table/bill.ts'
import { editCashierMesaPax } from './table/diners.ts'
import {
  clearSplitSelection,
  confirmSplitInline,
  selectSplitTag,
  sgDecrementInline,
  sgIncrementInline,
  splitEqually,
} from './table/division.ts'
import {
  _toggleItemUrgente,
  deleteFromSummary,
  deleteSelectedItems,
  inviteItem,
} from './table/line-changes.ts'
import { closeTableOverlay, selectMesa } from './table/open.ts'
import { freePaidTable } from './table/paid-up.ts'
import { toggleItemSelection } from './table/picks.ts'
import { forceSendSharedCart } from './table/shared-cart.ts'
import { applyDiscountPreset } from './table/strip.ts'
import { followOpenTable } from './table-news.ts'
import {
  closeTakeawayWizard,
  openTakeawayModal,
  openTakeawayPayModal,
  sendLeftOrders,
} from './takeaway/index.ts'
import { view } from './view.ts'
import { showCashierView } from './views.ts'

/** What scripts and the console reach by name. A dialog's own buttons are not among it: they live as long as it is open. */
publish({
  ...{ mostrarNotificacion, showCashierView, toggleFullScreen, openSettings },
  ...{ openChangeTableModal, liberarMesa, cancelarComanda },
  ...{ openSimplePayModal, openMyPOSPayment, openRegaloModal, openRegaloRedeemModal },
  ...{ _loadMesaClubClient, openMesaClubModal, openMesaClubCreate, unlinkMesaClub, _hideAutoFreeMenuBanner },
  ...{ openClubCashbackModal, openClubPrizesModal, openClubFreeMenuModal },
  ...{ openQuickAddMenu, closeQuickAddMenu, confirmQuickAdd, _resolveMesaPaxForInsert },
  ...{ selectQuickCategory, setQuickAddSubcategory, clearQuickAddSubcategory, setCashierCourse },
  ...{ quickAddProduct, quickAddRowQty, removeQuickAddItem, setQuickAddItemPase, openQuickAddNoteModal },
  ...{
    handleCajaBtn,
    openAperturaModal,
    openCierreCajaModal,
    openHistorialCierres,
    openRetiradaModal,
    abrirCajonMonedero,
  },
  ...{ checkAperturaCaja, checkCajaStale, _checkPendingReservas: countWaiting },
  ...{ handleAutoPrint, reenviarComandaActual, printTicket, askPrintTicket },
  ...{ openTerminalSetupModal, getReceiptPrinterConfig, _syncTerminalToBackend },
  ...{ _printCancelTicket, _printTakeawayTicket, _printTakeawayChecklist },
  ...{ _emitirTicketFiscal, _emitirRectificativa, _formatTicketFiscalNumero },

  ...{ selectMesa, closeTableOverlay, editCashierMesaPax, forceSendSharedCart },
  ...{ toggleItemSelection, deleteSelectedItems, deleteFromSummary, inviteItem, _toggleItemUrgente },
  ...{
    sgIncrementInline,
    sgDecrementInline,
    confirmSplitInline,
    splitEqually,
    selectSplitTag,
    clearSplitSelection,
  },
  ...{ applyDiscountPreset, salirManteniendoSplit: closeTableOverlay },
  ...{ openTakeawayModal, closeTakeawayWizard, openTakeawayPayModal },
  ...{ loadTakeawayBoard: orders.refresh, loadDeliveryBoard: orders.refresh },
  ...{ _advanceTakeawayOrder, _rewindTakeawayOrder, _shipDeliveryOrder, _deliverTakeawayOrder },
  ...{ _collectTakeawayPayment, _confirmRiderCash, _deleteTakeawayOrder },
  ...{ _editTakeawayOrder, _printOrderProforma },
  ...{ switchSalon, crearMesaVirtual, _cashierAskPax },
  ...{ toggleCashierPaseDropdown, cashierMarcarServido, cashierServirTodoMesa },
  ...{ quickAddMenu, closeCashierDmModal: leaveMenus, cashierDmConfirm },
  ...{ cashierDmSendPase, cashierDmSendPases, cashierDmSendReady },
  ...{ cashierDmUpdateBatch: changeSize, cashierDmSelectType: changeFormat, _cashierDmGoToIdx: showCourse },
  ...{ cashierDmToggleRepeat: doubleDishes, cashierDmUpdateQty: changeDish },
  ...{ cashierDmAddVariantFromItem: takeWithOptions, cashierDmUpdateVariantQty: changeUnits },
  ...{ cashierDmOpenPickCustomizer: openDishOptions, cashierDmSplitPick: splitDish },
  ...{ cashierDmOpenProductPicker: openProductPicker, cashierDmSelectProduct: takeProduct },
  ...{ cashierDmOpenCross: openOtherCourses, cashierDmCrossSelect: takeFromOtherCourse },
  ...{ _cashierShowIncompleteMenusPopup, _cashierResumeIncompleteMenu, _debugVerifactuIncompleteMenus },
})

startDrawing(view)
const session = await openStaffPage()
await init()

async function init() {
  restaurant.id = await ownRestaurant(session, () => mostrarNotificacion('Reconectando…', 'warning'))
  if (!restaurant.id) {
    page.start = 'none'
    redraw()
    return alert('Atención: No se ha configurado un local en la base de datos.')
  }
  afterLoading(() => {
    page.start = 'running'
  })
  afterLoading(stayInRoom)
  afterLoading(watchPass)
  afterLoading(settleQuickAdd)
  await Promise.all([fetchData(), checkAperturaCaja()])
  // what was there when the page was opened is no news
  tables.onNews(ringForCall)
  tables.onNews(leaveEmptyBar)
  orders.onNews(printNewOrder)
  orders.onNews(watchPass)
  orders.onNews(settleQuickAdd)
  tables.onNews(hearOfTable)
  orders.onNews(hearOfOrder)
  afterLoading(readBillAgain)
  onBill(freePaidTable)
  followChanges('cashier-panel-changes', 4000)
  followSync()
  followBookings()
  followRegisters()
  checkCajaStale()
  startPrinting()
  afterDrawing(followOpenTable)
  startPayments()
  sendLeftOrders()
  setInterval(redraw, 1000) // the clock
  repeat(countWaiting, 0, 30_000)
  repeat(_verifyPendingTablePayments, 5000, 45_000)
}

function repeat(work: () => unknown, first: number, between: number) {
  setTimeout(work, first)
  setInterval(work, between)
}
