/**
 * The rider's steps on their way to the backend. Each stays on the phone until it is stored, in the order in which they
 * were pressed: the signal may be gone, and the page with it. Until then it stands on top of what is stored.
 */
import { balanceOf } from '../../domain/orders/balance.ts'
import { backendClient } from '../shared/backend/index.ts'
import type { BackendError } from '../shared/backend/request.ts'
import { serviceTime } from '../shared/clock.ts'
import { formatPrice } from '../shared/currency.ts'
import { redraw } from '../shared/draw.ts'
import { oneAtATime } from '../shared/one-at-a-time.ts'
import { showToast } from '../shared/toast.ts'
import { type Order, riderOf, type Step, type StepName, withStep } from './order.ts'
import { orders } from './orders.ts'
import { page } from './state.ts'

let steps: Step[] = []

const key = () => `zv_rider_steps_${page.restaurantId}_${page.employeeId}`

export function recallSteps() {
  steps = JSON.parse(localStorage.getItem(key()) ?? '[]')
}

/** Another tab of this phone may hold some as well. */
function changeSteps(change: (all: Step[]) => Step[]) {
  recallSteps()
  steps = change(steps)
  localStorage.setItem(key(), JSON.stringify(steps))
  redraw()
}

const isSame = (one: Step, other: Step | null) => one.order === other?.order && one.what === other.what

export const unsentSteps = () => steps.filter(step => !step.refused && !isSame(step, page.pressing))

/** Refused steps, until the rider has read of them. */
export const refusedSteps = () => steps.filter(step => step.refused)

export const forgetStep = (step: Step) => changeSteps(all => all.filter(one => !isSame(one, step)))

// ---------------------------------------------------------------- the orders with them

export const myName = () => page.riderName || 'Repartidor'

function asPaid(order: Order | undefined): Order | undefined {
  const way = order && page.paysOtherwise[order.id]
  return way && order.estado !== 'entregado'
    ? { ...order, datos_cliente: { ...order.datos_cliente, metodo_pago_cliente: way } }
    : order
}

/** An order as this rider has left it, whether or not that is stored. */
export function orderNow(id: string | null): Order | undefined {
  const order = asPaid(orders.get(id))
  return (
    order &&
    unsentSteps()
      .filter(step => step.order === id)
      .reduce(withStep, order)
  )
}

/** Orders that nobody has taken, and the rider's own. */
export const myOrders = () =>
  orders
    .all()
    .flatMap(({ id }) => orderNow(id) ?? [])
    .filter(order => [null, myName()].includes(riderOf(order)))

// ---------------------------------------------------------------- taking one

/** Milliseconds that a rider waits for an answer. After that he goes on, and the step is sent when it can be. */
const patience = 4000

export async function takeStep(id: string, what: StepName) {
  if (page.pressing) return
  navigator.vibrate?.(what === 'entregar' ? 100 : 50)
  const order = orderNow(id)
  const step = {
    order: id,
    what,
    at: new Date(serviceTime()).toISOString(),
    rider: myName(),
    ...(what === 'entregar' && order && { owed: balanceOf(order).toCollect, method: page.paysOtherwise[id] }),
  }
  page.pressing = step
  changeSteps(all => [...all.filter(one => !isSame(one, step)), step])
  await Promise.race([sendSteps(), new Promise(resolve => setTimeout(resolve, patience))])
  page.pressing = null
  changeButtons()
}

const settling = 1000

/** Another button comes to the same place: for a second it stands still, as a second tap was meant for the one before. */
export function changeButtons() {
  page.changedAt = Date.now()
  setTimeout(redraw, settling)
  redraw()
}

export const isSettling = () => Date.now() - page.changedAt < settling

// ---------------------------------------------------------------- sending them

const send = {
  aceptar: ({ order, at, rider }: Step) =>
    backendClient.rpc('rpc_aceptar_reparto', { p_comanda_id: order, p_nombre: rider, p_hora: at }),
  recoger: ({ order, at }: Step) =>
    backendClient.rpc('rpc_recoger_reparto', { p_comanda_id: order, p_hora: at }),
  entregar: ({ order, at, method }: Step) =>
    backendClient.rpc('rpc_entregar_reparto', { p_comanda_id: order, p_hora: at, p_metodo: method }),
}

const thanks: Partial<Record<StepName, string>> = {
  recoger: '✅ Recogida confirmada. ¡Buen viaje!',
  entregar: '✅ ¡Pedido entregado!',
}

/** Sends all that waits. A step without an answer is retried: it may be told twice, and counts once. */
export const sendSteps = oneAtATime(async () => {
  if (page.start !== 'running') return
  const stuck = new Set<string>()
  const next = () => steps.find(step => !step.refused && !stuck.has(step.order))
  for (let step = next(); step; step = next()) {
    const { data, error } = await send[step.what](step)
    if (error?.code === 'network') {
      page.isReached = false
      return redraw()
    }
    page.isReached = true
    if (data) {
      orders.take(data)
      const { toCollect: owed } = balanceOf(data)
      if ((step.owed ?? owed) === owed) forgetStep(step)
      else
        tellLater(step, {
          isStored: true,
          refused: `El pedido ha cambiado: había que cobrar ${formatPrice(owed)}, no ${formatPrice(step.owed)}. Dilo en caja.`,
        })
      const said = thanks[step.what]
      if (said) showToast(said)
    } else if (!isRefusal(error) || !(await settle(step, error.message))) {
      stuck.add(step.order)
    }
  }
})

/** The function itself has said no. Anything else, such as a backend that is being renewed, may pass. */
const isRefusal = ({ code }: BackendError) => ['P0001', '42501'].includes(code)

/**
 * Looks what has become of the order. The step may have been stored long ago, and only the answer was lost; else the
 * rider is told, and what he did after it with that order falls away too. Answers whether this is known.
 */
async function settle(step: Step, refused: string) {
  const { data, error } = await backendClient.from('comandas').select().eq('id', step.order).maybeSingle()
  if (error) return false
  if (data) orders.take(data)
  // it is somebody else's now
  else orders.refresh()
  if (step.what === 'entregar' && data?.datos_cliente.entregado_el) forgetStep(step)
  else tellLater(step, { refused: refused + cashFor(step) })
  return true
}

const tellLater = (step: Step, told: Pick<Step, 'refused' | 'isStored'>) =>
  changeSteps(all =>
    all
      .filter(one => one.order !== step.order || one.refused || isSame(one, step))
      .map(one => (isSame(one, step) ? { ...one, ...told } : one)),
  )

/** Money that he may have been given for an order that knows nothing of it. */
function cashFor({ order }: Step) {
  const owed = steps.find(step => step.order === order && step.owed)?.owed
  return owed ? ` Si has cobrado ${formatPrice(owed)} en la puerta, dilo en caja.` : ''
}
