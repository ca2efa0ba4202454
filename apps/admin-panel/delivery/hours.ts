/** How long the kitchen takes, and when there is delivery. What is typed lies over what is stored until it is saved. */
import { html, nothing } from 'lit-html'
import {
  changedDay,
  changedWeek,
  type DayChanges,
  preparationTime,
  type Weekday,
  weekdays,
} from '../../../domain/delivery-hours.ts'
import { redraw } from '../../shared/draw.ts'
import { busyLabel, once } from '../../shared/kit/index.ts'
import { showToast } from '../../shared/toast.ts'
import { changeRestaurant, restaurant } from '../restaurant.ts'

let days: Partial<Record<Weekday, DayChanges>> = {}
let minutes: string | null = null

function change(day: Weekday, changes: DayChanges) {
  const before = days[day]
  const turno2 = { ...before?.turno2, ...changes.turno2 }
  days = { ...days, [day]: { ...before, ...changes, turno2 } }
  redraw()
}

export const dcSaveSchedule = () =>
  once('hours', async () => {
    // what is typed meanwhile is not stored yet
    const sent = { days, minutes }
    const isStored = await changeRestaurant(row => ({
      // without hours of its own the delivery keeps those of the services: a new preparation time alone sets none
      horario_reparto: Object.keys(sent.days).length
        ? changedWeek(row.horario_reparto, sent.days)
        : row.horario_reparto,
      tiempo_preparacion_min:
        sent.minutes === null ? row.tiempo_preparacion_min : preparationTime(sent.minutes),
    }))
    if (!isStored) return
    if (days === sent.days) days = {}
    if (minutes === sent.minutes) minutes = null
    showToast('✅ Horario y tiempo de preparación guardados')
  })

export const hoursTab = () => html`
  <form
    class="grid gap-4"
    novalidate
    @submit=${(event: Event) => {
      event.preventDefault()
      dcSaveSchedule()
    }}
  >
    <section class="card gap-3 bg-base-100 p-5 sm:flex-row sm:items-center sm:gap-8">
      <div class="flex-1">
        <h2 class="text-lg font-semibold"><label for="dc-prep-time">Tiempo de preparación</label></h2>
        <p class="max-w-prose text-sm opacity-75">
          Minutos que necesita tu cocina para preparar un pedido. Si un cliente programa la recogida a las 14:00 y este
          valor es 15, el pedido aparece en cocina a las 13:45 y la hora más temprana que puede elegir es la apertura +
          15 min.
        </p>
      </div>
      <label class="input input-lg w-36 shrink-0">
        <input
          id="dc-prep-time"
          type="number"
          inputmode="numeric"
          min="0"
          max="120"
          step="5"
          .value=${minutes ?? String(restaurant.row?.tiempo_preparacion_min ?? 15)}
          @input=${({ target }: Event) => {
            minutes = (target as HTMLInputElement).value
            redraw()
          }}
        />
        <span>min</span>
      </label>
    </section>
    <section class="card bg-base-100 p-5">
      <p class="mb-2 opacity-75">
        Configura el horario de reparto para cada día de la semana${
          restaurant.row?.horario_reparto ? '' : '. Hasta entonces vale el horario de cada servicio.'
        }
      </p>
      <ul class="divide-y divide-base-300">${(Object.keys(weekdays) as Weekday[]).map(dayRow)}</ul>
    </section>
    <button class="btn btn-primary btn-lg justify-self-end max-sm:w-full">
      ${busyLabel('hours', 'Guardar Horario', 'Guardando…')}
    </button>
  </form>`

function dayRow(day: Weekday) {
  const { activo, desde, hasta, turno2 } = changedDay(restaurant.row?.horario_reparto?.[day], days[day])
  const name = weekdays[day]
  return html`<li class="flex flex-wrap items-center gap-x-4 gap-y-2 py-3">
    <label class="flex min-h-11 w-36 items-center gap-3 font-medium">
      <input
        class="toggle toggle-primary"
        type="checkbox"
        role="switch"
        .checked=${activo}
        @change=${({ target }: Event) => change(day, { activo: (target as HTMLInputElement).checked })}
      />
      ${name}
    </label>
    <div class="flex items-center gap-2 ${activo ? '' : 'opacity-60'}">
      ${time(`${name}, desde`, desde, desde => change(day, { desde }))} a
      ${time(`${name}, hasta`, hasta, hasta => change(day, { hasta }))}
    </div>
    <label class="flex min-h-11 items-center gap-2">
      <input
        class="checkbox checkbox-primary rounded-sm"
        type="checkbox"
        aria-label="${name}: + Turno noche"
        .checked=${turno2.activo}
        @change=${({ target }: Event) =>
          change(day, { turno2: { activo: (target as HTMLInputElement).checked } })}
      />
      + Turno noche
    </label>
    ${
      turno2.activo
        ? html`<div class="flex items-center gap-2 ${activo ? '' : 'opacity-60'}">
            <span class="text-sm max-sm:w-full">Turno 2</span>
            ${time(`${name}, turno 2 desde`, turno2.desde, desde => change(day, { turno2: { desde } }))} a
            ${time(`${name}, turno 2 hasta`, turno2.hasta, hasta => change(day, { turno2: { hasta } }))}
          </div>`
        : nothing
    }
  </li>`
}

const time = (words: string, value: string, typed: (value: string) => void) => html`<input
  class="input w-34 text-base tabular-nums"
  type="time"
  aria-label=${words}
  .value=${value}
  @change=${({ target }: Event) => typed((target as HTMLInputElement).value)}
/>`
