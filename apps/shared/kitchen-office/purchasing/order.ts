/** The kitchen's orders that have not come yet: which one is on the screen, its lines, and its steps. */
import {
  type OrderLine,
  type OrderState,
  type Supplier,
  stateAfter,
  stateBefore,
  type Wanted,
} from '../../../../domain/purchasing.ts'
import type { Rows } from '../../../../domain/rows.ts'
import { backendClient } from '../../backend/index.ts'
import type { BackendError } from '../../backend/request.ts'
import { redraw } from '../../draw.ts'
import { once } from '../../kit/index.ts'
import { oneAtATime } from '../../one-at-a-time.ts'
import { showToast } from '../../toast.ts'
import { office } from '../state.ts'
import { inKitchen } from './hosts.ts'

type Order = Rows['pedidos_cocina']

export const buying = {
  how: inKitchen,
  suppliers: [] as Supplier[],
  /** The draft, and after it what was sent, the newest first. */
  orders: [] as Order[],
  /** The one that somebody has turned to; otherwise `usualOrder` is shown. */
  turnedTo: '',
  /** Of the order that is shown. */
  lines: [] as OrderLine[],
  /** What has just been received here, as long as nothing else has been done. */
  received: undefined as Order | undefined,
  isRead: false,
  /** Why the order could not be read. */
  failure: '',
}

export const openOrder = (): Order | undefined => {
  const { orders, turnedTo, how } = buying
  return (
    orders.find(({ id }) => id === turnedTo) ??
    orders.find(({ estado }) => how.followsSent || estado === 'borrador')
  )
}

export const tell = ({ message }: BackendError) => showToast(`Error: ${message}`, 'error')

// ---------------------------------------------------------------- reading

/** What cannot be read stays as it was. */
export const loadPedidoAbierto = oneAtATime(async () => {
  const orders = await backendClient
    .from('pedidos_cocina')
    .select()
    .eq('local_id', office.restaurantId)
    .neq('estado', 'recibido')
    .order('estado')
    .order('creado_el', { ascending: false })
    .limit(20)
  const before = buying.orders
  buying.orders = orders.data ?? before
  const lines = await readLines(openOrder()?.id)
  // an order is never shown with the lines of another one
  if (lines.data) buying.lines = lines.data
  else buying.orders = before
  buying.failure = (orders.error ?? lines.error)?.message ?? ''
  buying.isRead ||= !buying.failure
  redraw()
})

const readLines = async (order?: string) =>
  order
    ? backendClient
        .from('pedidos_lineas')
        .embedding<Pick<OrderLine, 'ingredientes' | 'proveedores'>>()
        .select('*, ingredientes(nombre, unidad_medida), proveedores(nombre, telefono)')
        .eq('pedido_id', order)
        .order('creado_el')
    : { data: [], error: null }

export function turnTo(order: string) {
  buying.turnedTo = order
  buying.received = undefined
  return loadPedidoAbierto()
}

// ---------------------------------------------------------------- steps

export const avanzarEstadoPedido = () =>
  once('order', async () => {
    const order = openOrder()
    const next = order && stateAfter(order.estado)
    if (!next) return showToast(buying.how.words.noOrder, 'error')
    if (await move(order, next)) {
      if (next !== 'recibido') return
      buying.received = { ...order, estado: next }
      showToast(buying.how.words.received)
    }
  })

/** What "Deshacer" takes back: what has just been received, or that the order was sent. */
export const undoable = () =>
  buying.how.canStepBack
    ? (buying.received ?? [openOrder()].find(order => order && order.estado !== 'borrador'))
    : undefined

export const retrocederEstadoPedido = () =>
  once('order', async () => {
    const order = undoable()
    const previous = order && stateBefore(order.estado)
    if (previous && (await move(order, previous))) showToast(`Deshecho a ${previous}`)
  })

/** Once, from what is on the screen. Whether it was done or not, the screen then shows what is stored. */
async function move({ id, estado }: Order, p_hasta: OrderState) {
  const seen = id === openOrder()?.id ? buying.lines.map(line => line.id) : null
  const { error } = await backendClient.rpc('rpc_pasar_pedido_cocina', {
    p_pedido_id: id,
    p_desde: estado,
    p_hasta,
    p_vistas: seen,
  })
  if (error) tell(error)
  else {
    buying.received = undefined
    buying.turnedTo = id
  }
  await loadPedidoAbierto()
  return !error
}

// ---------------------------------------------------------------- lines

export type NewLine = Wanted &
  Pick<OrderLine, 'id'> &
  Partial<Pick<OrderLine, 'precio_estimado' | 'notas' | 'es_recurrente'>>

/** Adds them to the draft, and turns to it. `onlyMissing` leaves out what is there already, whoever has added it. */
export async function addLines(lines: NewLine[], onlyMissing = false) {
  const answer = await backendClient.rpc('rpc_anadir_al_pedido_cocina', {
    p_local_id: office.restaurantId,
    p_lineas: lines,
    p_solo_si_falta: onlyMissing,
  })
  if (!answer.error) await turnTo('')
  return answer
}

export async function deleteLineaPedido(id: string) {
  const { error } = await backendClient.from('pedidos_lineas').delete().eq('id', id)
  if (error) tell(error)
  else showToast('Eliminado')
  await loadPedidoAbierto()
}
