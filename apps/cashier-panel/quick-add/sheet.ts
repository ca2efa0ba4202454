/** The picker as a window over the till: whom it is open for, and how it is closed. */
import { unitsIn } from '../../shared/dining-room/cart-lines.ts'
import { confirmDelete, openLayer } from '../../shared/kit/index.ts'
import { cart, emptyCart } from './cart.ts'

/** Whom products are picked for, and what becomes of them. */
export interface Purpose {
  title: string
  /** "Mesa 5 · 4 pax" */
  whom: () => string
  confirm: () => unknown
}

let close: (() => void) | undefined

export function openSheet(draw: () => unknown) {
  close ??= openLayer(draw, () => {
    close = undefined
  })
}

export const isSheetOpen = () => close !== undefined
export const closeSheet = () => close?.()

/** The close button. What was picked is lost, so a wrong tap is asked about. */
export async function closeQuickAddMenu() {
  if (cart.sending) return
  const units = unitsIn(cart.lines)
  const question = `Hay ${units} ${units === 1 ? 'plato' : 'platos'} sin añadir. ¿Salir y descartarlos?`
  if (units && !(await confirmDelete(question, '🛒', 'Descartar'))) return
  emptyCart()
  closeSheet()
}
