/** Launches a manual campaign, or sends one mail of it to try it out. */
import { setTimeout as pause } from 'node:timers/promises'
import { sampleReader } from '../../domain/campaigns.ts'
import type { AnswerOf, BodyOf } from '../../domain/http-functions/index.ts'
import { mailTo } from '../jobs/campaign-mails.ts'
import { aside } from '../server/aside/index.ts'
import type { Caller, Database } from '../server/database/index.ts'
import { RequestError } from '../server/errors.ts'
import type { Ground } from '../server/ground.ts'
import { httpFunction } from '../server/http-function.ts'
import { mustWorkFor } from '../server/must-work-for.ts'
import { sendForRestaurant } from '../server/restaurant-mails.ts'
import { emailOf } from '../server/sign-in/requests.ts'

/**
 * Only a trial carries `test_email`, so its presence chooses the path and also narrows the type
 * for each of the two functions.
 */
export default httpFunction('send-campaign', (asked, caller, ground) =>
  'test_email' in asked ? test(asked, caller, ground) : launch(asked, caller, ground),
)

type Asked = BodyOf<'send-campaign'>
type Test = Extract<Asked, { test_email: string }>
type Launch = Exclude<Asked, Test>

// ---------------------------------------------------------------- to everybody

/** How long the page waits for the last mail. The others go on by themselves. */
const patience = 15_000

/**
 * Checks the caller, starts the launch in the database and then only watches it. The key `clave`
 * names this launch: asking again with the same one reports on it and sends nothing twice.
 */
async function launch({ campana_id, clave }: Launch, caller: Caller, { db, mail }: Ground) {
  await db.as(caller, query =>
    query(
      `select access.must_work_for((select local_id from public.campanas where id = $1::text::uuid), 'Manager')`,
      [campana_id],
    ),
  )
  // Mails that are merely kept reach nobody, so then the restaurant need not be known.
  if (!mail.isKept) await mustBeKnown(db, campana_id, caller)
  await db.withAllRights(query =>
    query('select private.launch_campaign($1::text::uuid, $2::text::uuid)', [campana_id, clave]),
  )
  const end = Date.now() + patience
  // Reads the counts at least once and then about every 300 ms until nothing is waiting or 15
  // seconds have passed. A launch without recipients returns zeros at once. After the time is up
  // the answer still has `pendientes` above zero. Mails being sent at that moment count as pending
  // too.
  for (;;) {
    const [progress] = await db.withAllRights(query =>
      query<AnswerOf<'send-campaign'>>(
        `select (count(*) filter (where estado = 'enviado'))::int as sent,
           (count(*) filter (where estado in ('pendiente', 'enviando')))::int as pendientes,
           (count(*) filter (where estado in ('rechazado', 'interrumpido')))::int as fallidos
         from public.envios_campana where campana_id = $1::text::uuid and lanzamiento = $2::text::uuid`,
        [campana_id, clave],
      ),
    )
    if (!progress.pendientes || Date.now() > end) return progress
    await pause(300)
  }
}

/** An unknown restaurant's mails would wait. */
async function mustBeKnown(db: Database, campaign: string, { claims }: Caller) {
  // The database answers with the reason for a refusal, or null when the restaurant may send. A
  // caller without a session is passed on as null.
  const [{ refusal }] = await db.withAllRights(query =>
    query<{ refusal: string | null }>(
      `select private.no_own_words(l, $2::text::uuid) as refusal from public.locales l
       where id = (select local_id from public.campanas where id = $1::text::uuid)`,
      [campaign, (claims.session as string) ?? null],
    ),
  )
  if (refusal) throw new RequestError(403, 'mail_refused', refusal)
}

// ---------------------------------------------------------------- to one address

/** Sends a trial mail with sample codes, worth nothing. */
async function test(asked: Test, caller: Caller, ground: Ground) {
  const { db, settings } = ground
  await mustWorkFor(db, caller, asked.local_id, 'Manager')
  const to = emailOf(asked.test_email)
  // The cut comes before the mark is added, so a subject can reach 329 characters: 320 and the 9
  // of "[PRUEBA] ".
  const given = asked.email_asunto.trim().slice(0, 320)
  // whoever gets it sees what it is, whatever program has sent it
  const subject = given.startsWith('[PRUEBA]') ? given : `[PRUEBA] ${given}`
  const body = await aside(caller, 'cleanMail', asked.email_html)
  // Asked after cleaning, because a body that held only forbidden markup can come out empty.
  if (!given || !body) throw new RequestError(400, 'empty', 'Escribe asunto y contenido primero')
  const site = settings.siteUrl
  // The mail is built in the callback, since the restaurant's name is known only there. Its way
  // out is the bare page without a token, so a trial cannot take anybody off the list.
  await sendForRestaurant(
    ground,
    { restaurant: asked.local_id, kind: 'campaign test', to, caller },
    ({ name }) =>
      mailTo(to, { subject, body, reader: sampleReader, restaurant: name, wayOut: `${site}/baja` }, site),
  )
  // The same shape as a finished launch, so the page reads both answers alike.
  return { sent: 1, pendientes: 0, fallidos: 0 }
}
