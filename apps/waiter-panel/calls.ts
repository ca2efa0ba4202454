/** Guests who call the waiter: the bell rings when a table calls, and a tap on the table silences it. */
import { backendClient } from '../shared/backend/index.ts'
import { redraw } from '../shared/draw.ts'
import { whileShown } from './data.ts'
import type { Table } from './records.ts'
import { page } from './state.ts'
import { waiterToast } from './toast.ts'

const bell = new Audio()
// it is a quarter of all that the page loads, and the first call may be an hour away
bell.preload = 'none'
bell.src = new URL('./call-bell.wav', import.meta.url).href

/** A table as it reads now: rings when it did not call before. */
export function ringForCall(changed: Pick<Table, 'id' | 'llamada_camarero'>) {
  if (!changed.llamada_camarero || page.tables.find(table => table.id === changed.id)?.llamada_camarero)
    return
  bell.currentTime = 0
  bell.play().catch(() => console.warn('Audio bloqueado. Interactúa con la página.'))
  navigator.vibrate?.([300, 100, 300, 100, 300])
}

/** False when the call could not be silenced: the tap then opens the table all the same. */
export async function silenceCall(table: Table) {
  table.llamada_camarero = false
  redraw()
  const { error } = await whileShown(() =>
    backendClient.from('mesas').update({ llamada_camarero: false }).eq('id', table.id),
  )
  if (!error) return true
  table.llamada_camarero = true
  console.error('Error silencing mesa:', error)
  waiterToast('⚠️ No se pudo silenciar la llamada')
  return false
}
