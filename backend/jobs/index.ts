/** All scheduled jobs. Every process of the service runs them, and they share the work through the database. */
import type { Ground } from '../server/ground.ts'
import { automaticCampaigns } from './automatic-campaigns.ts'
import { campaignMails } from './campaign-mails.ts'
import { forgottenTables } from './forgotten-tables.ts'
import { forgottenTills } from './forgotten-tills.ts'
import { healthScores } from './health-scores.ts'
import { ordersForLater } from './orders-for-later.ts'
import { paidTables } from './paid-tables.ts'
import { recurringExpenses } from './recurring-expenses.ts'
import { room } from './room.ts'
import { runJobs } from './run.ts'
import { tidying } from './tidying.ts'
import { unmadeWebOrders } from './unmade-web-orders.ts'
import { unusedPrizes } from './unused-prizes.ts'
import { visitorsDemos } from './visitors-demos.ts'
import { webOrderMails } from './web-order-mails.ts'

/**
 * The handle of the running jobs. Its close() starts no more work and waits at most eight seconds
 * for what has begun.
 */
export type Jobs = ReturnType<typeof startJobs>

/**
 * Each entry gets a loop of its own at once, so the order of the list gives no precedence. Names
 * have to differ, because failures are set aside by job name and subject. The same checkouts
 * object supplies a job and goes to webOrderMails, which calls its checkOwn before it words a
 * mail.
 */
export const startJobs = ({ db, mail, settings, cards, checkouts }: Omit<Ground, 'tokens'>) =>
  runJobs(db, [
    ordersForLater,
    paidTables,
    checkouts.job,
    cards.job,
    webOrderMails(db, mail, settings, checkouts),
    campaignMails(db, mail, settings),
    automaticCampaigns,
    recurringExpenses,
    unmadeWebOrders,
    forgottenTables,
    forgottenTills,
    unusedPrizes,
    healthScores,
    visitorsDemos,
    tidying(db),
    room({ db, mail, settings }),
  ])
