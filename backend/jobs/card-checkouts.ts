/**
 * Opens checkouts on the card provider's page, for tables and for orders from the web page, and follows each until it is registered
 * or has been given back, also after a start of the service. The database lets one process ask about each.
 */
import type { CardAccount, Checkout } from '../outside/card-account.ts'
import { asProviderError, type CardPayments, isTooLittle, refusalIn } from '../outside/card-payments.ts'
import type { Database } from '../server/database/index.ts'
import { RequestError } from '../server/errors.ts'
import type { TellOwner } from './card-refusals.ts'
import type { Job } from './run.ts'
import { readCheckout, settling } from './settling-checkouts.ts'

export type CardCheckouts = ReturnType<typeof followCheckouts>

/** `tellOwner` hears of a checkout that the provider has refused, and why; of null once one has opened. */
export function followCheckouts(db: Database, payments: CardPayments, tellOwner: TellOwner) {
  const { settle, webOrderPaid } = settling(db, payments)
  const looks = new Map<string, Promise<unknown>>()

  /** Callers share one question to the provider while it is being asked. */
  async function look(id: string) {
    const checkout = await readCheckout(db, 'id', id)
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

  /** Looks at once for a page that waits. The job retries what fails, and tells of it: the money may have been taken. */
  const lookNow = (id: string) => look(id).catch(() => {})

  async function check(column: 'id' | 'session_id', value: string, isGivenUp: boolean) {
    const known = await readCheckout(db, column, value)
    if (!known) return
    if (isGivenUp)
      await db.withAllRights(query =>
        query('update pending_table_payments set sobra = true where id = $1::text::uuid', [known.id]),
      )
    // one that has begun may have asked just before the guest paid
    await looks.get(known.id)?.catch(() => {})
    await lookNow(known.id)
    return readCheckout(db, 'id', known.id)
  }

  return {
    open: opening(db, tellOwner),
    /** Asks about all that wait in a restaurant. */
    async lookAtAll(restaurant: string) {
      const waiting = await db.withAllRights(query =>
        query<{ id: string }>(
          `select id::text from pending_table_payments
           where local_id = $1::text::uuid and estado = 'pendiente' order by preguntar_el limit 50`,
          [restaurant],
        ),
      )
      await Promise.all(waiting.map(({ id }) => lookNow(id)))
    },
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

/**
 * Opens a checkout that has been noted, and notes under which name the provider has it. `key` is the restaurant's own there,
 * which may be another one before this is settled.
 */
const opening =
  (db: Database, tellOwner: TellOwner) =>
  async (account: CardAccount, key: string | null, checkout: Checkout) => {
    const { reference } = checkout
    const { id, url } = await account.open(checkout).catch(async error => {
      if (isTooLittle(error)) throw error
      console.error(`[pago con móvil] ${reference}:`, asProviderError(error))
      const reason = refusalIn(error, key)
      if (reason) await tellOwner(reference, reason)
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
          [reference, key],
        )
      await query('update pending_table_payments set session_id = $2, url = $3 where id = $1::text::uuid', [
        reference,
        id,
        url,
      ])
    })
    await tellOwner(reference, null)
    return { id, url }
  }
