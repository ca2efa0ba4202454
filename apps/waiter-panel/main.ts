/**
 * The waiters' page, for a phone in one hand. Start-up, in the order it happens. The screens:
 *
 *   floor.ts          the table map; tiles.ts, calls.ts and pass.ts tell what it shows
 *   diners.ts         how many sit down: opens a table
 *   order-view.ts     taking an order: courses, categories, products; search.ts finds a product
 *   cart.ts           what has been picked; modifiers.ts, weight.ts and special-dish.ts ask for more about a dish,
 *                     kept-carts.ts keeps it until it is sent, settle.ts takes out what the kitchen has
 *   set-menus/        set menus, course by course: builder, options of a dish, unfinished menus
 *   summary.ts        the table's whole order, line by line; send.ts sends it and releases courses
 *   move-table.ts     moves or joins tables; free-table.ts, virtual-table.ts
 *   checkout.ts       takes the payment, payment.ts registers it; printing.ts prints
 *
 * state.ts holds everything the page remembers, data.ts reads and follows it, view.ts draws it.
 */
import '../shared/debug-console.ts'
import '../shared/update-detector.ts'
import { redraw, startDrawing } from '../shared/draw.ts'
import * as fullScreen from '../shared/full-screen.ts'
import { publish } from '../shared/handlers.ts'
import { ownRestaurant } from '../shared/own-restaurant.ts'
import { openStaffPage } from '../shared/staff-page.ts'
import { joinCashiers } from './cashiers.ts'
import * as checkout from './checkout/checkout.ts'
import * as printing from './checkout/printing.ts'
import { afterLoading, fetchData, followChanges } from './data.ts'
import { ringForCall } from './floor/calls.ts'
import * as diners from './floor/diners.ts'
import * as floor from './floor/floor.ts'
import { stayInRoom } from './floor/floor.ts'
import * as freeTable from './floor/free-table.ts'
import * as moveTable from './floor/move-table.ts'
import * as pass from './floor/pass.ts'
import { watchPass } from './floor/pass.ts'
import * as virtualTable from './floor/virtual-table.ts'
import { orders, tables } from './live.ts'
import * as cart from './order/cart.ts'
import * as cartRows from './order/cart-rows.ts'
import { keepCarts } from './order/kept-carts.ts'
import * as modifiers from './order/modifiers.ts'
import * as orderView from './order/order.ts'
import * as search from './order/search.ts'
import * as send from './order/send.ts'
import * as sentLines from './order/sent-lines.ts'
import { settleCarts } from './order/settle.ts'
import * as specialDish from './order/special-dish.ts'
import * as menuBuilder from './set-menus/builder.ts'
import * as menuCourse from './set-menus/course.ts'
import * as dishOptions from './set-menus/dish-options.ts'
import * as laterDessert from './set-menus/later-dessert.ts'
import * as otherCourses from './set-menus/other-courses.ts'
import * as menuProducts from './set-menus/products.ts'
import * as menuRun from './set-menus/run.ts'
import * as menuSending from './set-menus/sending.ts'
import * as unfinishedMenus from './set-menus/unfinished.ts'
import { page } from './state.ts'
import { keepStepsBack } from './step-back.ts'
import { waiterToast } from './toast.ts'
import { view } from './view.ts'

publish({
  ...{ ...floor, ...diners, ...virtualTable, ...moveTable, ...freeTable, ...fullScreen },
  ...{ ...orderView, ...pass, ...checkout, ...printing },
  ...{ ...search, ...cart, ...modifiers, ...specialDish, ...cartRows, ...send, ...sentLines },
  ...{ ...menuBuilder, ...menuCourse, ...dishOptions, ...menuProducts, ...otherCourses },
  ...{ ...menuRun, ...menuSending, ...laterDessert, ...unfinishedMenus },
})

startDrawing(view)
keepStepsBack()
keepCarts()
const session = await openStaffPage()
await waiterStart()

async function waiterStart() {
  page.restaurantId = await ownRestaurant(session, () => waiterToast('Reconectando…', 3000))
  if (!page.restaurantId) {
    console.warn('No locales found for this user')
    page.start = 'none'
    return redraw()
  }
  afterLoading(stayInRoom)
  afterLoading(watchPass)
  afterLoading(settleCarts)
  await fetchData()
  // what was there when the page was opened is no news
  tables.onNews(ringForCall)
  tables.onNews(stayInRoom)
  orders.onNews(watchPass)
  orders.onNews(settleCarts)
  followChanges()
  joinCashiers()
  checkout.resumePayments()
}
