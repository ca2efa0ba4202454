/** Sheets over the menu: the cart, and a dish with all that is to know of it. */
export { openCart } from './cart/screen.ts'
export { showProductDetails } from './menu/product.ts'
