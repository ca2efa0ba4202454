/** A delivery as its rider sees it: how far it is, what he collects, and what each of his steps makes of it. */
import { balanceOf } from '../../domain/orders/balance.ts'
import type { Rows } from '../../domain/rows.ts'
import { dayAndTime } from '../../domain/tickets/texts.ts'
import { momentOf } from '../../domain/wall-clock.ts'
import { serviceTime } from '../shared/clock.ts'

export type Order = Rows['comandas']

export type StepName = 'aceptar' | 'recoger' | 'entregar'

/** Something that a rider has done, at the time at which he did it. */
export interface Step {
  order: string
  what: StepName
  at: string
  rider: string
  /** The amount that the screen told him to collect at the door, and how he was paid. */
  owed?: number
  method?: string
  /** Why it could not be stored, until the rider has read it. */
  refused?: string
  /** The step was stored, but not as he thought: `refused` says what is different. */
  isStored?: boolean
}

export const shortCode = ({ id }: Pick<Order, 'id'>) => `#${id.slice(-4)}`
export const customerOf = ({ datos_cliente }: Order) => datos_cliente.nombre || 'Cliente'
export const riderOf = ({ datos_cliente }: Order) => datos_cliente.repartidor_nombre || null

/** "13:00", when the customer has chosen the hour; with the day, "03/01, 13:00", when it is another one. */
export function agreedHour({ datos_cliente: { hora_recogida: agreed } }: Order) {
  const today = momentOf(new Date(serviceTime())).date
  const [day, time = day] = agreed?.split('T') ?? []
  return agreed && day !== time && day !== today ? dayAndTime(agreed) : time?.slice(0, 5)
}

/** How far its rider is with it. */
export function stageOf(order: Order): 'pending' | 'accepted' | 'collected' | 'delivered' | 'ended' {
  if (order.estado === 'entregado') return 'delivered'
  if (['pagada', 'cancelada', 'cancelado'].includes(order.estado)) return 'ended'
  // with another dish it has gone back to the kitchen, and is collected again
  if (order.estado === 'en_reparto' && order.datos_cliente.recogido_el) return 'collected'
  return riderOf(order) ? 'accepted' : 'pending'
}

/** How the customer pays at the door, unless the rider has been told otherwise there. */
export const wayAtTheDoor = ({ datos_cliente }: Order) => datos_cliente.metodo_pago_cliente || 'Efectivo'

/** Changes since the rider took the order, in words; nothing before that, and once it is handed over. */
export function changesOnTheWay(before: Order, now: Order, money: (amount: number) => string) {
  if (![before, now].every(order => ['accepted', 'collected'].includes(stageOf(order)))) return []
  const address = now.datos_cliente.direccion || 'Sin dirección'
  const { toCollect: owed } = balanceOf(now)
  return [
    address !== (before.datos_cliente.direccion || 'Sin dirección') && `Ahora se entrega en: ${address}`,
    owed !== balanceOf(before).toCollect &&
      (owed ? `Ahora hay que cobrar ${money(owed)}.` : 'Ya está pagado: no hay que cobrar nada.'),
  ].filter(word => word !== false)
}

/** The order as it stands once the step is stored. */
export function withStep(order: Order, { what, at, rider, method }: Step): Order {
  const { datos_cliente } = order
  if (what === 'aceptar')
    return {
      ...order,
      datos_cliente: {
        ...datos_cliente,
        repartidor_nombre: rider,
        hora_aceptacion: at,
        estado_reparto: 'asignado',
      },
    }
  if (what === 'recoger')
    return {
      ...order,
      estado: 'en_reparto',
      datos_cliente: { ...datos_cliente, recogido_el: at, estado_reparto: 'en_camino' },
    }
  const paid = method ? { metodo_pago_cliente: method } : {}
  return { ...order, estado: 'entregado', datos_cliente: { ...datos_cliente, ...paid, entregado_el: at } }
}
