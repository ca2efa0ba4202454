/** The talk of diner and assistant since the page was opened. */
import { backendClient } from '../../shared/backend/index.ts'
import { redraw } from '../../shared/draw.ts'
import { once } from '../../shared/kit/busy.ts'
import { page } from '../state.ts'

export interface Said {
  role: 'user' | 'ai'
  text: string
}

/**
 * Grows by `say` alone in this module and is never shortened here; `ask` sends only its tail.
 */
export const talk: Said[] = []

export function say(role: Said['role'], text: string) {
  talk.push({ role, text })
  redraw()
}

/** Questions are asked one at a time, typed or spoken. */
export const ask = (question: string, isSpoken = false) =>
  once('assistant', async () => {
    // Cut before `say` adds the question, which travels as `message` and would otherwise be sent
    // twice. Of 12 entries, a typed question sends the last 10 and a spoken one the last 6.
    const history = talk.slice(isSpoken ? -6 : -10)
    say('user', question)
    const { data, error } = await backendClient.functions.invoke('tarvo-bot-chat-final', {
      message: question,
      history,
      lang: page.language,
      device_id: page.deviceId,
    })
    // Any text wins over the error cases below, each of which answers as the assistant, so a
    // failed question still gets a reply in the talk.
    if (data?.text) return say('ai', data.isFreeModel ? data.text + freeModelNote : data.text)
    const why = error?.message
    if (isSpoken) return say('ai', why ? `**Error de conexión:** ${why}\n\n${lost}` : lapse)
    if (error?.code === 'network') return say('ai', `Error de conexión: ${why || 'intenta de nuevo'}`)
    if (error) return say('ai', `Lo siento, tuve un problema: ${why || 'Error desconocido'}`)
    say('ai', why || 'Lo siento, no he podido procesar tu solicitud adecuadamente.')
  })

const freeModelNote = '\n\n---\n*IA gratuita: las respuestas pueden no ser 100% precisas.*'
const lapse = 'Lo siento, he tenido un pequeño lapsus. ¿Podrías repetirme eso?'
const lost =
  'TarvoBot tiene problemas para contactar con la cocina. Por favor, asegúrate de estar usando la URL correcta con el token de mesa.'

/**
 * Computed at each call from the current products: active ones that can be ordered outside a set
 * menu.
 */
export const orderedAlone = () => page.products.filter(({ activo, solo_menus }) => activo && !solo_menus)
