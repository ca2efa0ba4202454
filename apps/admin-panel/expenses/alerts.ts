/** What the supplier prices ask the owner to look at: shown in the summary, on the tab of the catalogue and in the sidebar. */
import { redraw } from '../../shared/draw.ts'

export const alerts = {
  /** Products whose price has changed by more than the owner allows. */
  prices: 0,
  /** Lines of documents whose product has to be chosen. */
  pending: 0,
}

export const alertCount = () => alerts.prices + alerts.pending

/** To be called after whatever changes them. */
export async function gdRefreshAlerts() {
  redraw()
}
