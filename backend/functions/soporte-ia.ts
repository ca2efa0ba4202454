/** The support chat: its assistant answers by the guide beside this file, and people do whatever it cannot. */
import { randomUUID } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { longestQuestion } from '../../domain/support-chat.ts'
import type { Ai } from '../outside/ai.ts'
import { trialSupport } from '../outside/ai-trial.ts'
import { RequestError } from '../server/errors.ts'
import { httpFunction } from '../server/http-function.ts'

/**
 * Read once, when the module loads, so a changed guide shows only after the service starts again.
 * The path hangs on this module's own folder, not on the working directory.
 */
const guide = readFileSync(join(import.meta.dirname, 'soporte-ia.md'), 'utf8')

const task = `Eres TarvoBot, el asistente de soporte de Zantivo. Te escriben restaurantes que lo usan y visitantes de la web.
Contesta en español, en pocas frases y sin formato, solo sobre Zantivo y solo con lo que dice esta guía. Si la guía no lo
dice, di que no lo sabes y propón pulsar «Hablar con soporte humano»; hazlo también cuando algo no funcione después de probar
lo que dice la guía. No inventes botones, precios ni plazos. No pidas contraseñas, PIN ni datos de tarjetas.

${guide}`

/**
 * What `access.ask_support` answers about a question. The handler looks at `respuesta` first, then
 * at `ticket`, and at `piensa` and `dicho` only when both of these are null.
 */
interface Asked {
  /** The number of a chat in which people answer. */
  ticket: number | null
  /** The answer of an earlier try. */
  respuesta: { id: string; contenido: string } | null
  piensa: boolean
  dicho: Said[]
}

interface Said {
  autor: string
  contenido: string
}

/**
 * A request with `ticketTipo` goes straight to people. Any other carries a question, which ends in
 * one of four ways: the answer of an earlier try, the number of a chat with people, a new answer,
 * or a handover.
 */
export default httpFunction('soporte-ia', async (asked, caller, { db, ai }) => {
  const { chatId, localId } = asked
  async function handOver(kind: string) {
    const [{ ticket }] = await db.as(caller, query =>
      query<{ ticket: number }>(
        'select access.ask_for_person($1::text::uuid, $2::text::uuid, $3) as ticket',
        [chatId, localId, kind],
      ),
    )
    return { chatId, numero_ticket: ticket }
  }
  if ('ticketTipo' in asked) return handOver(asked.ticketTipo)

  const message = asked.message.trim()
  // Trimming comes first, so a message of blanks alone is refused; one of exactly
  // `longestQuestion` characters still passes.
  if (!message || message.length > longestQuestion)
    throw new RequestError(400, 'no_question', `Escribe un mensaje de hasta ${longestQuestion} letras.`)
  const [{ chat }] = await db.as(caller, query =>
    query<{ chat: Asked }>(
      'select access.ask_support($1::text::uuid, $2::text::uuid, $3::text::uuid, $4) as chat',
      [chatId, localId, asked.id, message],
    ),
  )
  const answered = ({ id, contenido }: NonNullable<Asked['respuesta']>) => ({
    chatId,
    numero_ticket: chat.ticket,
    id,
    message: contenido,
  })
  // Stands before the assistant is asked, so that a repeated question gets the same answer and
  // costs no second call.
  if (chat.respuesta) return answered(chat.respuesta)
  if (chat.ticket !== null) return { chatId, numero_ticket: chat.ticket }
  const words = chat.piensa ? await think(ai, chat.dicho) : null
  // Empty words count like null here: an assistant that returns an empty text also leads to a
  // person.
  if (!words) return handOver('otro')
  return answered(
    await db.withAllRights(async query => {
      await query(
        `select private.store_support_message($1::text::uuid, $2::text::uuid, 'ia', $3, null, $4::text::uuid)`,
        [chatId, randomUUID(), words, asked.id],
      )
      // in a race of one question sent twice the first answer counts
      const [stored] = await query<{ id: string; contenido: string }>(
        'select id::text, contenido from public.soporte_mensajes where responde_a = $1::text::uuid',
        [asked.id],
      )
      return stored
    }),
  )
})

/** Null where the service has no assistant. One that fails says so: the next question may reach it again. */
async function think(ai: Ai, said: Said[]) {
  try {
    // Each author but 'cliente' speaks as the assistant.
    const { text } = await ai.ask({
      restaurant: null,
      task,
      talk: said.map(({ autor, contenido }) => ({
        role: autor === 'cliente' ? 'user' : 'assistant',
        text: contenido,
      })),
      longest: 500,
      trial: () => trialSupport(said.at(-1)?.contenido ?? '', guide),
    })
    return text.slice(0, 2000)
  } catch (error) {
    const { code, message } = error as RequestError
    // Only this code becomes null and so a handover. After any other failure the sentence below is
    // stored and sent like an answer.
    if (code === 'ai_no_key') return null
    console.error('[soporte]', message)
    return 'Ahora mismo no puedo contestar. Prueba dentro de un momento, o pulsa «Hablar con soporte humano».'
  }
}
