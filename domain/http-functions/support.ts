/** Requests to support from restaurants and visitors of the public site. */
import { takes } from './contract.ts'
import { either, flag, id, object, oneOf, orNull, text } from './shapes.ts'

/** The page makes the id of its chat. `localId` is null for a visitor. */
const chat = { chatId: id, localId: orNull(id) }

export const support = {
  /**
   * A message, which is stored once however often it is sent, or the wish for a person. `message` is the assistant's answer, `id`
   * that of its message; there is none where people answer. `numero_ticket` says that they do.
   */
  'soporte-ia': takes(
    either(
      object({ ...chat, id, message: text }),
      object({ ...chat, requestHuman: flag, ticketTipo: oneOf('averia', 'duda') }),
    ),
    5,
  ).answers<{ chatId: string; numero_ticket: number | null; id?: string; message?: string }>(),
}
