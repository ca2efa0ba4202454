/** Lazy loading of the way from the cart to the payment, right after the menu, so that no tap waits for the line. */
export const bringOrdering = () => import('./ordering.ts')
