/** Sends the cart to the kitchen, and releases the courses that were held back. */
import { nothing } from 'lit-html'
import { stillAwaited } from '../../../domain/orders/courses.ts'
import { nextHeldCourse } from '../../../domain/orders/kitchen-steps.ts'
import type { OrderLine } from '../../../domain/orders/order-line.ts'
import { dishesToCook } from '../../../domain/orders/readers.ts'
import { stateOf } from '../../../domain/orders/states.ts'
import { tableLabel } from '../../../domain/tables.ts'
import { serviceTime } from '../../shared/clock.ts'
import type { Cart } from '../../shared/dining-room/cart.ts'
import { dinersAt } from '../../shared/dining-room/diners.ts'
import { orders, paidOrdersOf, tables } from '../../shared/dining-room/live.ts'
import type { Order, Table } from '../../shared/dining-room/records.ts'
import {
  askForNewGuests,
  askForSoldOut,
  guestsHaveLeft,
  storeCart,
  tableOfGuests,
} from '../../shared/dining-room/store-cart.ts'
import { tellOthers } from '../../shared/dining-room/sync.ts'
import { redraw } from '../../shared/draw.ts'
import { isBusy, once, topDialog } from '../../shared/kit/index.ts'
import { session } from '../../shared/session.ts'
import { stepOn } from '../../shared/take-step.ts'
import { patiently } from '../../shared/toast.ts'
import { readUnpaidOrders } from '../checkout/bill.ts'
import { typedDiners } from '../floor/diners.ts'
import { _waiterCheckCajaAbierta } from '../register.ts'
import { page } from '../state.ts'
import { selectedTable, sentOrders } from '../table-at-hand.ts'
import { waiterToast } from '../toast.ts'
import { mustWait } from './cart.ts'
import { courseButton } from './course-button.ts'
import { putCartsBy } from './kept-carts.ts'
import { closeComanderoView } from './open.ts'
import { watchForPaper } from './paper.ts'

export function setSendMode(mode: typeof page.sendMode) {
  page.sendMode = mode
  redraw()
}

// ---------------------------------------------------------------- sending

/** Sends the cart of the table at hand. The waiter may go on to other tables meanwhile. */
export async function enviarComanda() {
  const { cart } = page
  const table = selectedTable()
  if (!cart.lines.length) return alert('El carrito está vacío')
  if (!table) return alert('Error: No se ha especificado la mesa.')
  if (cart.sending || mustWait(table.id)) return
  cart.sending = true
  redraw()
  const receiver = await receiverOf(cart, table)
  const answer = receiver ? await store(cart, receiver) : null
  cart.sending = false
  redraw()
  if (!answer) return
  // the waiter may be at another table by now
  const where = page.cart === cart && receiver === table ? '' : `Mesa ${tableLabel(receiver ?? table)}: `
  if (answer.problem || !answer.order) return alert(where + answer.problem)
  tellSent(answer.order, where)
  watchForPaper((receiver ?? table).id)
  const stillThere = page.cart === cart && topDialog()?.id === 'order-summary'
  if (stillThere && !cart.lines.length) closeComanderoView()
}

/** The table that gets the order, where the guests may have been moved meanwhile; none when it is not to be sent. */
async function receiverOf(cart: Cart, table: Table) {
  const checks = Promise.all([_waiterCheckCajaAbierta(), guestsHaveLeft(cart, table)])
  const [open, haveLeft] = await tellingOfPoorLine(checks, table)
  const now = haveLeft ? tableOfGuests(cart) : undefined
  if (now && mustWait(now.id)) return
  const soldOut = askForSoldOut(cart.lines)
  if (!open || (haveLeft && !confirm(askForNewGuests(table, now))) || (soldOut && !confirm(soldOut))) return
  const receiver = now ?? table
  // from here on it is for those who sit there now
  if (haveLeft) cart.seating = (tables.get(receiver.id) ?? receiver).sesion_actual_id
  return receiver
}

