/** Moves an order along its life. What the cashier has seen is named: a colleague may have been faster. */
import type { Rows } from '../../../domain/rows.ts'
import { dayAndTime } from '../../../domain/tickets/texts.ts'
import { backendClient } from '../../shared/backend/index.ts'
import type { Answer } from '../../shared/backend/rows.ts'
import { formatPrice } from '../../shared/currency.ts'
import { orders } from '../../shared/dining-room/live.ts'
import type { Order } from '../../shared/dining-room/records.ts'
import { tellReady } from '../../shared/dining-room/tell-ready.ts'
import { agreesTo, once } from '../../shared/kit/index.ts'
import { patiently } from '../../shared/toast.ts'
import { mostrarNotificacion } from '../notice.ts'
import { wallClock } from '../takeaway/index.ts'
import { isCarried, stateAfter, stateBefore } from './life.ts'
import { letGo, orderOnBoard } from './still.ts'

/** `failure`: what stands before the reason when it is refused. */
async function move(id: string, to: string | undefined, failure = 'Error al mover pedido') {
  const seen = orderOnBoard(id)
  if (!seen || !to) return
  const order = await store(id, failure, () =>
    backendClient.rpc('rpc_pasar_pedido', { p_comanda_id: id, p_desde: seen.estado, p_hasta: to }),
  )
  if (order?.estado === 'listo') tellReady(order)
}

const store = (id: string, failure: string, step: () => PromiseLike<Answer<Rows['comandas']>>) =>
  once(id, async () => {
    const { data, error } = await patiently(step())
    if (data) {
      orders.take(data)
      return data
    }
    console.error(`${failure}:`, error)
    mostrarNotificacion(`❌ ${failure}. ${error?.message ?? ''}`, 'error')
    orders.refresh()
  })

/** "Enviar a Cocina", "Marcar Listo" */
export async function _advanceTakeawayOrder(id: string) {
  const order = orderOnBoard(id)
  if (order && (!isForAnotherDay(order) || (await isWantedEarly(order)))) return move(id, stateAfter(order))
}

/** An order for another day goes to the kitchen by itself on that day. */
const isForAnotherDay = ({ estado, datos_cliente: { hora_recogida: agreed } }: Order) =>
  estado !== 'en_cocina' && !!agreed?.includes('T') && agreed.slice(0, 10) > wallClock().date

const isWantedEarly = ({ datos_cliente: { nombre, hora_recogida } }: Order) =>
  agreesTo(
    `El pedido de ${nombre || 'Sin nombre'} es para el ${dayAndTime(hora_recogida as string)}. ¿Enviarlo ya a cocina?`,
    '📅',
    'Enviar ya',
  )

/** A long press */
export function _rewindTakeawayOrder(id: string) {
  const order = orderOnBoard(id)
  return order && move(id, stateBefore(order))
}

/** "ENTREGAR": the rider takes it along. */
export const _shipDeliveryOrder = (id: string) => move(id, 'en_reparto', 'Error al enviar a reparto')

/** "ENTREGADO", "CERRAR PEDIDO": nothing is left to do for it. */
export async function _deliverTakeawayOrder(id: string) {
  const order = orderOnBoard(id)
  if (order && isCarried(order) && !(await isBackAlready(order))) return
  return move(id, 'pagada', 'Error al entregar pedido')
}

/** The rider's phone shows the way only as long as the order is open. */
const isBackAlready = ({ datos_cliente: { nombre, repartidor_nombre } }: Order) =>
  agreesTo(
    `${repartidor_nombre} no ha marcado todavía como entregado el pedido de ${nombre || 'Sin nombre'}. ¿Cerrarlo ya?`,
    '🛵',
    'Cerrar pedido',
  )

/** He has lost his phone, or does not come: any other rider can take the order. */
export async function freeOfRider(id: string) {
  const order = orderOnBoard(id)
  const { nombre, repartidor_nombre: rider = '', cobrado_en_puerta: cash } = order?.datos_cliente ?? {}
  if (!order || !rider) return
  const whose = `el pedido de ${nombre || 'Sin nombre'}`
  const money = cash ? ` ${rider} tiene ${formatPrice(cash)} que le ha dado el cliente: pídeselos.` : ''
  const agreed = await agreesTo(
    (order.estado === 'en_reparto'
      ? `${rider} ya ha recogido ${whose}. Si lo entrega él, no hace falta cambiar nada: cóbralo aquí cuando vuelva. ¿Pasarlo a otro repartidor?`
      : `${rider} ya no llevará ${whose}, y podrá aceptarlo otro repartidor.`) + money,
    '🛵',
    'Quitar repartidor',
  )
  if (agreed)
    await store(id, 'Error al cambiar de repartidor', () =>
      backendClient.rpc('rpc_soltar_reparto', { p_comanda_id: id, p_repartidor: rider }),
    )
}

// ---------------------------------------------------------------- back

/** Milliseconds after which a press counts as a long one. */
const longPress = 600
let pressing: ReturnType<typeof setTimeout> | undefined

/** On the card, not on its buttons. */
export function _startLongPress(event: Event, id: string) {
  _endLongPress()
  if ((event as PointerEvent).button > 0 || (event.target as Element).closest('button, a')) return
  pressing = setTimeout(() => {
    _rewindTakeawayOrder(id)
    letGo()
  }, longPress)
}

export const _endLongPress = () => clearTimeout(pressing)
