/** How many portions of each dish are to be made. */
import { nothing } from 'lit-html'

export const summaryDrawer = () => nothing
