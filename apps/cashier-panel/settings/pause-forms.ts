/** The forms that pause a service for a while, and that keep guests from booking at a time. */
import { html } from 'lit-html'
import { endOfServiceToday, withSlot } from '../../../domain/service-pauses.ts'
import { serviceTime } from '../../shared/clock.ts'
import { change, choices, newForm, openForm, text } from '../../shared/kit/index.ts'
import { changePauses } from './pauses.ts'

/**
 * The keys become the form's `duration`. Numeric ones are minutes; `cierre` is no number, and save
 * relies on that to tell it apart.
 */
const durations = { 30: '30 min', 60: '1 h', 90: '1 h 30', cierre: 'Resto del servicio' }

const quickReasons = [
  'Estamos a tope, vuelve en breve',
  'Sin repartidor disponible',
  'Cocina cerrada temporalmente',
  'Lleno hasta el cierre',
]

const reason = { label: 'Motivo (lo verá el cliente)', most: 120 }

/**
 * `service` is the key under which the pause is stored, while `name` only serves the title.
 */
export async function openPausaServicioForm(service: 'delivery' | 'llevar', name: string) {
  const form = newForm('pause', { duration: '30', motivo: '' })
  await openForm(form, {
    title: `Pausar ${name}`,
    button: 'Pausar',
    doing: 'Pausando…',
    quick: true,
    // The ready-made reasons replace whatever has been typed. Their `type="button"` keeps a click
    // on them from submitting the form.
    fields: () => html`
      ${choices(form, 'duration', { label: 'Duración', options: durations, even: true })}
      ${text(form, 'motivo', { ...reason, placeholder: 'Escribe un motivo...' })}
      <div class="flex flex-wrap gap-2">
        ${quickReasons.map(
          words =>
            html`<button class="btn btn-soft font-normal" type="button" @click=${() => change(form, 'motivo', words)}>${words}</button>`,
        )}
      </div>`,
    save: () => {
      // Taken when saving and not when the form opens, so time spent on the form does not shorten
      // the pause: 30 minutes confirmed at 13:10 end at 13:40.
      const now = serviceTime()
      const minutes = Number(form.values.duration)
      const motivo = form.values.motivo.trim()
      return changePauses((pauses, restaurant) => {
        // "90" gives 90 * 60,000 = 5,400,000 ms on top of now. "cierre" gives NaN, which is falsy,
        // so the end of today's service is worked out from the restaurant's row.
        const hasta = minutes
          ? new Date(now + minutes * 60_000).toISOString()
          : endOfServiceToday(restaurant, new Date(now))
        // Only this service's entry is replaced; the other service and the blocked slots stay as
        // they are stored.
        return { ...pauses, [service]: { pausado: true, motivo, hasta } }
      })
    },
  })
}

export async function openBloqueoReservaForm(today: string) {
  const form = newForm('block', { fecha: today, desde: '13:00', hasta: '16:00', motivo: '' })
  const required = 'Faltan datos'
  await openForm(form, {
    title: 'Bloquear reservas 📅',
    button: 'Bloquear',
    doing: 'Bloqueando…',
    quick: true,
    // Dates and times are compared as text, which works because date and time inputs yield
    // "2027-01-31" and "13:00", with leading zeros. Today itself is allowed. Equal times are
    // refused, since "13:00" < "13:00" is false.
    fields: () => html`
      ${text(form, 'fecha', {
        label: 'Fecha',
        type: 'date',
        required,
        check: day => (day < today ? 'Ese día ya ha pasado' : undefined),
      })}
      <div class="grid grid-cols-2 gap-4">
        ${text(form, 'desde', {
          label: 'Desde',
          type: 'time',
          required,
          check: begin =>
            begin < form.values.hasta ? undefined : 'La hora "desde" debe ser anterior a "hasta"',
        })}
        ${text(form, 'hasta', { label: 'Hasta', type: 'time', required })}
      </div>
      ${text(form, 'motivo', { ...reason, placeholder: 'Ej: Lleno mediodía, reserva privada...' })}`,
    save: () => {
      // A copy with the reason trimmed; the form's own values stay as typed.
      const slot = { ...form.values, motivo: form.values.motivo.trim() }
      return changePauses(pauses => withSlot(pauses, slot))
    },
  })
}
