/** Sends the mails of the campaigns, also after a start of the service. The database gives each mail to one process, once. */
import { campaignMail, fillIn, type Sending } from '../../domain/campaigns.ts'
import { plainName } from '../../domain/plain-name.ts'
import { failureOf, type Mail, type Mailer } from '../outside/mail.ts'
import { aside } from '../server/aside/index.ts'
import type { Database } from '../server/database/index.ts'
import { RequestError } from '../server/errors.ts'
import type { Settings } from '../server/settings.ts'
import type { Job } from './run.ts'

interface Waiting {
  id: string
  email: string
  nombre: string | null
  restaurante: string
  /** The address for answers. */
  responde_a: string | null
  asunto: string
  html: string
  descuento: string | null
  regalo: string | null
  /** Takes its reader off the list. */
  salida: string
}

const outcomes = { refused: 'rechazado', later: 'pendiente', unknown: 'interrumpido' }

export const campaignMails = (db: Database, mail: Mailer, settings: Settings): Job => ({
  name: 'emails de campañas',
  every: 1000,
  due: 'private.restaurants_with_due_mails()',
  together: 2,
  async work(restaurant) {
    const mails = await db.withAllRights(query =>
      query<Waiting>(
        `select id::text, email, nombre, restaurante, responde_a, asunto, html, descuento, regalo, salida::text
         from private.take_campaign_mails($1::text::uuid, 5, ${!mail.isKept})`,
        [restaurant],
      ),
    )
    const sent = await Promise.allSettled(mails.map(waiting => send(db, mail, waiting, settings.siteUrl)))
    const failed = sent.find(({ status }) => status === 'rejected')
    if (failed) throw (failed as PromiseRejectedResult).reason
    return mails.length > 0
  },
})

/** Notes what became of the mail. Fails when the mail server takes none now: a retry comes later. */
async function send(db: Database, mail: Mailer, waiting: Waiting, site: string) {
  const failure = await mailFor(waiting, site)
    .then(written => mail.send({ ...written, replyTo: waiting.responde_a }))
    .then(() => null, failureOf)
  await db.withAllRights(query =>
    query('select private.campaign_mail_done($1::text::uuid, $2)', [
      waiting.id,
      failure ? outcomes[failure] : 'enviado',
    ]),
  )
  // the mail server's own words may hold the customer's address
  if (failure === 'later')
    throw new RequestError(503, 'no_mail', 'El servidor de correo no acepta emails ahora.')
}

function mailFor(waiting: Waiting, site: string) {
  const { id, email, nombre, restaurante, asunto, html, descuento, regalo, salida } = waiting
  // its owner chose the restaurant's name, and strangers their own
  const sending = {
    subject: asunto,
    body: html,
    reader: { name: plainName(nombre, 'cliente'), discount: descuento, gift: regalo },
    restaurant: plainName(restaurante),
    wayOut: `${site}/baja?c=${salida}`,
    seen: `${site}/correo/${id}.gif`,
  }
  return mailTo(email, sending, site, `${site}/correo/baja/${salida}`)
}

/** `button` is the address behind the way out that mail programs show themselves. */
export async function mailTo(to: string, sending: Sending, site: string, button?: string): Promise<Mail> {
  const { subject, body, reader, restaurant } = sending
  // pictures that are kept here have no site in their address
  const whole = body.replace(/ (src|href)="\/(?!\/)/g, ` $1="${site}/`)
  const html = campaignMail({ ...sending, body: whole })
  return {
    to,
    subject: fillIn(subject, reader).replace(/\s+/g, ' ').trim(),
    text: await aside(null, 'asPlainText', html),
    campaign: { from: restaurant, html, wayOut: button },
  }
}
