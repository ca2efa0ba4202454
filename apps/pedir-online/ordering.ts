/** From the cart to the payment, and back from there. */
export { openCartSheet } from './cart-sheet.ts'
export { followOtherTabs, handlePaymentReturn } from './return.ts'
