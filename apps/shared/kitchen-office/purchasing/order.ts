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

type Order = Rows['pedidos_cocina'] & { pedidos_lineas: { id: string }[] }

export const buying = {
  how: inKitchen,
  suppliers: [] as Supplier[],
  /** The draft, and after it what was sent, the newest first. */
  orders: [] as Order[],
  /** The one on the screen, and its lines. */
  order: undefined as Order | undefined,
  lines: [] as OrderLine[],
  /** The one that somebody has turned to; without it, `usually` says which one is shown. */
  turnedTo: '',
  /** The order received here last, as long as no other one has been sent since. */
  received: undefined as Order | undefined,
  isRead: false,
  /** Why the orders could not be read. */
  failure: '',
}

const usually = ({ estado }: Order) => buying.how.followsSent || estado === 'borrador'

export const tell = ({ message }: BackendError) => showToast(`Error: ${message}`, 'error')

// ---------------------------------------------------------------- reading

/** Orders that cannot be read stay as they were. */
export const loadPedidoAbierto = oneAtATime(async () => {
  const { data, error } = await readOrders()
  buying.failure = error?.message ?? ''
  // an order never stands there with the lines of another one
  if (data) Object.assign(buying, data, { isRead: true })
  redraw()
})

async function readOrders() {
  const { data: orders, error } = await backendClient
    .from('pedidos_cocina')
    .embedding<Pick<Order, 'pedidos_lineas'>>()
    .select('*, pedidos_lineas(id)')
    .eq('local_id', office.restaurantId)
    .neq('estado', 'recibido')
    .order('estado')
    .order('creado_el', { ascending: false })
    .limit(20)
  if (error) return { data: null, error }
  const order = orders.find(({ id }) => id === buying.turnedTo) ?? orders.find(usually)
  if (!order) return { data: { orders, order, lines: [] }, error }
  const lines = await backendClient
    .from('pedidos_lineas')
    .embedding<Pick<OrderLine, 'ingredientes' | 'proveedores'>>()
    .select('*, ingredientes(nombre, unidad_medida), proveedores(nombre, telefono)')
    .eq('pedido_id', order.id)
    .order('creado_el')
    .order('id')
  return lines.error ? lines : { data: { orders, order, lines: lines.data }, error }
}

export function turnTo(order: string) {
  buying.turnedTo = order
  return loadPedidoAbierto()
}

// ---------------------------------------------------------------- steps

/** `order` is as the person saw it: where somebody else has taken the step meanwhile, it is refused. */
export const avanzarEstadoPedido = (order = buying.order) =>
  once('order', async () => {
    const next = order && stateAfter(order.estado)
    if (!next) return showToast(buying.how.words.noOrder, 'error')
    if (!(await move(order, next))) return
    buying.received = next === 'recibido' ? { ...order, estado: next } : undefined
    if (buying.received) showToast(buying.how.words.received)
  })

/** The step that "Deshacer" takes back: that the order which somebody has turned to was sent, or what was received last. */
export function undoable() {
  const { how, received, order, turnedTo } = buying
  if (!how.canStepBack) return
  const sent = order?.estado === 'enviado' ? order : undefined
  return sent?.id === turnedTo ? sent : (received ?? sent)
}

export const retrocederEstadoPedido = (order = undoable()) =>
  once('order', async () => {
    const previous = order && stateBefore(order.estado)
    if (!previous || !(await move(order, previous))) return
    buying.received = undefined
    showToast(`Deshecho a ${previous}`)
  })

/** Once, from what is on the screen. Whether it was done or not, the screen then shows what is stored. */
async function move({ id, estado }: Order, p_hasta: OrderState) {
  const { error } = await backendClient.rpc('rpc_pasar_pedido_cocina', {
    p_pedido_id: id,
    p_desde: estado,
    p_hasta,
    p_vistas: id === buying.order?.id ? buying.lines.map(line => line.id) : null,
  })
  if (error) tell(error)
  else buying.turnedTo = id
  // after a break in the line it can be taken back once more
  if (error?.details === 'changed_meanwhile' && id === buying.received?.id) buying.received = undefined
  await loadPedidoAbierto()
  return !error
}

// ---------------------------------------------------------------- lines

type NewLine = Wanted &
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

/** `p_estado` is where its order stood on the screen: what has been sent since keeps its lines. */
export const deleteLineaPedido = (id: string, p_estado = buying.order?.estado ?? '') =>
  once(id, async () => {
    const { error } = await backendClient.rpc('rpc_quitar_linea_pedido_cocina', { p_linea_id: id, p_estado })
    if (error) tell(error)
    else showToast('Eliminado')
    await loadPedidoAbierto()
  })
