/** The sheet of a product: its allergens, its options, how many. */

export function showProductDetails(_id: string) {}
