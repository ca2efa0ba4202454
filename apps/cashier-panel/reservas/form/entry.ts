/** A booking while it is being written down. */
import { offerTime, type Service, withDinner, withTime } from '../../../../domain/booking-day.ts'
import { slotsOn, tablesOf, tillSteps } from '../../../../domain/bookings.ts'
import { redraw } from '../../../shared/draw.ts'
import { idempotencyKey } from '../../../shared/idempotency-key.ts'
import { type Form, newForm } from '../../../shared/kit/index.ts'
import { type Booking, bookingsOn } from '../data.ts'
import { now, page } from '../state.ts'

const blank = {
  nombre_cliente: '',
  telefono_cliente: '',
  email_cliente: '',
  direccion: '',
  pax: '',
  fecha: '',
  hora: '',
  notas: '',
  /** In the order in which they were picked. */
  mesas_ids: [] as string[],
}

export interface Entry {
  form: Form<typeof blank>
  /** As it was when it was opened; none for a new one. */
  booking?: Booking
  /** The customer that it belongs to. */
  guest: { id: string; nombre: string; telefono: string; isVip: boolean } | null
  /** Of a customer who is not known yet: stored once, however often it is sent. */
  newGuest: string
  /** The guest's last bookings, and how often nobody came. */
  past: { state: 'none' | 'loading' | 'failed' | 'read'; rows: Booking[]; missed: number }
  service: Service
  /** The room that the map shows. */
  roomId: string | undefined
  showsMore: boolean
}

export function openEntry(booking?: Booking): Entry {
  const form = newForm(
    'booking',
    blank,
    booking && {
      ...booking,
      pax: String(booking.pax),
      hora: booking.hora.slice(0, 5),
      mesas_ids: tablesOf(booking),
    },
  )
  const entry: Entry = {
    form,
    booking,
    guest: booking?.cliente_id
      ? {
          id: booking.cliente_id,
          nombre: booking.nombre_cliente ?? '',
          telefono: booking.telefono_cliente ?? '',
          isVip: false,
        }
      : null,
    newGuest: idempotencyKey(),
    past: { state: 'none', rows: [], missed: 0 },
    service: 'almuerzo',
    roomId: page.rooms[0]?.id,
    showsMore: false,
  }
  setDate(entry, booking?.fecha ?? now().date)
  // the time that is offered is nobody's change
  form.first = { ...form.values }
  return entry
}

export function slotsOf({ form, booking }: Entry) {
  const { fecha } = form.values
  const slots = withDinner(slotsOn(page.hours, fecha, tillSteps))
  return booking?.fecha === fecha ? withTime(slots, booking.hora.slice(0, 5)) : slots
}

export function setDate(entry: Entry, fecha: string) {
  if (!fecha) return
  const { values } = entry.form
  values.fecha = fecha
  page.formDay = fecha
  const { service, hora } = offerTime(slotsOf(entry), values.hora, fecha, now())
  entry.service = service
  values.hora = hora
  // who has which table then
  bookingsOn(fecha)
  redraw()
}
