/**
 * Takes orders that are picked up or delivered, on the telephone or at the counter.
 *
 *   open.ts          the screen (screen.ts) and its three columns: customer, products of quick-add/, order
 *   entry.ts         what has been typed, until it is stored
 *   customers.ts     known customers; delivery.ts: channels and zones; figures.ts: what it costs
 *   checks.ts        what is still missing
 *   send.ts, pay.ts  stores the order, or takes the money first; sent.ts: what follows
 */
export { _loadDeliveryChannelsAndZones, wallClock, wallClockAt } from './delivery.ts'
export { closeTakeawayWizard, openTakeawayModal } from './open.ts'
export { openTakeawayPayModal } from './pay.ts'
export { sendLeftOrders } from './send.ts'
