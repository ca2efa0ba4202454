/**
 * Opens checkouts on the card provider's page, for tables and for orders from the web page, and follows each until it is registered
 * or has been given back, also after a start of the service. The database lets one process ask about each.
 */
import type { CardAccount, Checkout } from '../outside/card-account.ts'
import { asProviderError, type CardPayments, isTooLittle, refusalIn } from '../outside/card-payments.ts'
import type { Database } from '../server/database/index.ts'
import { RequestError } from '../server/errors.ts'
import { obstacleTo, type WebOrder } from '../server/web-orders.ts'
import type { TellOwner } from './card-refusals.ts'
import type { Job } from './run.ts'

export interface CardCheckout {
  id: string
  estado: 'pendiente' | 'registrado' | 'caducado' | 'por_devolver' | 'devuelto' | 'en_caja'
  session_id: string | null
  url: string | null
  importe: number
  /** What has to have gone back of it, if anything. */
  to_return: number
  currency: string
  transaccion: string | null
  local_id: string
  /** It pays for an order from the web page, not for a table. */
  pedido: WebOrder | null
  motivo: string | null
  numero_ticket: string | null
  /** It was opened on the trial card page. */
  is_trial: boolean
  /** The restaurant's key at the provider. It goes nowhere else. */
  key: string | null
  /** The page never got an answer from the provider, so nobody can pay it. */
  is_lost: boolean
}

export type CardCheckouts = ReturnType<typeof followCheckouts>

/** `tellOwner` hears of a checkout that the provider has refused, and why; of null once one has opened. */
export function followCheckouts(db: Database, payments: CardPayments, tellOwner: TellOwner) {
  const read = async (column: 'id' | 'session_id', value: string): Promise<CardCheckout | undefined> =>
    (
      await db.withAllRights(query =>
        query<CardCheckout>(
          `select c.id::text, c.estado, session_id, url, c.importe::float, transaccion, p.numero_ticket,
             c.local_id::text, pedido, motivo, private.to_give_back(c)::float as to_return,
             (select coalesce(config_fiscal ->> 'moneda', 'EUR') from locales where id = c.local_id) as currency,
             session_id is null and c.creado_el < now() - interval '10 minutes' as is_lost,
             session_id like 'prueba_%' as is_trial, coalesce(k.value, s.value) as key
           from pending_table_payments c left join private.checkout_keys k on k.checkout = c.id
             left join private.secrets s on s.local_id = c.local_id and s.name = 'stripe_key'
             left join pagos p on p.id = c.pago_id where c.${column} = $1::text::${column === 'id' ? 'uuid' : 'text'}`,
          [value],
        ),
      )
    )[0]

  const change = (sql: string, ...values: (string | null)[]) =>
    db.withAllRights(query => query<{ answer: unknown }>(sql, values))

  const accountOf = ({ is_trial, key }: CardCheckout) =>
    is_trial ? payments.accountOf(null, true) : key ? payments.accountOf(key) : null

  /**
   * Opens one that has been noted, and notes under which name the provider has it. `key` is the restaurant's own there, which may
   * be another one before this is settled.
   */
  async function open(account: CardAccount, key: string | null, checkout: Checkout) {
    const { id, url } = await account.open(checkout).catch(async error => {
      if (isTooLittle(error)) throw error
      console.error(`[pago con móvil] ${checkout.reference}:`, asProviderError(error))
      const reason = refusalIn(error, key)
      if (reason) await tellOwner(checkout.reference, reason)
      throw new RequestError(
        502,
        'no_checkout',
        reason
          ? 'El restaurante no puede cobrar con tarjeta en este momento. Ya está avisado.'
          : 'No se ha podido abrir el pago con tarjeta. Inténtalo de nuevo.',
      )
    })
    await db.withAllRights(async query => {
      if (key)
        await query(
          'insert into private.checkout_keys (checkout, value) values ($1::text::uuid, $2) on conflict do nothing',
          [checkout.reference, key],
        )
      await query('update pending_table_payments set session_id = $2, url = $3 where id = $1::text::uuid', [
        checkout.reference,
        id,
        url,
      ])
    })
    await tellOwner(checkout.reference, null)
    return { id, url }
  }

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
    const paid = await read('id', id)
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

  /** What is left to do once it is decided what became of the money. */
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

  const looks = new Map<string, Promise<unknown>>()

  /** Whoever asks while the provider is being asked waits for the same answer. */
  async function look(id: string) {
    const checkout = await read('id', id)
    if (!checkout) return
    const begun = looks.get(id) ?? settle(checkout).finally(() => looks.delete(id))
    looks.set(id, begun)
    await begun.catch(error => {
      throw new Error(asProviderError(error))
    })
  }

  const job: Job = {
    name: 'pagos con móvil',
    every: 1500,
    due: 'private.checkouts_to_ask()',
    together: 50,
    work: look,
  }

  /** For a page that waits. What fails is asked again by the job, which tells of it: the money may have been taken. */
  const lookNow = (id: string) => look(id).catch(() => {})

  /** Asks about all that wait in a restaurant. */
  async function lookAtAll(restaurant: string) {
    const waiting = await db.withAllRights(query =>
      query<{ id: string }>(
        `select id::text from pending_table_payments
         where local_id = $1::text::uuid and estado = 'pendiente' order by preguntar_el limit 50`,
        [restaurant],
      ),
    )
    await Promise.all(waiting.map(({ id }) => lookNow(id)))
  }

  async function check(column: 'id' | 'session_id', value: string, isGivenUp: boolean) {
    const known = await read(column, value)
    if (!known) return
    if (isGivenUp)
      await change('update pending_table_payments set sobra = true where id = $1::text::uuid', known.id)
    // one that has begun may have asked just before the guest paid
    await looks.get(known.id)?.catch(() => {})
    await lookNow(known.id)
    return read('id', known.id)
  }

  return {
    open,
    lookAtAll,
    /** Asks the provider now, and answers how the checkout stands. */
    check: (sessionId: string, isGivenUp = false) => check('session_id', sessionId, isGivenUp),
    /** The same for one that the page knows by the id that it made itself. */
    checkOwn: (id: string, isGivenUp = false) => check('id', id, isGivenUp),
    /** An order that costs nothing is made at once. */
    async placeFree(id: string) {
      await webOrderPaid(id, null, null)
      return check('id', id, false)
    },
    job,
  }
}
