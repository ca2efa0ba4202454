/** Questions that are spoken. Some browsers cannot hear. */
import { redraw } from '../../shared/draw.ts'
import { ask } from './talk.ts'

interface Recognizer extends EventTarget {
  lang: string
  start(): void
  stop(): void
}
type Heard = Event & { results: { transcript: string }[][] }

const globals = globalThis as { [name: string]: unknown }
/**
 * Some browsers have the recognizer only under the prefixed name; with neither, this is undefined
 * and `canHear` is false.
 */
const Hearing = (globals.SpeechRecognition ?? globals.webkitSpeechRecognition) as
  | (new () => Recognizer)
  | undefined

export const canHear = Hearing !== undefined

let recognizer: Recognizer | undefined
let listening = false
export const isListening = () => listening

function turn(on: boolean) {
  listening = on
  redraw()
}

/** A second tap ends it. */
export function toggleVoice() {
  if (!Hearing) return
  // Made at the first tap and used again, so its listeners are attached once.
  recognizer ??= newRecognizer(Hearing)
  // `listening` is not changed here: the recognizer's "end" event turns it off.
  if (listening) return recognizer.stop()
  recognizer.start()
  turn(true)
}

function newRecognizer(Hears: new () => Recognizer) {
  const made = new Hears()
  made.lang = navigator.language || 'es-ES'
  made.addEventListener('result', event => {
    // Takes the first wording of the first result; silence or blanks ask nothing.
    const question = (event as Heard).results[0]?.[0]?.transcript.trim()
    if (question) ask(question, true)
  })
  made.addEventListener('end', () => turn(false))
  made.addEventListener('error', event => {
    console.error('Speech recognition:', event)
    turn(false)
  })
  return made
}
