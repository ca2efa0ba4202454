/** The end of a checkout on the card provider's page: it is registered, given back, or nobody has paid it. */
import type { CardPayments } from '../outside/card-payments.ts'
import type { Database } from '../server/database/index.ts'
import { obstacleTo, type WebOrder } from '../server/web-orders.ts'

export interface CardCheckout {
  id: string
  estado: 'pendiente' | 'registrado' | 'caducado' | 'por_devolver' | 'devuelto' | 'en_caja'
  session_id: string | null
  url: string | null
  importe: number
  /** The amount to refund, if any. */
  to_return: number
  currency: string
  transaccion: string | null
  local_id: string
  /** The order from the web page that is paid; null for a table. */
  pedido: WebOrder | null
  motivo: string | null
  /** That order is there, also when a part of its money went back since. */
  is_placed: boolean
  numero_ticket: string | null
  /** The checkout was opened on the trial card page. */
  is_trial: boolean
  /** The restaurant's key at the provider. It goes nowhere else. */
  key: string | null
  /** The page never got an answer from the provider, so nobody can pay it. */
  is_lost: boolean
}

/** The id is made by the guest's page, the session by the provider. */
export async function readCheckout(db: Database, column: 'id' | 'session_id', value: string) {
  const [checkout] = await db.withAllRights(query =>
    query<CardCheckout>(
      `select c.id::text, c.estado, session_id, url, c.importe::float, transaccion, p.numero_ticket,
         c.local_id::text, pedido, motivo, private.to_give_back(c)::float as to_return,
         (select coalesce(config_fiscal ->> 'moneda', 'EUR') from locales where id = c.local_id) as currency,
         pedido is not null and (private.web_order_of(c.id)).id is not null as is_placed,
         session_id is null and c.creado_el < now() - interval '10 minutes' as is_lost,
         session_id like 'prueba_%' as is_trial, coalesce(k.value, s.value) as key
       from pending_table_payments c left join private.checkout_keys k on k.checkout = c.id
         left join private.secrets s on s.local_id = c.local_id and s.name = 'stripe_key'
         left join pagos p on p.id = c.pago_id where c.${column} = $1::text::${column === 'id' ? 'uuid' : 'text'}`,
      [value],
    ),
  )
  return checkout as CardCheckout | undefined
}

export function settling(db: Database, payments: CardPayments) {
  const change = (sql: string, ...values: (string | null)[]) =>
    db.withAllRights(query => query<{ answer: unknown }>(sql, values))

  const accountOf = ({ is_trial, key }: CardCheckout) =>
    is_trial ? payments.accountOf(null, true) : key ? payments.accountOf(key) : null

  /** Asks the provider about one that is open, and does what follows from its answer. */
  async function settle(checkout: CardCheckout) {
    const { id, estado, session_id, is_lost, pedido } = checkout
    if (estado !== 'pendiente') return finish(checkout)
    if (!session_id) return is_lost && endUnpaid(id)
    const account = accountOf(checkout)
    // only the trial card page has no keys, and it may have been switched off
    if (!account) return endUnpaid(id)
    let now = await account.stateOf(session_id)
    const obstacle = pedido && (await db.withAllRights(query => obstacleTo(query, checkout.local_id, pedido)))
    if (now.state === 'open' && (obstacle || !(await isStillOwed(id)))) {
      // the guest may be paying at this moment
      await account.close(session_id).catch(() => {})
      now = await account.stateOf(session_id)
    }
    if (now.state === 'over') await endUnpaid(id, obstacle)
    if (now.state !== 'paid') return
    if (pedido) await webOrderPaid(id, now.transaction, obstacle)
    else await change('select private.checkout_paid($1::text::uuid, $2)', id, now.transaction)
    const paid = await readCheckout(db, 'id', id)
    if (paid) await finish(paid)
  }

  const webOrderPaid = (id: string, transaction: string | null, obstacle: string | null) =>
    change('select private.web_order_paid($1::text::uuid, $2, $3)', id, transaction, obstacle)

  const isStillOwed = async (id: string) =>
    (await change('select private.is_still_owed($1::text::uuid) as answer', id))[0].answer

  const endUnpaid = (id: string, reason: string | null = null) =>
    change(
      `update pending_table_payments set estado = 'caducado', preguntar_el = null, motivo = $2
       where id = $1::text::uuid and estado = 'pendiente'`,
      id,
      reason,
    )

  /** Refunds what has to go back, once it is decided what became of the money. */
  const finish = (checkout: CardCheckout) =>
    checkout.estado === 'por_devolver'
      ? giveBack(checkout)
      : change(
          `update pending_table_payments set preguntar_el = null
           where id = $1::text::uuid and estado not in ('pendiente', 'por_devolver')`,
          checkout.id,
        )

  async function giveBack(checkout: CardCheckout) {
    const { id, transaccion, to_return, currency } = checkout
    const outcome = !to_return
      ? 'done'
      : ((await accountOf(checkout)?.giveBack(transaccion as string, to_return, currency)) ?? 'failed')
    if (outcome === 'done')
      await change(
        'select private.checkout_given_back($1::text::uuid, $2::text::numeric)',
        id,
        String(to_return),
      )
    if (outcome === 'failed') await change('select private.leave_refund_to_till($1::text::uuid)', id)
  }

  return { settle, webOrderPaid }
}
