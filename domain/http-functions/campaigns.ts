/** The back office's requests when it writes to customers. */
import { type Done, takes } from './contract.ts'
import { either, flag, id, list, number, object, optional, orNull, text } from './shapes.ts'

const local_id = id
const maybeText = optional(orNull(text))
const maybeNumber = optional(orNull(number))

/** In kB. Letters take up to three bytes, and quotes in markup two. */
const wholeMail = 700

export const campaigns = {
  /** As its editor holds it. A new campaign has its id from the page: sent again, it is the same one. */
  'save-campaign': takes(
    object({
      id,
      local_id,
      nombre: text,
      tipo: text,
      estado: text,
      email_asunto: text,
      email_html: text,
      trigger_tipo: maybeText,
      trigger_dias: number,
      cooldown_dias: number,
      audiencia_segmentos: list(text, 20),
      discount_enabled: flag,
      discount_type: maybeText,
      discount_value: maybeNumber,
      discount_days: maybeNumber,
      reward_enabled: flag,
      reward_producto_id: optional(orNull(id)),
      reward_producto_nombre: maybeText,
      reward_days: maybeNumber,
      /** When it was last stored, as far as the page knows. */
      actualizado_el: maybeText,
    }),
    wholeMail,
  ).answers<Done>(),

  /** Launches a campaign, or sends one mail to try it out. */
  'send-campaign': takes(
    either(
      object({
        campana_id: id,
        /** Made by the page: the same call again is the same launch. */
        clave: id,
      }),
      object({ test_email: text, local_id, email_asunto: text, email_html: text }),
    ),
    wholeMail,
  ).answers<{
    /** To how many it went, how many are still to come, and how many mails came to nothing. */
    sent: number
    pendientes: number
    fallidos: number
  }>(),

  /** The mail that the restaurant's AI model has written: the message without head and foot. */
  'write-campaign': takes(
    object({
      local_id,
      /** The owner's wishes for the mail, in plain words. */
      peticion: text,
      campana: optional(text),
      descuento: optional(orNull(object({ type: text, value: number, days: number }))),
      /** The name of the dish that everybody gets. */
      regalo: maybeText,
    }),
  ).answers<{
    /** Null when the model names none. */
    asunto: string | null
    html: string
  }>(),

  /** Three campaigns that suit the restaurant's customers, in whatever form its AI model has put them. */
  'suggest-campaigns': takes(object({ local_id })).answers<{
    clientes: number
    sugerencias: Record<string, unknown>[]
  }>(),
}
