/** The steps of this screen, to take them back. */
export function undoLast() {}
