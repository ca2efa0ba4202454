/** How a diner's checkout stands. It is asked for on the way back from the card page, as often as the page likes. */
import type { CardCheckout } from '../jobs/card-checkouts.ts'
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

export default httpFunction('confirm-table-payment', async (asked, _caller, { checkouts }) => {
  const checkout = await checkouts.check(asked.session_id, asked.cancel)
  if (!checkout) throw new RequestError(404, 'not_found', 'No hay ningún pago así.')
  return {
    estado: standing[checkout.estado],
    importe: checkout.importe,
    numero_ticket: checkout.numero_ticket,
  }
})
