/** The menu stands first. The way from the cart to the payment comes right after it, so that no tap waits for the line. */
export const bringOrdering = () => import('./ordering.ts')
