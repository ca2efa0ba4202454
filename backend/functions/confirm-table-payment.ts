/** How a diner's checkout stands. It is asked for on the way back from the card page, as often as the page likes. */
import type { CardCheckout } from '../jobs/card-checkouts.ts'
import { RequestError } from '../server/errors.ts'
import type { HttpFunction } from '../server/functions.ts'

interface Asked {
  /** As `create-table-payment` answered it. */
  session_id?: string
  /** The diner came back without paying: nobody can pay it any more. */
  cancel?: boolean
}

const standing: Record<CardCheckout['estado'], 'pendiente' | 'pagado' | 'cancelado' | 'devuelto'> = {
  pendiente: 'pendiente',
  registrado: 'pagado',
  caducado: 'cancelado',
  // nobody owed it any more: the money is on its way back
  por_devolver: 'devuelto',
  devuelto: 'devuelto',
  en_caja: 'devuelto',
}

const confirmTablePayment: HttpFunction<Asked> = async ({ session_id, cancel }, _caller, { checkouts }) => {
  const checkout =
    typeof session_id === 'string' ? await checkouts.check(session_id, cancel === true) : undefined
  if (!checkout) throw new RequestError(404, 'not_found', 'No hay ningún pago así.')
  return {
    estado: standing[checkout.estado],
    importe: checkout.importe,
    numero_ticket: checkout.numero_ticket,
  }
}

export default confirmTablePayment
