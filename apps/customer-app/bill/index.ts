/** The table's bill, and the ways to pay it from the phone. */

export function openBillModal() {}
