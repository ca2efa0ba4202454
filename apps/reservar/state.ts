/** State of the booking page. It is gone with the page. */
import { isWithinReach } from '../../domain/bookings.ts'
import type { Functions } from '../../domain/rows.ts'
import { type Moment, momentOf } from '../../domain/wall-clock.ts'
import { serviceTime } from '../shared/clock.ts'
import { idempotencyKey } from '../shared/idempotency-key.ts'
import { isEmail } from '../shared/is-email.ts'

export type Restaurant = Functions['get_public_reservas']['answer'][number]
export type Step = 1 | 2 | 3 | 4

export const page = {
  localId: new URLSearchParams(location.search).get('local') ?? '',
  restaurant: null as Restaurant | null,
  /** Shown until there is a restaurant. */
  waiting: 'Cargando...',
  mayRetry: false,
  currentStep: 1 as Step,
  /** The month that the calendar shows, "2027-01". */
  month: '',
  selectedDate: null as string | null,
  selectedTime: null as string | null,
  guest: { name: '', phone: '', email: '', pax: 2, zone: '', allergies: '', notes: '' },
  /** About how many tables are free then; null while nobody knows. */
  tables: null as { total: number; libres: number } | 'asking' | null,
  /** A booking that is sent again, because no answer came, is still the same one. */
  bookingId: idempotencyKey(),
  isSending: false,
  /** Told when the booking could not be stored. */
  refusal: '',
  isStored: false,
}

/** On the restaurant's clock, wherever the guest is. */
export const now = (): Moment => momentOf(new Date(serviceTime()), page.restaurant?.zona_horaria)

export const isContactComplete = () => {
  const { name, phone, email } = page.guest
  return Boolean(name.trim() && phone.trim() && isEmail(email))
}

/** How far the guest may go with what is filled in. */
export const furthestStep = (): Step => {
  if (!isContactComplete()) return 1
  return page.selectedDate && page.selectedTime && isWithinReach(page.selectedDate, now().date) ? 4 : 2
}
