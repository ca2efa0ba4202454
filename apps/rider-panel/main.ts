/**
 * The riders' app, for a phone on a motorbike and a signal that comes and goes. Start-up, in the order it happens.
 *
 *   list.ts, delivery.ts  the deliveries, and the open one with its next step; view.ts draws the page around them
 *   news.ts               tells of new and ready deliveries
 *   scanner.ts            reads the code on a ticket
 *
 *   orders.ts             the deliveries as they are stored, and as the phone last knew them
 *   steps.ts              what the rider does with them, stored when there is a signal
 *   order.ts              what a delivery says: how far it is, what is to be collected
 *   keep-page.ts          the page starts without a signal
 */
import '../shared/update-detector.ts'
import { startDrawing } from '../shared/draw.ts'
import { impersonationWanted } from '../shared/impersonation.ts'
import { ownRestaurant } from '../shared/own-restaurant.ts'
import { session } from '../shared/session.ts'
import { openStaffPage } from '../shared/staff-page.ts'
import { stayInApp } from '../shared/step-back.ts'
import { leaveOrder } from './delivery.ts'
import { keepPage } from './keep-page.ts'
import { askToNotify, tellNews } from './news.ts'
import { followOrders, loadOrders, loadWaysToPay, orders, recallOrders } from './orders.ts'
import { page } from './state.ts'
import { recallSteps, sendSteps } from './steps.ts'
import { view } from './view.ts'

page.openId = page.askedFor || null
const known = session()
// the orders are there at once, however long the backend takes
if (known && !impersonationWanted()) workFor(known.local_id, known.employee_id)
startDrawing(view)
stayInApp(() => page.openId && !page.askedFor && leaveOrder())
fillScreen()

const now = await openStaffPage({ branded: false })
const restaurant = await ownRestaurant(now)
if (restaurant !== page.restaurantId) workFor(restaurant, now.employee_id)
page.start = restaurant ? 'running' : 'none'
if (restaurant) await startRiding()

function workFor(restaurantId: string, employeeId: string | null) {
  Object.assign(page, { restaurantId, employeeId: employeeId ?? '' })
  recallOrders()
  recallSteps()
}

async function startRiding() {
  await goOn()
  // what was there when the page was opened is no news
  orders.onNews(tellNews)
  followOrders()
  setInterval(sendSteps, 5000)
  addEventListener('online', goOn)
  document.addEventListener('visibilitychange', () => document.hidden || goOn())
  keepPage().catch(problem => console.warn('La página no queda guardada en el teléfono:', problem))
}

/** The signal is back, or the phone out of the pocket again. */
async function goOn() {
  await sendSteps()
  await Promise.all([loadOrders(), loadWaysToPay()])
}

/** Browsers allow both only after a tap. */
function fillScreen() {
  addEventListener('click', askToNotify, { once: true })
  if (!/Mobi|Android|iPad|iPhone|Tablet/i.test(navigator.userAgent)) return
  const fill = () =>
    document.fullscreenElement ?? document.documentElement.requestFullscreen?.().catch(() => {})
  for (const touch of ['touchstart', 'click']) addEventListener(touch, fill, { once: true })
}
