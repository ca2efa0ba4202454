/** The active tables under the board, and the quick view of one. */
import { nothing } from 'lit-html'

export const tableStrip = () => nothing
export const quickView = () => nothing
