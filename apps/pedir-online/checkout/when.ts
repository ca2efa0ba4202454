/** When the order is wanted: as soon as possible, or on one of the next days. */
import { html, nothing } from 'lit-html'
import { daysOffered, opensAgain, slotsOf, windowOn } from '../../../domain/web-orders.ts'
import { redraw } from '../../shared/draw.ts'
import { saveCart } from '../cart.ts'
import { dayName } from '../day-name.ts'
import { form, now, page, restaurant, service } from '../state.ts'
import { chip } from './chip.ts'

/**
 * Reckoned from now() at each call, so what is offered can change while the page stays open.
 */
const days = () => daysOffered(restaurant(), service(), now())
/**
 * Reads the day from the form, so fechaProgramada has to be settled before the slots mean
 * anything.
 */
const slots = () => slotsOf(windowOn(restaurant(), service(), form.values.fechaProgramada, now()))

/** A day or a time that is no longer offered gives way to the first that is. */
export function settleTime() {
  const { values } = form
  const offered = days()
  // When no day is offered, a scheduled order falls back to as soon as possible. Day and time are
  // emptied with it, so no stale date stays beside 'asap'.
  if (values.franjaHoraria !== 'programada' || !offered.length)
    Object.assign(values, { franjaHoraria: 'asap', fechaProgramada: '', horaProgramada: '' })
  else {
    // The day goes first, because slots() looks it up in the form. An hour chosen before is kept
    // if the settled day offers it too.
    if (!offered.includes(values.fechaProgramada)) values.fechaProgramada = offered[0]
    if (!slots().includes(values.horaProgramada)) values.horaProgramada = slots()[0]
  }
}

/**
 * Makes the handler for a chip. The choice is merged into the form, and settleTime() completes it
 * before it is saved and drawn: «Programar pedido» sets no day itself, yet the first day and time
 * are chosen at once. An old refusal goes, since it may have been about the former time.
 */
const choose = (choice: Partial<typeof form.values>) => () => {
  Object.assign(form.values, choice)
  form.refusal = ''
  settleTime()
  saveCart()
  redraw()
}

export function when(label: string) {
  const { franjaHoraria, fechaProgramada, horaProgramada } = form.values
  // A tap on a day sends an empty time along, so settleTime() picks that day's first slot instead
  // of carrying over the hour of another day.
  const offered = days()
  const isForLater = franjaHoraria === 'programada'
  return html`<section class="grid min-w-0 gap-2">
    <h3 class="font-semibold">${label}</h3>
    <div class="flex flex-wrap gap-2 whitespace-nowrap">
      ${chip('Lo antes posible', !isForLater, choose({ franjaHoraria: 'asap' }), 'grow')}
      ${offered.length ? chip('Programar pedido', isForLater, choose({ franjaHoraria: 'programada' }), 'grow') : nothing}
    </div>
    ${
      offered.length
        ? nothing
        : html`<p class="text-sm">No hay días disponibles para programar (revisa el horario del local).</p>`
    }
    ${
      isForLater
        ? html`
            <h4 class="text-sm font-medium">Elige el día:</h4>
            <div class="-mx-5 flex gap-2 overflow-x-auto px-5 pb-1">
              ${offered.map(day => chip(dayName(day), day === fechaProgramada, choose({ fechaProgramada: day, horaProgramada: '' }), 'min-w-14 shrink-0'))}
            </div>
            <h4 class="text-sm font-medium">Elige la hora:</h4>
            <div class="grid max-h-44 grid-cols-4 gap-2 overflow-y-auto">
              ${slots().map(slot => chip(slot, slot === horaProgramada, choose({ horaProgramada: slot })))}
            </div>`
        : waiting()
    }
  </section>`
}

/** Nobody pays for a dinner now and learns afterwards that it comes tomorrow. */
function waiting() {
  const opens = opensAgain(restaurant(), service(), now())
  // Drawing also writes state: the page notes which day the guest has been told of, or null when
  // opensAgain() finds nothing to tell. This happens only while as soon as possible is chosen.
  page.openingShown = opens?.fecha ?? null
  return opens
    ? html`<p class="text-sm font-medium" role="status">Ahora está cerrado. Lo antes posible es: ${dayName(opens.fecha).toLowerCase()} a las ${opens.hora}.</p>`
    : nothing
}
