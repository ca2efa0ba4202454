/**
 * The handlers that scripts and the console reach by name, room by room. A dialog's own buttons are not among them: they
 * live as long as it is open.
 */
import { orders } from '../shared/dining-room/live.ts'
import { handleAutoPrint } from '../shared/dining-room/print-order.ts'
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
import { toggleFullScreen } from '../shared/full-screen.ts'
import { publish } from '../shared/handlers.ts'
import { showCashierView } from './bars.ts'
import {
  _advanceTakeawayOrder,
  _collectTakeawayPayment,
  _confirmRiderCash,
  _deleteTakeawayOrder,
  _deliverTakeawayOrder,
  _editTakeawayOrder,
  _printOrderProforma,
  _rewindTakeawayOrder,
  _sendTakeawayWhatsApp,
  _shipDeliveryOrder,
} from './boards/index.ts'
import { countPendingBookings } from './bookings.ts'
import { openClubCashbackModal } from './club/cashback.ts'
import { _loadMesaClubClient } from './club/member.ts'
import { _hideAutoFreeMenuBanner, unlinkMesaClub } from './club/panel.ts'
import { openClubFreeMenuModal, openClubPrizesModal } from './club/prizes.ts'
import { openMesaClubCreate, openMesaClubModal } from './club/search.ts'
import { _cashierAskPax } from './floor/diners.ts'
import { cancelarComanda, liberarMesa } from './floor/free-table.ts'
import { openChangeTableModal } from './floor/move-table.ts'
import { cashierMarcarServido, cashierServirTodoMesa, toggleCashierPaseDropdown } from './floor/pass.ts'
import { switchSalon } from './floor/rooms.ts'
import { crearMesaVirtual } from './floor/virtual-table.ts'
import { openRegaloRedeemModal } from './gift-cards/redeem.ts'
import { openRegaloModal } from './gift-cards/sale.ts'
import { mostrarNotificacion } from './notice.ts'
import { openMyPOSPayment, openSimplePayModal } from './payment/index.ts'
import {
  _emitirRectificativa,
  _emitirTicketFiscal,
  _formatTicketFiscalNumero,
} from './printing/fiscal-tickets.ts'
import { askPrintTicket, printTicket } from './printing/receipts.ts'
import { reenviarComandaActual } from './printing/resend.ts'
import { _printTakeawayChecklist, _printTakeawayTicket } from './printing/takeaway-tickets.ts'
import {
  _syncTerminalToBackend,
  getReceiptPrinterConfig,
  openTerminalSetupModal,
} from './printing/terminal.ts'
import { printUnprinted } from './printing/unprinted.ts'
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
import { confirmQuickAdd } from './quick-add/send.ts'
import { closeQuickAddMenu } from './quick-add/sheet.ts'
import { openCierreCajaModal } from './register/closing.ts'
import {
  abrirCajonMonedero,
  handleCajaBtn,
  openHistorialCierres,
  openRetiradaModal,
} from './register/index.ts'
import { openAperturaModal } from './register/opening.ts'
import { checkAperturaCaja } from './register/session.ts'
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
import { toggleItemSelection } from './table/picks.ts'
import { forceSendSharedCart } from './table/shared-cart.ts'
import { applyDiscountPreset } from './table/strip.ts'
import { closeTakeawayWizard, openTakeawayModal, openTakeawayPayModal } from './takeaway/index.ts'

// The keys are the names that callers use. In the short form the function's own name is the public
// one, so whoever renames such a function must keep the old name here as a key, as in oldName:
// newName.
publish({ mostrarNotificacion, showCashierView, toggleFullScreen, openSettings })

// floor
publish({ switchSalon, selectMesa, closeTableOverlay, crearMesaVirtual, _cashierAskPax })
// Moving a table comes from another module than freeing it or cancelling its order; those two
// share one.
publish({ openChangeTableModal, liberarMesa, cancelarComanda })
publish({ toggleCashierPaseDropdown, cashierMarcarServido, cashierServirTodoMesa })

// the bill of a table
publish({ toggleItemSelection, deleteSelectedItems, deleteFromSummary, inviteItem, _toggleItemUrgente })
publish({ editCashierMesaPax, forceSendSharedCart, applyDiscountPreset })
publish({ sgIncrementInline, sgDecrementInline, confirmSplitInline, splitEqually, selectSplitTag })
// salirManteniendoSplit is a second name for closeTableOverlay: both run the same function, so a
// change to how the overlay closes reaches both.
publish({ clearSplitSelection, salirManteniendoSplit: closeTableOverlay })

