/** Gives an owner another restaurant, with the master PIN that the page has made for it. */
import { countryOf } from '../../domain/countries.ts'
import { countryOfZone } from '../../domain/country-clocks.ts'
import { RequestError } from '../server/errors.ts'
import { httpFunction } from '../server/http-function.ts'
import { firstSettings, mailMasterPin, text, timeZone } from './create-free-restaurant.ts'

export default httpFunction('create-further-restaurant', async (given, { claims }, ground) => {
  if (!claims.session) throw new RequestError(401, 'signed_out', 'Inicia sesión para crear un restaurante.')
  const nombre = text(given.nombre)
  if (!nombre) throw new RequestError(400, '22023', 'El nombre es obligatorio.')
  const { id, pin } = given
  // The PIN is matched as text, so 0420 passes and keeps its leading zero; a number would lose it.
  if (!/^\d{4}$/.test(pin)) throw new RequestError(400, '22023', 'El PIN debe tener cuatro cifras.')
  const zone = timeZone(given.zona_horaria)
  // This runs with all rights, so the caller's session goes along as the first parameter to say
  // who is asking. The mail address comes back from the database and not from the request.
  const [owner] = await ground.db.withAllRights(query =>
    query<{ email: string; confirmed_at: Date | null; is_demo: boolean }>(
      `select email, confirmed_at, exists (select from public.locales where auth_user_id = o.id and es_demo) as is_demo
       from private.further_restaurant($1::text::uuid, $2::text::uuid, $3, $4, $5::text::jsonb, $6) o`,
      [
        claims.session as string,
        id,
        nombre,
        zone,
        JSON.stringify(firstSettings(countryOfZone(zone) ?? countryOf(null))),
        pin,
      ],
    ),
  )
  // nobody reads the mails of the demo's owner
  if (owner.is_demo) return { pin_enviado: false }
  // While the owner's address is unconfirmed, the name that the caller typed is not handed to the
  // mailer. The page learns from pin_enviado whether to expect a mail.
  return { pin_enviado: await mailMasterPin(owner.email, pin, ground, owner.confirmed_at ? nombre : '') }
})
