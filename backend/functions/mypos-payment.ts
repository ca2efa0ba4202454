/** Charges a table's bill on the restaurant's card terminal, and registers the payment as soon as the terminal approves it. */
import type { Caller, Database } from '../server/database/index.ts'
import { RequestError } from '../server/errors.ts'
import { httpFunction } from '../server/http-function.ts'

interface Shop {
  es_demo: boolean
  currency: string | null
  card: { mypos_enabled?: boolean; mypos_tid?: string; mypos_wallet?: string; mypos_api_user?: string } | null
  /** The charge is on the terminal already, which decides about it, whatever the office has set since. */
  is_there: boolean
}

export default httpFunction('mypos-payment', async ({ action, id, payment }, caller, { db, cards }) => {
  if (action !== 'purchase') {
    await noteByHand(action, id, caller, db)
    return { success: true }
  }
  if (!payment) throw new RequestError(400, 'not_understood', 'Falta decir qué se cobra.')

  const [shop] = await db.as(caller, query =>
    query<Shop>(
      `select es_demo, config_fiscal ->> 'moneda' as currency, config_impresoras -> 'integraciones' as card,
         exists (select from cobros_datafono c where c.id = $2::text::uuid and c.local_id = locales.id) as is_there
       from locales where id = (select local_id from mesas where id = $1::text::uuid)
         and id in (select access.restaurants_as('Cajero'))`,
      [payment.p_mesa_id ?? null, id],
    ),
  )
  if (!shop) throw new RequestError(403, '42501', 'No tienes permiso para cobrar en esta mesa.')
  const {
    mypos_enabled,
    mypos_tid: tid = '',
    mypos_wallet: storeId = '',
    mypos_api_user: apiUser = '',
  } = shop.card ?? {}
  // at the trial terminal nobody pays with money, and a visitor's demo reaches no other
  const isFit = cards.isTrial ? shop.es_demo : !caller.claims.demo
  const hasTerminal = mypos_enabled === true && tid && storeId && apiUser && isFit
  if (!shop.is_there && !hasTerminal) throw new RequestError(400, 'no_terminal', 'Terminal no configurado.')

  const charge = await cards.charge(id, payment, { currency: shop.currency || 'EUR', tid, storeId, apiUser })
  return {
    success: charge.estado === 'registrado',
    pending: charge.estado === 'pendiente',
    refund: charge.estado === 'por_devolver' || charge.estado === 'devuelto',
    error: charge.motivo,
    authCode: charge.autorizacion,
    transactionId: charge.transaccion,
    simulated: cards.isTrial,
    registered: charge.cobro,
  }
})

/** Notes by hand how a charge on the terminal ended. */
async function noteByHand(action: 'discard' | 'returned', id: string, caller: Caller, db: Database) {
  const [before, after] = action === 'discard' ? ['pendiente', 'descartado'] : ['por_devolver', 'devuelto']
  // whoever may not see it changes nothing
  const [seen] = await db.as(caller, query =>
    query<{ id: string }>('select id::text from cobros_datafono where id = $1::text::uuid', [id]),
  )
  if (!seen) throw new RequestError(404, 'not_found', 'No hay ningún cobro así en el datáfono.')
  await db.withAllRights(query =>
    query(
      `update cobros_datafono set estado = $3, motivo = case $3 when 'descartado' then 'Anulado en el datáfono' end
       where id = $1::text::uuid and estado = $2`,
      [seen.id, before, after],
    ),
  )
}
