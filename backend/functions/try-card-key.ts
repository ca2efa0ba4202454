/** Tries a restaurant's new key at the card provider, in the way in which its guests pay, before it is stored. */
import { randomUUID } from 'node:crypto'
import { asProviderError, isTooLittle, refusalIn } from '../outside/card-payments.ts'
import { RequestError } from '../server/errors.ts'
import { httpFunction } from '../server/http-function.ts'
import { mustWorkFor } from '../server/must-work-for.ts'

export default httpFunction('try-card-key', async ({ local_id, key }, caller, { db, payments, settings }) => {
  await mustWorkFor(db, caller, local_id, 'Manager')
  await db.as(caller, query => query('select access.must_own($1::text::uuid)', [local_id]))
  const [{ may, currency }] = await db.withAllRights(query =>
    query<{ may: boolean; currency: string }>(
      `select private.may_try('clave de tarjetas', $1, 10, '10 minutes') as may,
         coalesce(config_fiscal ->> 'moneda', 'EUR') as currency
       from public.locales where id = $1::text::uuid`,
      [local_id],
    ),
  )
  if (!may) throw new RequestError(429, 'too_often', 'Demasiadas claves seguidas. Espera unos minutos.')
  // whoever stores half a key is told what is wrong with it
  const account = /^[!-~]+$/.test(key) && !key.includes('*') ? payments.accountOf(key) : null
  if (!account) return {}
  const page = `${settings.siteUrl}/admin-panel/index`
  try {
    const { id } = await account.open({
      reference: randomUUID(),
      amount: 10,
      currency,
      title: 'Prueba de la clave',
      paidUrl: page,
      cancelledUrl: page,
    })
    await account.close(id)
  } catch (error) {
    // the key is good: in some currencies it takes more to pay by card
    if (isTooLittle(error)) return {}
    const reason = refusalIn(error, key)
    if (reason) throw new RequestError(400, 'key_refused', `${refusedAs(key)}: «${reason}»`)
    console.error('[clave de tarjetas]', asProviderError(error))
    throw new RequestError(
      502,
      'no_answer',
      'Stripe no contesta, y la clave no se ha podido probar. Inténtalo de nuevo.',
    )
  }
  return {}
})

const refusedAs = (key: string) =>
  key.startsWith('pk_')
    ? 'Esa es la clave publicable. Copia la secreta, que empieza por «sk_». Stripe ha contestado'
    : 'Stripe no acepta esta clave'
