/** Where an order that is taken along or delivered stands in its life, and what the till does with it next. */
import { asOrdered } from '../../../domain/orders/as-ordered.ts'
import { balanceOf } from '../../../domain/orders/balance.ts'
import { wayOfPaying } from '../../../domain/ways-of-paying.ts'
import type { Order } from '../../shared/dining-room/records.ts'

type Standing = Pick<Order, 'tipo' | 'estado' | 'total' | 'pagado' | 'datos_cliente'>

export const isDelivery = ({ tipo }: Pick<Order, 'tipo'>) => tipo === 'Domicilio'

/** The platform takes the money, and pays the restaurant later. */
export const isOfPlatform = ({ datos_cliente }: Standing) => datos_cliente.tipo_cobro === 'plataforma'

/** Nobody has to collect anything for it. A paid order may cost more since it was changed. */
export const isSettled = (order: Standing) => isOfPlatform(order) || (order.pagado && !balanceOf(order).owed)

/** The customer has paid the rider, who brings it to the till. */
export const isWithRider = (order: Standing) =>
  order.estado === 'entregado' && order.datos_cliente.cobrado_por_rider === true && !isSettled(order)

/** A rider has it, who will tell when it is delivered. */
export const isCarried = ({ estado, datos_cliente }: Standing) =>
  estado === 'en_reparto' && !!datos_cliente.recogido_el

/** A rider has taken it, and does not have to keep it: it may go to another one. */
export const canChangeRider = ({ estado, datos_cliente }: Standing) =>
  !!datos_cliente.repartidor_nombre && estado !== 'entregado'

/** By which bag and papers are called: "#AB12" */
export const codeOf = ({ id }: Pick<Order, 'id'>) => `#${id.slice(-4).toUpperCase()}`

export const linesOf = ({ items }: Pick<Order, 'items'>) => asOrdered(items)

// ---------------------------------------------------------------- steps

type Steps = Partial<Record<string, string>>

const forwards: Steps = { pendiente_pago: 'en_cocina', abierta: 'en_cocina', en_cocina: 'listo' }
const backwards: Steps = { listo: 'en_cocina', en_cocina: 'abierta' }

export const stateAfter = ({ estado }: Standing) => forwards[estado]
export const stateBefore = ({ estado }: Standing) => backwards[estado]

/** The step that ends the work of kitchen or rider; null while they are at it. */
export type Handover = 'send' | 'charge' | 'confirm' | 'close'

export function handoverOf(order: Standing): Handover | null {
  const { estado } = order
  if (!['listo', 'en_reparto', 'entregado'].includes(estado)) return null
  if (isSettled(order)) return 'close'
  if (isWithRider(order)) return 'confirm'
  return estado === 'listo' && isDelivery(order) ? 'send' : 'charge'
}

// ---------------------------------------------------------------- money that the rider has

/** How the customer paid the rider. */
export function methodOfRider({ datos_cliente: customer }: Pick<Order, 'datos_cliente'>) {
  if (customer.metodo_pago_cliente) return customer.metodo_pago_cliente
  const method = customer.metodo_pago || customer.payment_method || ''
  const way = wayOfPaying(method)
  return way === 'card' ? 'Tarjeta' : way === 'phone' ? 'Bizum' : 'Efectivo'
}
