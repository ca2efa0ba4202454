/** From the cart to the payment, and back from there. */
export { openCartSheet } from './cart-sheet.ts'
export { handlePaymentReturn } from './return.ts'
