/**
 * How an order from the web page stands. The page polls it on the way back from the card: the order is made by what the card
 * provider says, never by this question.
 */
import type { CardCheckout } from '../jobs/settling-checkouts.ts'
import { RequestError } from '../server/errors.ts'
import { httpFunction } from '../server/http-function.ts'
import { readReceipt } from '../server/web-receipt.ts'

const standing: Record<CardCheckout['estado'], 'pendiente' | 'recibido' | 'cancelado' | 'devuelto'> = {
  pendiente: 'pendiente',
  registrado: 'recibido',
  caducado: 'cancelado',
  por_devolver: 'devuelto',
  devuelto: 'devuelto',
  en_caja: 'devuelto',
}

export default httpFunction('confirm-order-payment', async (asked, _caller, { db, checkouts }) => {
  const checkout =
    'session_id' in asked ? await checkouts.check(asked.session_id) : await checkouts.checkOwn(asked.id)
  if (!checkout?.pedido) throw new RequestError(404, 'not_found', 'No hay ningún pedido así.')
  const { id: own } = checkout
  const [[now], recibo] = await db.withAllRights(async query => [
    await query<{ hora: string | null; puntos_ganados: number; cashback_ganado: number }>(
      `select o.datos_cliente ->> 'hora_recogida' as hora, coalesce(sum(points), 0)::int as puntos_ganados,
         coalesce(sum(cashback), 0)::float as cashback_ganado
       from private.web_order_of($1::text::uuid) o
         left join pagos p on p.comanda_id = o.id and p.estado = 'confirmado' left join private.earnings on payment = p.id
       group by 1`,
      [own],
    ),
    await readReceipt(query, own),
  ])
  return {
    id: own,
    estado: checkout.is_placed ? 'recibido' : standing[checkout.estado],
    en_caja: checkout.estado === 'en_caja',
    importe: checkout.importe,
    motivo: checkout.motivo,
    recibo,
    ...now,
  }
})
