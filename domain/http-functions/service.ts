/** Requests of the service's operators about a restaurant. */
import { takes } from './contract.ts'
import { id, object, optional, text } from './shapes.ts'

export const service = {
  /** A link with which the restaurant pays for being set up, once. What it costs says the database, and what it is called. */
  'create-setup-payment': takes(
    object({ localId: id, email: optional(text), restaurantName: optional(text) }),
  ).answers<{ url: string }>(),

  /**
   * Mails the owner's account a link with which to choose a new password. `enviado` is false without a mail server. Where no mail
   * can go the refusal says why.
   */
  'reset-local-password': takes(object({ local_id: id })).answers<{
    ok: boolean
    local_nombre: string
    local_email: string
    enviado: boolean
  }>(),
}
