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
    change(form, 'fecha', '')
    change(form, 'hora', next)
  }
  const chip = (words: string, next: string) => html`<button
    class="btn h-12 flex-1 px-1 ${hora === next && !fecha ? 'btn-neutral' : ''}"
    aria-pressed=${hora === next && !fecha}
    @click=${() => set(next)}
  >${words}</button>`
  const typed = (name: 'fecha' | 'hora', type: string, value: string, words: string) => html`<input
    class="input h-12 min-w-0 flex-1 text-base"
    type=${type}
    aria-label=${words}
    .value=${value}
    @change=${({ target }: Event) => change(form, name, (target as HTMLInputElement).value)}
  />`
  const day = pickUpTime(form.values)?.slice(0, 10)
  return html`<div class="grid gap-1.5" role="group" aria-label="Para cuándo">
    <span class="text-sm font-medium">Para cuándo</span>
    <div class="flex gap-1">
      ${chip('Ahora', '')} ${soon.map(minutes => chip(minutes === 60 ? '1 h' : `${minutes} min`, inFiveMinutes(minutes)))}
    </div>
    <div class="flex gap-1">
      ${typed('hora', 'time', hora, 'Hora')} ${hora ? typed('fecha', 'date', day ?? '', 'Día') : nothing}
    </div>
  </div>`
}

/** Rounded up to a time that people say. */
function inFiveMinutes(minutes: number) {
  const past = Number(wallClock().time.slice(3)) % 5
  return wallClock(minutes + (past ? 5 - past : 0)).time
}
