/** How a diner's checkout stands. The phone polls it on the way back from the card page. */
import type { Functions } from '../../domain/rows.ts'
import type { CardCheckout } from '../jobs/settling-checkouts.ts'
import { forDiner } from '../server/at-table.ts'
import type { Query } from '../server/database/index.ts'
import { RequestError } from '../server/errors.ts'
import { httpFunction } from '../server/http-function.ts'

const standing: Record<CardCheckout['estado'], 'pendiente' | 'pagado' | 'cancelado' | 'devuelto'> = {
  pendiente: 'pendiente',
  registrado: 'pagado',
  caducado: 'cancelado',
  // nobody owed it any more: the money is on its way back
  por_devolver: 'devuelto',
  devuelto: 'devuelto',
  en_caja: 'devuelto',
}

export default httpFunction('confirm-table-payment', async (asked, caller, { db, checkouts }) => {
  const checkout = await checkouts.check(asked.session_id, asked.cancel)
  if (!checkout) throw new RequestError(404, 'not_found', 'No hay ningún pago así.')
  return {
    estado: standing[checkout.estado],
    importe: checkout.importe,
    numero_ticket: checkout.numero_ticket,
    despedida:
      asked.despedida && checkout.estado === 'registrado'
        ? await forDiner(db, caller, query => farewellOf(query, checkout.id))
        : null,
  }
})

/** Only whoever has paid knows the name of the checkout. */
const farewellOf = async (query: Query, checkout: string) =>
  (
    await query<{ farewell: Functions['rpc_despedida']['answer'] }>(
      `select public.rpc_despedida(c.sesion_id, c.device_id) as farewell
       from pending_table_payments p join comensales c on c.id = p.comensal_id where p.id = $1::text::uuid`,
      [checkout],
    )
  )[0]?.farewell ?? null
