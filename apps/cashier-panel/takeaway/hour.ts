/** When the order is wanted: now, or at an hour of the restaurant's clock. */
import { html, nothing } from 'lit-html'
import { change, type Form } from '../../shared/kit/index.ts'
import { wallClock } from './delivery.ts'
import type { Typed } from './entry.ts'
import { pickUpTime } from './order.ts'

const soon = [30, 45, 60]

export function hourFields(form: Form<Typed>) {
  const { fecha, hora } = form.values
  const set = (next: string) => {
    change(form, 'fecha', dayOf(next))
    change(form, 'hora', next)
  }
  // another day that was chosen stays when the hour is corrected
  const correct = (next: string) => (fecha > dayOf(hora) && next ? change(form, 'hora', next) : set(next))
  const chip = (words: string, next: string) => html`<button
    class="btn h-12 flex-1 px-1 ${hora === next && fecha === dayOf(next) ? 'btn-neutral' : ''}"
    aria-pressed=${hora === next && fecha === dayOf(next)}
    @click=${() => set(next)}
  >${words}</button>`
  const typed = (type: string, value: string, words: string, use: (value: string) => void) => html`<input
    class="input h-12 min-w-0 flex-1 text-base"
    type=${type}
    aria-label=${words}
    .value=${value}
    @change=${({ target }: Event) => use((target as HTMLInputElement).value)}
  />`
  return html`<div class="grid gap-1.5" role="group" aria-label="Para cuándo">
    <span class="text-sm font-medium">Para cuándo</span>
    <div class="flex gap-1">
      ${chip('Ahora', '')} ${soon.map(minutes => chip(minutes === 60 ? '1 h' : `${minutes} min`, inFiveMinutes(minutes)))}
    </div>
    <div class="flex gap-1">
      ${typed('time', hora, 'Hora', correct)} ${hora ? typed('date', fecha, 'Día', day => change(form, 'fecha', day)) : nothing}
    </div>
  </div>`
}

/** The day stays with the hour: whoever goes on with the order tomorrow does not mean tomorrow's. */
const dayOf = (hora: string) => pickUpTime({ fecha: '', hora })?.slice(0, 10) ?? ''

/** Rounded up to a time that people say. */
function inFiveMinutes(minutes: number) {
  const past = Number(wallClock().time.slice(3)) % 5
  return wallClock(minutes + (past ? 5 - past : 0)).time
}
