/** Sends the cart to the kitchen, and releases the courses that were held back. */
import { html, nothing } from 'lit-html'
import { nextHeldCourse, releaseCourse } from '../../domain/orders/kitchen-steps.ts'
import { totalOf } from '../../domain/orders/prices.ts'
import { changeRow } from '../shared/backend/change-row.ts'
import { backendClient } from '../shared/backend/index.ts'
import type { BackendError } from '../shared/backend/request.ts'
import { serviceTime } from '../shared/clock.ts'
import { currency } from '../shared/currency.ts'
import { redraw } from '../shared/draw.ts'
import { icon } from '../shared/icon.ts'
import { idempotencyKey } from '../shared/idempotency-key.ts'
import { session } from '../shared/session.ts'
import { _consumeUrgenteFlag } from '../shared/urgent.ts'
import { readUnpaidOrders } from './bill.ts'
import { type Cart, orderLinesOf } from './cart-lines.ts'
import { tellCashiers } from './cashiers.ts'
import { fetchData, whileShown } from './data.ts'
import { typedDiners } from './diners.ts'
import { once } from './once.ts'
import { closeComanderoView } from './order-view.ts'
import type { Order, Table } from './records.ts'
import { _waiterCheckCajaAbierta } from './register.ts'
import { page, selectedTable, unpaidOrdersOf } from './state.ts'
import { tableLabel } from './tiles.ts'
import { waiterToast } from './toast.ts'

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
  if (cart.sending || !(isStillFor(cart, table) || confirm(guestsHaveLeft(table)))) return
  cart.sending = true
  redraw()
  const open = await _waiterCheckCajaAbierta()
  const error = open ? await store(cart, table) : null
  cart.sending = false
  redraw()
  if (!open) return
  // the waiter may be at another table by now
  const where = page.cart === cart ? '' : `Mesa ${tableLabel(table)}: `
  if (error) {
    console.error('Error fatal en enviarComanda:', error)
    return alert(`${where}Error: Error al insertar sub-comanda: ${error.message}`)
  }
  waiterToast(`${where}✅ Pedido enviado a cocina`)
  const stillThere = page.cart === cart && page.summaryOpen && !page.dialog
  if (stillThere && !cart.lines.length) closeComanderoView()
}

/** Another waiter may have moved, charged or freed the table while this order was being taken. */
const isStillFor = ({ seating }: Cart, { sesion_actual_id }: Table) =>
  !seating || seating === sesion_actual_id

const guestsHaveLeft = (table: Table) =>
  `⚠️ Los clientes para los que era este pedido ya no están en la mesa ${tableLabel(table)}.\n\n¿Enviarlo a esta mesa igualmente?`

/**
 * Stores what the cart holds as one order and takes it out of the cart; what is picked meanwhile stays. When the answer
 * to an earlier try was lost, that order may be there already: only what it lacks is then sent as another one.
 */
async function store(cart: Cart, table: Table): Promise<BackendError | null> {
  const now = new Date(serviceTime()).toISOString()
  cart.tries.set(now, new Map(cart.lines.map(line => [line, line.quantity])))
  cart.urgent = _consumeUrgenteFlag() || cart.urgent
  const items = orderLinesOf(cart.lines, page.sendMode === 'PASES', now)
  const { data, error } = await whileShown(() =>
    backendClient
      .from('comandas')
      .insert({
        mesa_id: table.id,
        local_id: page.restaurantId,
        items,
        total: totalOf(items, currency().decimals),
        estado: 'en_cocina',
        impresa: false,
        urgente: cart.urgent,
        idempotency_key: cart.key,
        datos_cliente: { comensales: dinersAt(table), creado_por: sender() },
      })
      .select()
      .single(),
  )
  if (error && error.code !== '23505') return error
  const stored = data ? { data, error: null } : await orderWith(cart.key)
  if (stored.error) return stored.error
  takeOut(cart, stored.data)
  Object.assign(cart, { key: idempotencyKey(), tries: new Map(), urgent: false })
  tellCashiers('force_sync', { mesa_id: table.id, comanda: stored.data })
  return error && cart.lines.length ? store(cart, table) : null
}

const orderWith = (key: string) =>
  backendClient
    .from('comandas')
    .select()
    .eq('local_id', page.restaurantId)
    .eq('idempotency_key', key)
    .single()

/** The order's lines carry the time of the try that was stored. */
function takeOut(cart: Cart, { items }: Pick<Order, 'items'>) {
  const [first] = cart.tries.values()
  const stored = items.map(line => cart.tries.get(line.creado_el ?? '')).find(Boolean) ?? first
  for (const [line, units] of stored) line.quantity -= units
  cart.lines = cart.lines.filter(line => line.quantity > 0)
}

/** How many sit at the table: its own number, else that of its orders, else what was typed last. */
const dinersAt = (table: Table) =>
  table.pax ||
  unpaidOrdersOf(table).find(order => order.datos_cliente.comensales)?.datos_cliente.comensales ||
  typedDiners()

/** Who sends the order, as the kitchen's ticket says it: a name set on the device, else whoever is signed in. */
function sender() {
  try {
    const { nombre } = JSON.parse(localStorage.getItem('session_data') ?? '{}')
    if (nombre) return nombre as string
  } catch {}
  return session()?.nombre || 'Camarero'
}

// ---------------------------------------------------------------- courses that were held back

/** Releases the lowest held course of the table, in whichever of its orders it waits. */
export const marcharSiguientePase = () =>
  once('releasing', async () => {
    const table = selectedTable()
    const course = heldCourse()
    if (!table || course === undefined) return
    const problem = await release(table, course)
    if (!problem) return fetchData()
    console.error('Error al marchar:', problem)
    alert(`Error: ${problem}`)
  })

function heldCourse() {
  const table = selectedTable()
  return table && nextHeldCourse(unpaidOrdersOf(table).flatMap(order => order.items))
}

/** Gives the reason why nothing was released, if there is one. */
async function release(table: Table, course: number) {
  const { data: orders, error } = await readUnpaidOrders(table.id)
  if (error) return error.message
  if (!orders.length) return 'No se encontraron comandas activas'
  const now = new Date(serviceTime()).toISOString()
  let released = false
  const answers = await whileShown(() =>
    Promise.all(
      orders.map(({ id }) =>
        changeRow('comandas', id, order => {
          const changes = releaseCourse(order, course, now)
          released ||= changes !== null
          return changes
        }),
      ),
    ),
  )
  const refused = answers.find(answer => answer.error)?.error
  if (refused) return refused.message
  return released ? null : `No hay items en espera del pase ${course}`
}

/** Shown while a course waits. */
export function releaseButton() {
  const course = heldCourse()
  if (course === undefined) return nothing
  const releasing = page.underWay.has('releasing')
  return html`<button class="btn btn-block border-info bg-info/10" ?disabled=${releasing} @click=${marcharSiguientePase}>
    ${
      releasing
        ? html`<span class="loading loading-spinner"></span> Marchando Pase ${course}...`
        : html`${icon('local_fire_department')} Marchar Pase ${course}º`
    }
  </button>`
}
