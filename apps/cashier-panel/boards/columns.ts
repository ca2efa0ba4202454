/** The columns of both boards, and the orders that stand in each. They keep still under a hand (still.ts). */
import { groupBy } from '../../../domain/group-by.ts'
import { derived } from '../../shared/derived.ts'
import { orders } from '../../shared/dining-room/live.ts'
import type { Order } from '../../shared/dining-room/records.ts'
import { isDelivery } from './life.ts'

export interface Column {
  /** Ends the ids of its elements: "list-bag", "count-bag". */
  id: string
  title: string
  states: string[]
  /** Where nothing stands. */
  empty: string
  /** The colour of its state. */
  look: string
}

const waiting = {
  states: ['pendiente_pago', 'abierta'],
  look: 'bg-neutral/40',
  empty: 'Ninguno espera. El siguiente se toma con «Nuevo pedido».',
}
const cooking = { states: ['en_cocina'], look: 'bg-info', empty: 'Ninguno está en cocina.' }
const ready = { states: ['listo'], look: 'bg-success', empty: 'Ninguno está listo.' }

export const columns: Record<Board, Column[]> = {
  takeaway: [
    { ...waiting, id: 'bag', title: 'Bolsa de Pedidos' },
    { ...cooking, id: 'kitchen', title: 'En Cocina' },
    { ...ready, id: 'ready', title: 'Listo para Recoger' },
  ],
  delivery: [
    { ...waiting, id: 'delivery-bag', title: 'Pendientes' },
    { ...cooking, id: 'delivery-kitchen', title: 'Cocina' },
    { ...ready, id: 'delivery-ready', title: 'Listo Reparto' },
    {
      id: 'delivery-shipped',
      title: 'Entregados',
      states: ['en_reparto', 'entregado'],
      look: 'bg-secondary',
      empty: 'Ninguno está en camino.',
    },
  ],
}

export type Board = 'takeaway' | 'delivery'

const boardOf = (order: Pick<Order, 'tipo'>): Board => (isDelivery(order) ? 'delivery' : 'takeaway')

/** The newest first. */
const onBoards = derived(
  () => [orders.all()],
  all => groupBy(all.filter(({ tipo }) => tipo !== 'Mesa').toReversed(), boardOf),
)

export const ordersFor = (board: Board): Order[] => onBoards().get(board) ?? []
