/** Today's finished orders, which can come back. */
import { nothing } from 'lit-html'

export function showHistory() {}
export const historyDrawer = () => nothing