// paying
publish({ openSimplePayModal, openMyPOSPayment, openRegaloModal, openRegaloRedeemModal })
publish({
  _loadMesaClubClient,
  openMesaClubModal,
  openMesaClubCreate,
  unlinkMesaClub,
  _hideAutoFreeMenuBanner,
})
// These open dialogs of the club; the handlers that load or unlink a table's member are published
// just before.
publish({ openClubCashbackModal, openClubPrizesModal, openClubFreeMenuModal })

// adding products
publish({ openQuickAddMenu, closeQuickAddMenu, confirmQuickAdd, _resolveMesaPaxForInsert })
// Categories and subcategories belong to the catalogue, while setCashierCourse comes from the
// module of the lines.
publish({ selectQuickCategory, setQuickAddSubcategory, clearQuickAddSubcategory, setCashierCourse })
publish({ quickAddProduct, quickAddRowQty, removeQuickAddItem, setQuickAddItemPase, openQuickAddNoteModal })

// set menus
publish({ quickAddMenu, closeCashierDmModal: leaveMenus, cashierDmConfirm })
publish({ cashierDmSendPase, cashierDmSendPases, cashierDmSendReady })
// The functions behind these names are shared with the rest of the dining room, and the keys keep
// the names that callers know. No wrapper stands between them, so a changed parameter order in
// changeSize, changeFormat or showCourse has to be checked against callers of the old names too.
publish({
  cashierDmUpdateBatch: changeSize,
  cashierDmSelectType: changeFormat,
  _cashierDmGoToIdx: showCourse,
})
// The names do not match word for word: the one with Repeat runs doubleDishes, the one with
// UpdateQty runs changeDish.
publish({ cashierDmToggleRepeat: doubleDishes, cashierDmUpdateQty: changeDish })
// Quantities have two handlers: changeUnits here for a variant, changeDish above for a dish.
// Swapping them would go unnoticed in this list.
publish({ cashierDmAddVariantFromItem: takeWithOptions, cashierDmUpdateVariantQty: changeUnits })
// Both work on a dish already picked and come from the same module, dish-options.
publish({ cashierDmOpenPickCustomizer: openDishOptions, cashierDmSplitPick: splitDish })
// The picker is opened by one handler and answered by the other, so the two have to stay published
// together.
publish({ cashierDmOpenProductPicker: openProductPicker, cashierDmSelectProduct: takeProduct })
// The same pairing as for products: one opens the other courses, the other takes a dish from them.
publish({ cashierDmOpenCross: openOtherCourses, cashierDmCrossSelect: takeFromOtherCourse })
publish({ _cashierShowIncompleteMenusPopup, _cashierResumeIncompleteMenu, _debugVerifactuIncompleteMenus })

// takeaway and delivery
publish({ openTakeawayModal, closeTakeawayWizard, openTakeawayPayModal })
// Both boards are fed by the same live orders, so either name reloads them all. The method is
// passed without its object, so refresh must not depend on being called on orders.
publish({ loadTakeawayBoard: orders.refresh, loadDeliveryBoard: orders.refresh })
publish({ _advanceTakeawayOrder, _rewindTakeawayOrder, _shipDeliveryOrder, _deliverTakeawayOrder })
// Payment, the rider's cash and deletion are handlers of the boards, unlike openTakeawayPayModal,
// which comes from the takeaway module.
publish({ _collectTakeawayPayment, _confirmRiderCash, _deleteTakeawayOrder })
publish({ _editTakeawayOrder, _printOrderProforma, _sendTakeawayWhatsApp })

// the register
publish({ handleCajaBtn, openAperturaModal, openCierreCajaModal, openHistorialCierres })
publish({ openRetiradaModal, abrirCajonMonedero })
// _checkPendingReservas is the outside name of countPendingBookings. checkAperturaCaja is also
// called directly when the terminal's setup is saved, so a change to it is felt there as well.
publish({ checkAperturaCaja, checkCajaStale, _checkPendingReservas: countPendingBookings })

// printing
publish({ handleAutoPrint, reenviarComandaActual, printTicket, askPrintTicket })
// The checklist uses up the window reserved for the bag, if there is one, so a second call starts
// without it. The ticket needs a printer's address: without one nothing is printed, and only a
// pro-forma gives a warning.
publish({ _printTakeawayTicket, _printTakeawayChecklist })
// cancelled dishes come out with all that the kitchen's paper lacks
publish({ _printCancelTicket: printUnprinted })
// The formatter answers null with an empty text, so the null of a ticket that was not issued can
// be handed to it without a check.
publish({ _emitirTicketFiscal, _emitirRectificativa, _formatTicketFiscalNumero })
// getReceiptPrinterConfig answers at once from what is known: first the till's registered row,
// then what is saved in this browser, then the bar's or the kitchen's printer.
// _syncTerminalToBackend without an argument leaves the printer columns of a known till untouched.
publish({ openTerminalSetupModal, getReceiptPrinterConfig, _syncTerminalToBackend })
