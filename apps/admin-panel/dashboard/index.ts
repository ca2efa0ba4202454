/** The page on which the back office starts: what a new restaurant still lacks, and what is sold. */
import { html, nothing } from 'lit-html'
import { publish } from '../../shared/handlers.ts'
import { whenCorrected } from '../../shared/sales/correct.ts'
import { loadFirstSteps } from '../first-steps.ts'
import { everyRestaurant, page } from '../state.ts'
import type { View } from '../view.ts'
import { closingsPanel } from './closings/index.ts'
import { loadDashboard, loadSales } from './figures/data.ts'
import { figuresHeading, figuresPanel } from './figures/index.ts'
import { history } from './history/data.ts'
import { historyPanel } from './history/index.ts'
import { dashSubscribeLive } from './live.ts'
import { welcome } from './welcome.ts'

// Puts the start page together from its parts and tells when each is read. Opening it loads all
// the figures and follows the sales, while a change of range reads only the sales figures again.
publish({ loadDashboard, dashSubscribeLive })
// A corrected sale changes both the sums and the list, so both are read again.
whenCorrected(() => Promise.all([loadSales(), history.readAgain()]))

/**
 * The first steps belong to a single restaurant and are neither loaded nor drawn for all of them
 * together.
 */
const isOne = () => page.adminLocalId !== everyRestaurant.id

export const dashboard: View = {
  open() {
    if (isOne()) loadFirstSteps()
    return loadDashboard()
  },
  turnTo: loadSales,
  draw: range => html`
    ${figuresHeading(range)} ${isOne() ? welcome() : nothing} ${figuresPanel(range)} ${closingsPanel()} ${historyPanel()}`,
}
