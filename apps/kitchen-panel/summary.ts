/** How many portions of each dish are to be made. */
import { nothing } from 'lit-html'

export function showSummary() {}
export const summaryDrawer = () => nothing
