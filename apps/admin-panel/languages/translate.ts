/** Has the menu translated into the languages that the restaurant offers, while people go on working. */
import { backendClient } from '../../shared/backend/index.ts'
import { redraw } from '../../shared/draw.ts'
import { oneAtATime } from '../../shared/one-at-a-time.ts'
import { showToast } from '../../shared/toast.ts'
import { restaurant } from '../restaurant.ts'
import { page } from '../state.ts'

const translate = (target_lang: string) =>
  backendClient.functions.invoke('translate-carta', { local_id: page.adminLocalId, target_lang })

// ---------------------------------------------------------------- a whole language

/** The languages that are being translated now, and how many texts are done. */
export const runs = new Map<string, number>()
/** How many texts each language still lacks, as far as is known. */
export let untranslated: Record<string, number> = {}

export async function loadUntranslated() {
  const { data } = await backendClient.rpc('carta_por_traducir', { p_local_id: page.adminLocalId })
  if (data) untranslated = data
  redraw()
}

const mostCalls = 30
const mostFailures = 4
/** A second try does not help until a person has done something about it. */
const hopeless = /^(ai_no_key|ai_key_refused|ai_no_credit|ai_refused|42501)$/

/** Translates until nothing is left. What it has not done by the time that the page is closed can be taken up again. */
export async function translateCartaLoop(code: string) {
  if (runs.has(code)) return
  runs.set(code, 0)
  redraw()
  try {
    await translateAll(code)
  } finally {
    runs.delete(code)
    redraw()
  }
}

async function translateAll(code: string) {
  const name = code.toUpperCase()
  let failures = 0
  let done = 0
  for (let call = 0; call < mostCalls; call++) {
    // switched off meanwhile: nobody pays for the rest
    if (!restaurant.row?.idiomas_carta.includes(code)) return
    const { data, error } = await translate(code)
    if (data) {
      failures = 0
      const count = Object.values(data.traducidos).reduce((sum, rows) => sum + rows, 0)
      done += count
      runs.set(code, done)
      untranslated = { ...untranslated, [code]: data.quedan }
      redraw()
      if (data.quedan) continue
      if (done) showToast(`✓ Carta traducida a ${name} (${done} elementos).`, 'success', 4500)
      return
    }
    failures++
    if (failures === mostFailures || hopeless.test(error.code))
      return showToast(`Error al traducir a ${name}: ${error.message}`, 'error', 5000)
    await new Promise(resolve => setTimeout(resolve, 2000))
  }
  showToast(`Tope de intentos alcanzado para ${name}. Reactiva el idioma si quedan platos.`, 'warning', 5000)
}

// ---------------------------------------------------------------- after a change

/** After a change of the menu: translates some of what it lacks in each language. Nobody waits for it. */
export async function _autoTranslateCarta() {
  if (!page.adminLocalId) return
  const { data, error } = await backendClient
    .from('locales')
    .select('idiomas_carta')
    .eq('id', page.adminLocalId)
    .single()
  if (error) return console.warn('[Auto-translate setup]', error.message)
  // a whole run takes in what is new by itself
  for (const code of data.idiomas_carta) if (code !== 'es' && !runs.has(code)) someOf(code)()
}

const shortRuns = new Map<string, () => Promise<void>>()

/** Several changes in a row do not pay for the same texts twice. */
function someOf(code: string) {
  const run =
    shortRuns.get(code) ??
    oneAtATime(async () => {
      const { error } = await translate(code)
      if (error) console.warn('[Auto-translate]', code, error.message)
    })
  shortRuns.set(code, run)
  return run
}
