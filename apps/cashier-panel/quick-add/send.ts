/** Sends what was picked at the till to the kitchen. */
export async function confirmQuickAdd() {}
