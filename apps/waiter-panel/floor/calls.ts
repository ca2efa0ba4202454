/** Guests who call the waiter: the bell rings when a table calls, and a tap on the table silences it. */
import { tables } from '../../shared/dining-room/live.ts'
import type { Table } from '../../shared/dining-room/records.ts'
import { waiterToast } from '../toast.ts'

const bell = new Audio()
// it is a quarter of all that the page loads, and the first call may be an hour away
bell.preload = 'none'
bell.src = new URL('./call-bell.wav', import.meta.url).href
// an iPhone plays later only what a touch has made ready
for (const touch of ['touchend', 'click'])
  addEventListener(touch, () => bell.paused && bell.load(), { capture: true, once: true })

/** A table has changed: rings when it calls and did not call before. */
export function ringForCall(before?: Table, now?: Table) {
  if (!now?.llamada_camarero || before?.llamada_camarero) return
  bell.currentTime = 0
  bell.play().catch(() => console.warn('Audio bloqueado. Interactúa con la página.'))
  navigator.vibrate?.([300, 100, 300, 100, 300])
}

/** False when the call could not be silenced: the tap then opens the table all the same. */
export async function silenceCall({ id }: Table) {
  const { error } = await tables.change(id, () => ({ llamada_camarero: false }))
  if (!error) return true
  console.error('Error silencing mesa:', error)
  waiterToast('⚠️ No se pudo silenciar la llamada')
  return false
}
