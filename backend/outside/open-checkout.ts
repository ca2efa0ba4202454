/** Opens a checkout that has been noted, and notes under which name the provider has it. */
import type { Database } from '../server/database/index.ts'
import { RequestError } from '../server/errors.ts'
import { asProviderError, type CardAccount, type Checkout, isTooLittle } from './card-payments.ts'

/** `key` is the restaurant's own at the provider, which may be another one before this is settled. */
export async function openCheckout(
  db: Database,
  account: CardAccount,
  key: string | null,
  checkout: Checkout,
) {
  const { id, url } = await account.open(checkout).catch(error => {
    if (isTooLittle(error)) throw error
    console.error(`[pago con móvil] ${checkout.reference}:`, asProviderError(error))
    throw new RequestError(
      502,
      'no_checkout',
      'No se ha podido abrir el pago con tarjeta. Inténtalo de nuevo.',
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
  return { id, url }
}
