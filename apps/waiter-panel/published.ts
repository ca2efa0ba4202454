/*
 * Hands the page's handlers to publish, each under the name that is its key in the object passed.
 * It all happens once, while the module loads, and nothing is exported: rest.ts imports it for
 * that effect alone. The functions come from the floor, order, checkout and set menu modules of
 * this panel and from the shared dining room. Most keys are the function's own name, while several
 * set menu functions go by another.
 */
import { appendPax, backspacePax, clearPax, setPax } from '../shared/dining-room/diners-pad.ts'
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
import {
  confirmPaymentMethod,
  openPaymentTerminalModal,
  processTerminalPayment,
} from './checkout/checkout.ts'
import { reenviarComandaCamarero } from './checkout/printing.ts'
import { abrirMesa, closePaxView, editComanderoPax } from './floor/diners.ts'
import { handleMesaClick, toggleOccupiedFilter } from './floor/floor.ts'
import { liberarMesaCamarero } from './floor/free-table.ts'
import { openChangeTableCamarero } from './floor/move-table.ts'
import { marcarServidoDirecto, servirTodoMesaWaiter, togglePaseDropdown } from './floor/pass.ts'
import { switchSalon } from './floor/rooms.ts'
import { crearMesaVirtual } from './floor/virtual-table.ts'
import { addToCart } from './order/cart.ts'
import { removeItemFromCart, setItemCourse, toggleCartRow, updateItemNote } from './order/cart-rows.ts'
import { clearWaiterSubcategory, setWaiterSubcategory, switchCategory } from './order/menu-tree.ts'
import { closeComanderoView, openComanderoView } from './order/open.ts'
import { switchCourse } from './order/order.ts'
import { _searchAddToCart, closeProductSearch, openProductSearch } from './order/search.ts'
import { enviarComanda, marcharSiguientePase, setSendMode } from './order/send.ts'
import { _toggleItemUrgente, deleteItemFromComanda, toggleItemServed } from './order/sent-lines.ts'
import { openEspecialSheet } from './order/special-dish.ts'
import { toggleOrderSummary } from './order/summary.ts'
import { handleMenuClick } from './set-menus/builder.ts'
import { choosePendingDessert } from './set-menus/later-dessert.ts'
import { confirmDmSelectionModal, dmSendPase } from './set-menus/sending.ts'
import { _debugVerifactuIncompleteMenusWaiter, _waiterResumeIncompleteMenu } from './set-menus/unfinished.ts'

// In this shorthand the key is the name of the import, so renaming one of these functions also
// renames what is published. To keep the published name, write the key out, as the set menu groups
// below do.
publish({ switchSalon, toggleOccupiedFilter, handleMesaClick, toggleFullScreen })
publish({ togglePaseDropdown, marcarServidoDirecto, servirTodoMesaWaiter })
// One group from two places: the four that change the number come from the shared diners pad, the
// other three from this panel's own floor/diners.ts.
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
// summary.ts calls toggleOrderSummary directly for its own close button and pull, so a change to
// its parameter touches those calls as well as the published name.
publish({ addToCart, openEspecialSheet, toggleOrderSummary })
publish({ updateItemNote, setItemCourse, toggleCartRow, removeItemFromCart })
publish({ toggleItemServed, _toggleItemUrgente, deleteItemFromComanda })
// The summary's buttons bind setSendMode and enviarComanda by import, so dropping them here would
// not stop those buttons.
publish({ setSendMode, enviarComanda, marcharSiguientePase, reenviarComandaCamarero })
publish({ openPaymentTerminalModal, processTerminalPayment, confirmPaymentMethod })
// Here the keys differ from the functions: updateDmBatchSize runs changeSize and selectMenuType
// runs changeFormat. Search for the key, not only for the function, before changing either.
publish({ handleMenuClick, updateDmBatchSize: changeSize, selectMenuType: changeFormat })
// prevDmStep is leaveMenus, the same function that the builder's close button calls, so it leaves
// the set menus.
publish({
  dmGoToSlide: showCourse,
  prevDmStep: leaveMenus,
  updateDmItemQty: changeDish,
  toggleDmRepeatMode: doubleDishes,
})
publish({ confirmDmSelectionModal, dmSendPase, choosePendingDessert })
publish({ openProductPicker, selectProductFromPicker: takeProduct })
publish({ openCrossModal: openOtherCourses, crossSelect: takeFromOtherCourse })
// Two functions of dishes.ts: one is published for adding a variant, the other for its quantity.
// Both take whatever arguments the caller of the published name passes, so their parameters must
// stay in step with it.
publish({ waiterDmAddVariantFromItem: takeWithOptions, waiterDmUpdateVariantQty: changeUnits })
publish({ waiterDmOpenPickCustomizer: openDishOptions, waiterDmSplitPick: splitDish })
publish({ _waiterResumeIncompleteMenu, _debugVerifactuIncompleteMenusWaiter })
