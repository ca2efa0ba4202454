/**
 * Sends the mails of the campaigns, also after a start of the service. Every process looks; the database gives each mail to one
 * of them, once.
 */
import { setTimeout as pause } from 'node:timers/promises'
import { campaignMail, fillIn, type Sending } from '../../domain/campaigns.ts'
import { plainName } from '../../domain/plain-name.ts'
import { aside } from '../server/aside/index.ts'
import type { Database } from '../server/database/index.ts'
import { asTold } from '../server/errors.ts'
import type { Settings } from '../server/settings.ts'
import { failureOf, type Mail, type Mailer } from './mail.ts'

interface Waiting {
  id: string
  email: string
  nombre: string | null
  restaurante: string
  asunto: string
  html: string
  descuento: string | null
  regalo: string | null
  /** Takes its reader off the list. */
  salida: string
}

export type CampaignMails = ReturnType<typeof sendCampaigns>

/** Mails that are with the mail server at a time. */
const together = 5
/** Until somebody looks again whether there are any. */
const quiet = 10_000
/** A mail server that takes none is left alone for a while. */
const patience = 60_000

const outcomes = { refused: 'rechazado', later: 'pendiente', unknown: 'interrumpido' }

export function sendCampaigns(db: Database, mail: Mailer, settings: Settings) {
  const closing = new AbortController()
  let waking = new AbortController()

  /** Answers whether the mail server took it, or could have. */
  async function send(waiting: Waiting) {
    let outcome = 'enviado'
    try {
      await mail.send(await mailFor(waiting, settings.siteUrl))
    } catch (error) {
      outcome = outcomes[failureOf(error)]
      // its words may hold the customer's address
      console.error('[campañas]', outcome, (error as { responseCode?: number }).responseCode ?? '')
    }
    await db.withAllRights(query =>
      query('select private.campaign_mail_done($1::text::uuid, $2)', [waiting.id, outcome]),
    )
    return outcome !== 'pendiente'
  }

  /** How long to wait for the next ones. */
  async function sendNext() {
    const mails = await db.withAllRights(query =>
      query<Waiting>(
        `select id::text, email, nombre, restaurante, asunto, html, descuento, regalo, salida::text
         from private.take_campaign_mails(${together}, ${!mail.isKept})`,
      ),
    )
    const taken = await Promise.all(mails.map(send))
    if (taken.includes(false)) return patience
    return mails.length ? 0 : quiet
  }

  async function work() {
    while (!closing.signal.aborted) {
      const wait = await sendNext().catch(error => {
        if (!closing.signal.aborted) console.error('[campañas]', asTold(error))
        return quiet
      })
      if (!wait) continue
      await pause(wait, undefined, {
        ref: false,
        signal: AbortSignal.any([closing.signal, waking.signal]),
      }).catch(() => {})
      waking = new AbortController()
    }
  }
  const working = work()

  return {
    /** There is something to send. */
    wake: () => waking.abort(),
    /** What is with the mail server gets its answer first, or nobody would know what became of it. */
    async close() {
      closing.abort()
      await Promise.race([working, pause(8000, undefined, { ref: false })])
    },
  }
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
