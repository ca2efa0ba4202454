/** Guests who call the waiter: the chime, and a notice that names the table. */
import { html, nothing } from 'lit-html'
import { tableLabel } from '../../../domain/tables.ts'
import { tables } from '../../shared/dining-room/live.ts'
import type { Table } from '../../shared/dining-room/records.ts'
import { redraw } from '../../shared/draw.ts'
import { iconButton } from '../../shared/icon.ts'
import { topDialog } from '../../shared/kit/index.ts'
import { playChime } from '../chime.ts'
import { mostrarNotificacion } from '../notice.ts'
import { switchSalon } from './rooms.ts'

/** Tables whose call has been announced lately, with what ends their notice. */
const announced = new Map<string, ReturnType<typeof setTimeout>>()
const shownFor = 15_000

/** A table has changed: rings when it calls and did not call before. */
export function ringForCall(before?: Table, now?: Table) {
  if (!now?.llamada_camarero || before?.llamada_camarero) return
  playChime(0, 0.5, 1)
  // an open dialog hides the notice, and so does a table's panel that takes the place of the floor
  if (topDialog() || document.getElementById('salon-view')?.offsetParent === null)
    mostrarNotificacion(`🔔 Llamada de mesa: Mesa ${tableLabel(now)}`, 'warning', 6000)
  dismiss(now.id)
  announced.set(
    now.id,
    setTimeout(() => dismiss(now.id), shownFor),
  )
}

function dismiss(id: string) {
  clearTimeout(announced.get(id))
  announced.delete(id)
  redraw()
}

/** A notice goes with its call, whoever has answered it. */
export const callNotices = () => {
  const calling = [...announced.keys()]
    .flatMap(id => tables.get(id) ?? [])
    .filter(table => table.llamada_camarero)
  if (!calling.length) return nothing
  return html`<div class="absolute right-3 bottom-3 z-10 grid gap-2">
    ${calling.map(
      table => html`<div class="flex items-center gap-3 rounded-box bg-warning py-2 pr-1 pl-4 text-warning-content shadow-lg" role="alert">
        <button class="flex items-center gap-3 text-left leading-tight" @click=${() => switchSalon(table.salon_id)}>
          <span class="bell-swing text-2xl" aria-hidden="true">🔔</span>
          <span>Llamada de mesa<b class="block font-display text-2xl">Mesa ${tableLabel(table)}</b></span>
        </button>
        ${iconButton('close', 'Cerrar', () => dismiss(table.id))}
      </div>`,
    )}
  </div>`
}
