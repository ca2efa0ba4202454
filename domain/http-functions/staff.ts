/** Requests of the staff who serve, cook and charge. */
import type { Functions } from '../rows.ts'
import { type Done, takes } from './contract.ts'
import { id, number, object, oneOf, optional, orNull, text, whole } from './shapes.ts'

export const staff = {
  /** `enviado` is false when it was told before, may not be, or mails are only kept. */
  'send-order-ready': takes(object({ comanda_id: id })).answers<{ enviado: boolean }>(),

  /** `email` is where it went. A guest who has left none gets no mail. */
  'send-reservation-confirmation': takes(object({ reserva_id: id })).answers<{
    success?: boolean
    email?: string
    skipped?: boolean
  }>(),

  /** Has the diners' open checkouts looked up at the card provider. */
  'verify-table-payment': takes(object({ local_id: id })).answers<Done>(),

  /**
   * Asks the restaurant's AI model for the kitchen. `error` says what the person can do where it gives no answer; `prueba` is
   * there when the stand-in has answered. Staff need not name their restaurant.
   */
  'ai-proxy': takes(
    object({
      prompt: text,
      local_id: optional(id),
      max_tokens: whole(1, 4000),
      temperature: optional(number),
    }),
    20,
  ).answers<{ text: string; prueba: boolean } | { error: string }>(),

  /**
   * "purchase" charges the card; repeated with the same id it says how that stands. "discard": the cashier saw on the
   * terminal that nothing was charged. "returned": what nobody owed has been given back.
   */
  'mypos-payment': takes(
    object({
      action: oneOf('purchase', 'discard', 'returned'),
      id,
      /** As the database's functions for charging tables take it. */
      payment: optional(object({ p_mesa_id: optional(orNull(id)) })),
    }),
  ).answers<{
    success: boolean
    /** The guest has not paid yet, or the terminal does not answer. */
    pending?: boolean
    /** The card was charged, but the table did not owe it any more. */
    refund?: boolean
    error?: string | null
    authCode?: string | null
    transactionId?: string | null
    simulated?: boolean
    registered?: Functions['rpc_cobrar_lineas']['answer'] | null
  }>(),
}