/** Where the network does not reach, the attempt goes on for a while, and so does the waiter. */
const tellingOfPoorLine = <Answer>(attempt: Promise<Answer>, table: Table) =>
  patiently(attempt, {
    words: `📶 Mesa ${tableLabel(table)}: poca cobertura, el pedido se sigue enviando…`,
    after: 4000,
  })

async function store(
  cart: Cart,
  table: Table,
): Promise<{ order: Pick<Order, 'items'> | null; problem: string }> {
  const order = {
    mesa_id: table.id,
    sesion_id: cart.seating,
    datos_cliente: { comensales: dinersAt(table) || typedDiners(), creado_por: sender() },
  }
  const byCourseAfter = page.sendMode === 'PASES' ? awaitedAt(table, cart) : undefined
  const storing = storeCart(cart, order, { byCourseAfter })
  // whatever becomes of the page: the cart is on its way
  putCartsBy()
  const stored = await tellingOfPoorLine(storing, table)
  putCartsBy()
  if (stored.error) {
    console.error('Error fatal en enviarComanda:', stored.error)
    const hope = cart.inDoubt
      ? '\n\nPuede que sí haya llegado a cocina: lo verás aquí al volver la conexión.'
      : ''
    return { order: null, problem: `Error: Error al insertar sub-comanda: ${stored.error.message}${hope}` }
  }
  tellOthers('force_sync', { mesa_id: table.id, comanda: stored.order })
  return stored
}

function awaitedAt(table: Table, cart: Cart) {
  const sent = sentOrders(table, cart).flatMap(({ items }) => items)
  const isMarked = (line: OrderLine) => ['en_pase', 'servido'].includes(stateOf(line))
  const areMarked = orders.all().some(({ items }) => items.some(isMarked))
  return stillAwaited(sent, areMarked, serviceTime())
}

/** While the guests still wait for an earlier course, nobody cooks a later one before the waiter releases it. */
function tellSent({ items }: Pick<Order, 'items'>, where: string) {
  const course = nextHeldCourse(items)
  const waitsWhole = dishesToCook(items).every(dish => stateOf(dish) === 'en_espera')
  if (course !== undefined && waitsWhole)
    waiterToast(`${where}⏳ En espera: cocina lo empieza cuando marches el pase ${course}º`, 5000)
  else waiterToast(`${where}✅ Pedido enviado a cocina`)
}

/** The order's sender on the kitchen's ticket: a name set on the device, else whoever is signed in. */
function sender() {
  try {
    const { nombre } = JSON.parse(localStorage.getItem('session_data') ?? '{}')
    if (nombre) return nombre as string
  } catch {}
  return session()?.nombre || 'Camarero'
}

// ---------------------------------------------------------------- courses that were held back

/** The last one that was released. */
let released: number | undefined

/** Releases the lowest held course of the table, in whichever of its orders it waits. */
export const marcharSiguientePase = () =>
  once('releasing-course', async () => {
    const table = selectedTable()
    const course = heldCourse()
    if (!table || course === undefined) return
    released = course
    const problem = await release(table, course)
    if (!problem) return watchForPaper(table.id)
    console.error('Error al marchar:', problem)
    alert(`Error: ${problem}`)
  })

const heldCourse = () => nextHeldCourse(sentOrders().flatMap(order => order.items))

/** Gives the reason why nothing was released, if there is one. */
async function release(table: Table, course: number) {
  const { data: unpaid, error } = await readUnpaidOrders(table.id)
  if (error) return error.message
  const open = [...unpaid, ...paidOrdersOf(table)]
  if (!open.length) return 'No se encontraron comandas activas'
  const ids = open.map(({ id }) => id)
  const { error: refused, done } = await stepOn(orders, ids, { que: 'marchar', pase: course })
  if (refused) return refused.message
  return done ? null : `No hay items en espera del pase ${course}`
}

/** Shown while a course waits. */
export function releaseButton() {
  const course = isBusy('releasing-course') ? released : heldCourse()
  return course === undefined ? nothing : courseButton(course, 'releasing-course', marcharSiguientePase)
}
