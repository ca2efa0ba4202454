/** Makes the link with which a restaurant pays the service for being set up. */
import { createHash } from 'node:crypto'
import { asProviderError, refusalIn } from '../outside/card-payments.ts'
import { RequestError } from '../server/errors.ts'
import { httpFunction } from '../server/http-function.ts'
import { mustOperate } from '../server/operators.ts'

/** Where nothing else was agreed. */
const usualPrice = 250

export default httpFunction(
  'create-setup-payment',
  async ({ localId }, caller, { db, payments, settings }) => {
    // Comes first, so that whoever is no operator learns nothing about the restaurant and causes
    // no request to the provider.
    await mustOperate(db, caller)
    // The left join keeps a restaurant that has no job: `job` and `agreed` are then null. Of
    // several jobs the latest that was not rejected counts.
    const [restaurant] = await db.withAllRights(query =>
      query<{ nombre: string; job: string | null; agreed: number | null }>(
        `select nombre, job.id::text as job, precio_cobrado::float as agreed
         from private.customers c left join lateral (select * from comercial_setups
           where local_id = c.id and estado <> 'rechazado' order by fecha_asignado desc limit 1) job on true
         where c.id = $1::text::uuid and eliminado_el is null`,
        [localId],
      ),
    )
    if (!restaurant) throw new RequestError(404, 'not_found', 'Este restaurante ya no existe.')
    // Zero and null differ here: null becomes 250, while an agreed 0 stays 0 and is refused on the
    // next line. With || a free set-up would be charged.
    const amount = restaurant.agreed ?? usualPrice
    if (!amount) throw new RequestError(409, 'free', 'Su puesta en marcha es gratis: no hay nada que cobrar.')
    const account = payments.accountOf(settings.stripeKey, true)
    if (!account)
      throw new RequestError(409, 'no_account', 'falta el ajuste STRIPE_KEY, la cuenta en la que se cobra.')
    // idempotent: of two links, as two operators have asked, both might be paid
    const wanted = JSON.stringify([localId, restaurant])
    // The reference is a hash of the restaurant's id and name, the job and the agreed price.
    // Asking twice gives the same one; a new job gives another, so its price is not mistaken for a
    // repeat of the old request.
    const url = await account
      .link({
        reference: createHash('sha256').update(wanted).digest('hex'),
        amount,
        currency: 'EUR',
        title: `Puesta en marcha de ${restaurant.nombre}`,
        paidUrl: `${settings.siteUrl}/pago-recibido`,
      })
      .catch(error => {
        // The log gets the provider's error, the operator the reason that could be read from it,
        // if there was one. Either way the answer is a 502.
        console.error('[puesta en marcha]', asProviderError(error))
        const reason = refusalIn(error, settings.stripeKey)
        throw new RequestError(
          502,
          'no_link',
          reason
            ? `el proveedor de pagos no lo acepta: «${reason}»`
            : 'el proveedor de pagos no ha respondido. Inténtalo de nuevo.',
        )
      })
    return { url }
  },
)
