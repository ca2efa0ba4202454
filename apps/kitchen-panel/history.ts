/** Today's finished orders, which can come back. */
import { nothing } from 'lit-html'

export const historyDrawer = () => nothing
