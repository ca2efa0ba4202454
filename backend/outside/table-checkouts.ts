/**
 * Follows what diners pay on the card provider's page until it is registered, or has been given back. Every process looks, also
 * after a start of the service; the database lets one of them ask about each checkout.
 */
import { setTimeout as pause } from 'node:timers/promises'
import type { Database } from '../server/database/index.ts'
import { asProviderError, type CardPayments } from './card-payments.ts'

export interface TableCheckout {
  id: string
  estado: 'pendiente' | 'registrado' | 'caducado' | 'por_devolver' | 'devuelto' | 'en_caja'
  session_id: string | null
  url: string | null
  importe: number
  transaccion: string | null
  numero_ticket: string | null
  /** It was opened on the trial card page. */
  is_trial: boolean
  /** The restaurant's key at the provider. It goes nowhere else. */
  key: string | null
  /** The page never got an answer from the provider, so nobody can pay it. */
  is_lost: boolean
}

export type TableCheckouts = ReturnType<typeof followCheckouts>

const busy = 1500
const quiet = 10_000

export function followCheckouts(db: Database, payments: CardPayments) {
  const closing = new AbortController()
  let waking = new AbortController()

  const read = async (column: 'id' | 'session_id', value: string): Promise<TableCheckout | undefined> =>
    (
      await db.withAllRights(query =>
        query<TableCheckout>(
          `select c.id::text, c.estado, session_id, url, c.importe::float, transaccion, p.numero_ticket,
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

  const accountOf = ({ is_trial, key }: TableCheckout) =>
    is_trial ? payments.accountOf(null) : key ? payments.accountOf(key) : null

  async function settle(checkout: TableCheckout) {
    const { id, estado, session_id, is_lost } = checkout
    if (estado === 'por_devolver') return giveBack(checkout)
    if (estado !== 'pendiente') return
    if (!session_id) return is_lost && endUnpaid(id)
    const account = accountOf(checkout)
    // only the trial card page has no keys, and it may have been switched off
    if (!account) return endUnpaid(id)
    let now = await account.stateOf(session_id)
    if (now.state === 'open' && !(await isStillOwed(id))) {
      // the guest may be paying at this moment
      await account.close(session_id).catch(() => {})
      now = await account.stateOf(session_id)
    }
    if (now.state === 'over') await endUnpaid(id)
    if (now.state !== 'paid') return
    await change('select private.checkout_paid($1::text::uuid, $2)', id, now.transaction)
    const paid = await read('id', id)
    if (paid?.estado === 'por_devolver') await giveBack(paid)
  }

  const isStillOwed = async (id: string) =>
    (await change('select private.is_still_owed($1::text::uuid) as answer', id))[0].answer

  const endUnpaid = (id: string) =>
    change(
      `update pending_table_payments set estado = 'caducado', preguntar_el = null
       where id = $1::text::uuid and estado = 'pendiente'`,
      id,
    )

  async function giveBack(checkout: TableCheckout) {
    const { id, transaccion } = checkout
    const outcome = (await accountOf(checkout)?.giveBack(transaccion as string)) ?? 'failed'
    if (outcome === 'done')
      await change(
        `update pending_table_payments set estado = 'devuelto', preguntar_el = null
         where id = $1::text::uuid and estado = 'por_devolver'`,
        id,
      )
    if (outcome === 'failed') await change('select private.leave_refund_to_till($1::text::uuid)', id)
  }

  const looks = new Map<string, Promise<void>>()

  /** Whoever asks while the provider is being asked waits for the same answer. */
  function look(checkout: TableCheckout | undefined) {
    if (!checkout) return
    const begun = looks.get(checkout.id) ?? settleOrLater(checkout).finally(() => looks.delete(checkout.id))
    looks.set(checkout.id, begun)
    return begun
  }

  /** What fails on the way is asked again: the money may have been taken. */
  async function settleOrLater(checkout: TableCheckout) {
    try {
      await settle(checkout)
    } catch (error) {
      if (!closing.signal.aborted) console.error(`[pago con móvil] ${checkout.id}:`, asProviderError(error))
    }
  }

  /** Asks about those whose turn it is, or about all that wait in a restaurant. */
  async function lookAtAll(restaurant: string | null = null) {
    const due = await db.withAllRights(query =>
      query<{ id: string }>('select private.checkouts_to_ask($1::text::uuid)::text as id', [restaurant]),
    )
    await Promise.all(due.map(async ({ id }) => look(await read('id', id))))
    return due.length
  }

  let lastBusy = 0

  async function follow() {
    while (!closing.signal.aborted) {
      const found = await lookAtAll().catch(error => {
        if (!closing.signal.aborted) console.error('[pagos con móvil]', asProviderError(error))
        return 0
      })
      if (found) lastBusy = Date.now()
      const wait = Date.now() - lastBusy < quiet ? busy : quiet
      waking = new AbortController()
      const signal = AbortSignal.any([waking.signal, closing.signal])
      await pause(wait, undefined, { ref: false, signal }).catch(() => {})
    }
  }
  void follow()

  return {
    lookAtAll,
    /** Asks the provider now, and answers how the checkout stands. */
    async check(sessionId: string, isGivenUp = false) {
      if (isGivenUp)
        await change('update pending_table_payments set sobra = true where session_id = $1', sessionId)
      const known = await read('session_id', sessionId)
      // one that has begun may have asked just before the guest paid
      if (known) await looks.get(known.id)
      await look(await read('session_id', sessionId))
      return read('session_id', sessionId)
    },
    /** A checkout has been opened: from now on it is looked after closely. */
    wake() {
      lastBusy = Date.now()
      waking.abort()
    },
    close: () => closing.abort(),
  }
}
