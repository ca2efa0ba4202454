/** The section of the settings that stops what customers do on their own: bookings, deliveries, pick-ups. */
import { html, nothing } from 'lit-html'
import {
  type BlockedSlot,
  isBloqueoReservaActive,
  isPausaActive,
  type ServicePause,
  type ServicePauses,
  slotsOf,
  withoutSlot,
} from '../../../domain/service-pauses.ts'
import { hourAndMinutes } from '../../../domain/tickets/texts.ts'
import { momentOf } from '../../../domain/wall-clock.ts'
import { serviceTime } from '../../shared/clock.ts'
import { iconButton } from '../../shared/icon.ts'
import { busyLabel, once } from '../../shared/kit/index.ts'
import { mostrarNotificacion } from '../notice.ts'
import { openBloqueoReservaForm, openPausaServicioForm } from './pause-forms.ts'
import { changePauses, known, loadPausaServicios } from './pauses.ts'

// ---------------------------------------------------------------- handlers

type Service = 'delivery' | 'llevar'

/**
 * Writes a whole new entry, so the old reason and end time go with the pause. The service's key
 * also serves as the key for `once`, and `pausable` hands the same key to busyLabel for the
 * button.
 */
const resume = (service: Service) =>
  tellFailure(service, pauses => ({ ...pauses, [service]: { pausado: false, motivo: '', hasta: null } }))

/**
 * The slot object itself is the key here, so each listed slot has its own. It is taken out of the
 * pauses as stored by now, not out of those on the screen.
 */
const removeBloqueoReserva = (slot: BlockedSlot) => tellFailure(slot, pauses => withoutSlot(pauses, slot))

const tellFailure = (what: unknown, change: (pauses: ServicePauses) => ServicePauses | null) =>
  once(what, async () => {
    // changePauses keeps the answered row in `known` and redraws by itself, so success needs
    // nothing more here and only an error is told.
    const { error } = await changePauses(change)
    if (error) mostrarNotificacion(`❌ No se ha guardado. ${error.message}`, 'error')
  })

// ---------------------------------------------------------------- what is shown

export const pausesSection = () => html`
  <section class="grid content-start gap-3">
    <h3 class="text-lg font-semibold">Pausar servicios</h3>
    <p class="-mt-2 text-sm">Pausa temporal: el cliente verá un aviso al intentar pedir.</p>
    ${known.failure ? unreadable() : known.pauses ? services(known.pauses) : loading}
  </section>`

/**
 * Depends on no state, so one template serves every drawing. It shows only while there are neither
 * pauses nor a failure.
 */
const loading = html`<div class="grid gap-3" role="status" aria-label="Cargando...">
  ${[1, 2, 3].map(() => html`<div class="skeleton h-18"></div>`)}
</div>`

/**
 * A failure goes before pauses that are already known: after a failed reload this stands in place
 * of the older state. A retry that succeeds empties `known.failure`, and the services come back.
 */
const unreadable = () => html`<p class="rounded-box bg-error/10 p-4" role="alert">
    No se han podido leer las pausas. ${known.failure}
  </p>
  <button class="btn btn-lg" @click=${loadPausaServicios}>Reintentar</button>`

const services = (pauses: ServicePauses) => html`
  ${bookings(slotsOf(pauses))}
  ${pausable('delivery', 'Domicilio', '🛵', pauses.delivery)}
  ${pausable('llevar', 'Para llevar', '🛍️', pauses.llevar)}`

function bookings(slots: BlockedSlot[]) {
  // as the till's clock on the wall says it: "2027-01-31 13:00"
  const { date, time } = momentOf(new Date(serviceTime()))
  // Date and time are joined into one text for isBloqueoReservaActive. The date alone also goes to
  // the form as the first day that can be blocked.
  const now = `${date} ${time}`
  // Slots that are left out here are merely not listed or counted; nothing is removed from what is
  // stored.
  const current = slots.filter(slot => isBloqueoReservaActive(slot, now))
  // Two current slots give "2 franja(s) bloqueada(s)" and the warning colours. With none,
  // `stopped` is empty and the row falls back to `isOff` or "Activo".
  return service({
    sign: '📅',
    name: 'Reservas online',
    isOff: known.off.reservas,
    stopped: current.length ? `${current.length} franja(s) bloqueada(s)` : '',
    button: html`<button class="btn btn-lg px-3 text-sm" @click=${() => openBloqueoReservaForm(date)}>
      + Bloquear franja
    </button>`,
    more: current.length
      ? html`<ul>${current.map(blockedSlot)}</ul>`
      : html`<p class="text-sm opacity-75">No hay franjas bloqueadas.</p>`,
  })
}

const blockedSlot = (slot: BlockedSlot) => html`
  <li class="flex items-center gap-2">
    <span class="min-w-0 flex-1 text-sm wrap-break-word">
      ${slot.fecha} ${slot.desde}–${slot.hasta}${slot.motivo ? ` · ${slot.motivo}` : nothing}
    </span>
    ${iconButton('delete', `Quitar ${slot.fecha} ${slot.desde}`, () => removeBloqueoReserva(slot))}
  </li>`

function pausable(key: Service, label: string, sign: string, pause: ServicePause | undefined) {
  // Asked anew at each drawing with the present service time. The one answer decides the status,
  // the button and whether a reason is shown, so these cannot contradict each other.
  const paused = isPausaActive(pause, serviceTime())
  return service({
    sign,
    name: label,
    isOff: known.off[key],
    stopped: paused ? endOf(pause) : '',
    button: paused
      ? html`<button class="btn btn-success btn-soft btn-lg text-base" @click=${() => resume(key)}>
          ${busyLabel(key, 'Reactivar', 'Reactivando…')}
        </button>`
      : html`<button class="btn btn-lg text-base" @click=${() => openPausaServicioForm(key, `${label.toLowerCase()} ${sign}`)}>
          Pausar
        </button>`,
    more: paused && pause?.motivo ? html`<p class="text-sm wrap-break-word">"${pause.motivo}"</p>` : nothing,
  })
}

/**
 * Called only for a pause that is active. One without `hasta` has no end time to show, so the
 * cashier is told to lift it by hand.
 */
const endOf = (pause: ServicePause | undefined) =>
  pause?.hasta ? `Reactiva a las ${hourAndMinutes(new Date(pause.hasta))}` : 'Pausa manual (reactiva tú)'

interface Row {
  sign: string
  name: string
  isOff: boolean
  /** Why customers cannot use it now; empty while they can. */
  stopped: string
  button: unknown
  more: unknown
}

/**
 * `stopped` wins over `isOff`: a service that is both paused and switched off shows the pause.
 * Being switched off changes only the text, not the colours, and the button stays in either case.
 */
const service = ({ sign, name, isOff, stopped, button, more }: Row) => html`
  <article class="grid gap-2 rounded-box border p-3 ${stopped ? 'border-warning bg-warning/10' : 'border-base-300'}">
    <header class="flex items-center gap-3">
      <span class="text-2xl" aria-hidden="true">${sign}</span>
      <div class="min-w-0 flex-1">
        <h4 class="font-medium">${name}</h4>
        <p class="text-sm">${stopped ? `⏸ ${stopped}` : isOff ? 'Apagado en el panel de administración' : '✓ Activo'}</p>
      </div>
      ${button}
    </header>
    ${more}
  </article>`
