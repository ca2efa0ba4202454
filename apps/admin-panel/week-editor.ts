/** A week's opening hours within a form. */
import { html, nothing } from 'lit-html'
import {
  type DayValues,
  dayIn,
  type Timetable,
  type Weekday,
  type WeekValues,
  weekdays,
} from '../../domain/week-hours.ts'
import { isHalfTyped, note, tie } from '../shared/kit/fields.ts'
import { change, type Form } from '../shared/kit/index.ts'

interface Look {
  /** Words beside the box of the second shift. */
  second: string
  /** Times that do not count now stay in sight: those of a closed day, or those of a second shift that is off. */
  keeps?: 'closed' | 'second'
}

export const weekEditor = <Name extends Timetable>(
  form: Form<WeekValues<Name>>,
  name: Name,
  look: Look,
) => html`
  <ul class="divide-y divide-base-300">
    ${(Object.keys(weekdays) as Weekday[]).map(day => dayRow(form as Form<AnyWeek>, name, day, look))}
  </ul>`

type AnyWeek = Record<string, string | boolean>

function dayRow(form: Form<AnyWeek>, name: Timetable, day: Weekday, { second: box, keeps }: Look) {
  const now = dayIn(form.values, name, day)
  const label = weekdays[day]
  const set = (part: keyof DayValues) => (value: string | boolean) =>
    change(form, `${name}.${day}.${part}`, value)
  const time = (part: 'from' | 'to' | 'from2' | 'to2', words: string, isOff = false) => {
    const tied = tie(form, `${name}.${day}.${part}`, { label })
    return html`<div>
      <input
        id=${tied.id}
        class="input w-34 max-sm:w-33 text-base tabular-nums ${tied.wrong ? 'input-error' : ''}"
        type="time"
        aria-label="${label}, ${words}"
        aria-invalid=${Boolean(tied.wrong)}
        aria-describedby=${tied.note}
        .value=${now[part]}
        ?disabled=${isOff}
        @change=${({ target }: Event) => isHalfTyped(target) || set(part)((target as HTMLInputElement).value)}
      />
      ${note(tied.id, tied.wrong)}
    </div>`
  }
  const check = (part: 'open' | 'second', { words, look }: { words: string; look: string }) => html`<input
    class=${look}
    type="checkbox"
    role=${part === 'open' ? 'switch' : nothing}
    aria-label=${words}
    .checked=${now[part]}
    @change=${({ target }: Event) => set(part)((target as HTMLInputElement).checked)}
  />`
  const isShown = now.open || keeps === 'closed'
  const dimmed = now.open ? '' : 'opacity-60'
  return html`<li class="flex flex-wrap items-center gap-x-4 gap-y-2 py-3">
    <label class="flex min-h-11 w-36 items-center gap-3 font-medium max-sm:-order-2">
      ${check('open', { words: label, look: 'toggle toggle-primary' })} ${label}
    </label>
    ${
      isShown
        ? html`<div class="flex flex-wrap items-center gap-2 max-sm:gap-1 ${dimmed}">
              ${time('from', 'desde')} a ${time('to', 'hasta')}
            </div>
            <label class="flex min-h-11 items-center gap-2 max-sm:-order-1">
              ${check('second', { words: `${label}: ${box}`, look: 'checkbox checkbox-primary rounded-sm' })} ${box}
            </label>`
        : html`<span class="opacity-75">Cerrado</span>`
    }
    ${
      isShown && (now.second || keeps === 'second')
        ? html`<div class="flex flex-wrap items-center gap-2 ${now.second ? dimmed : 'opacity-60 max-sm:hidden'}">
            ${time('from2', 'turno 2 desde', !now.second)} a ${time('to2', 'turno 2 hasta', !now.second)}
          </div>`
        : nothing
    }
  </li>`
}
