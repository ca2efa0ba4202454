/** Opens a demo for a visitor: a restaurant of their own, for a day. Who they are is kept for whoever runs the service. */
import { givePins, openVisitorsDemo } from '../demo/visitors.ts'
import { RequestError } from '../server/errors.ts'
import { httpFunction } from '../server/http-function.ts'
import { emailOf } from '../server/sign-in/requests.ts'
import { text } from './create-free-restaurant.ts'

/**
 * The cheap checks come first and the limit on demos is asked before anything is written, so a
 * refused visitor leaves neither a lead nor a restaurant behind.
 */
export default httpFunction('create-demo-session', async (given, { address = '' }, { db, settings }) => {
  if (!settings.visitorDemos)
    throw new RequestError(403, 'no_demos', 'Este servicio no ofrece demostraciones.')
  const visitor = [text(given.nombre), emailOf(given.email)]
  if (!visitor[0]) throw new RequestError(400, 'no_name', 'Escribe tu nombre.')
  // The database decides by the caller's address, which is an empty text when none is known. A
  // null refusal means go on; otherwise its text is what the visitor reads.
  const [{ refusal }] = await db.withAllRights(query =>
    query<{ refusal: string | null }>('select private.refuse_demo($1) as refusal', [address]),
  )
  if (refusal) throw new RequestError(429, 'too_many_demos', refusal)
  const demo = await db.withAllRights(async query => {
    // Name and email are required by now. The other fields may be missing, and nullif stores them
    // as null instead of as empty text.
    await query(
      `insert into public.demo_leads (nombre, email, telefono, restaurante, localidad)
       values ($1, $2, nullif($3, ''), nullif($4, ''), nullif($5, ''))`,
      [...visitor, text(given.telefono), text(given.restaurante), text(given.localidad)],
    )
    return openVisitorsDemo(query, settings)
  })
  // The PINs need the id of the restaurant, so they follow once the demo has been opened.
  await givePins(db, demo.restaurante.id)
  return demo
})
