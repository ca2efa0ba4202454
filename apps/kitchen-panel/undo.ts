/** The steps of this screen, to take them back. */
import { nothing } from 'lit-html'

export function undoLast() {}
export const undoButton = () => nothing
