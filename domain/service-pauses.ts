/** When customers can neither order nor book on their own: paused services, and times that take no bookings. */
import { daysAfter } from './calendar.ts'
import { instantOf, type Moment, momentOf } from './wall-clock.ts'
import { type WeekHours, weekdayAt } from './week-hours.ts'

/** `pausa_servicios` */
export interface ServicePauses {
  delivery?: ServicePause
  llevar?: ServicePause
  reservas?: { bloqueos?: BlockedSlot[] }
}

export interface ServicePause {
  pausado: boolean
  /** The customers read it. */
  motivo: string
  /** Without it the pause lasts until somebody ends it. */
  hasta: string | null
}

/** Guests cannot book from `desde` until just before `hasta`, "13:00", on this day. */
export interface BlockedSlot {
  fecha: string
  desde: string
  hasta: string
  motivo: string
}

export const isPausaActive = (pause: ServicePause | undefined, now: number) =>
  pause?.pausado === true && (!pause.hasta || Date.parse(pause.hasta) > now)

/** Whether it still keeps somebody from booking. `now` is "2027-01-31 13:00". */
export const isBloqueoReservaActive = ({ fecha, hasta }: BlockedSlot, now: string) =>
  `${fecha} ${hasta || '24:00'}` > now

// ---------------------------------------------------------------- changes, for `changeRow`

export const withSlot = (pauses: ServicePauses, slot: BlockedSlot) =>
  slotsOf(pauses).some(isSame(slot)) ? null : withSlots(pauses, [...slotsOf(pauses), slot])

/** Others may have changed the list since it was seen: what goes is this slot, wherever it stands. */
export function withoutSlot(pauses: ServicePauses, slot: BlockedSlot) {
  const place = slotsOf(pauses).findIndex(isSame(slot))
  return place < 0 ? null : withSlots(pauses, slotsOf(pauses).toSpliced(place, 1))
}

export const slotsOf = (pauses: ServicePauses) => pauses.reservas?.bloqueos ?? []

const withSlots = (pauses: ServicePauses, bloqueos: BlockedSlot[]): ServicePauses => ({
  ...pauses,
  reservas: { ...pauses.reservas, bloqueos },
})

const isSame = (one: BlockedSlot) => (other: BlockedSlot) =>
  (['fecha', 'desde', 'hasta', 'motivo'] as const).every(key => one[key] === other[key])

// ---------------------------------------------------------------- the end of the day

interface Schedules {
  zona_horaria: string
  horario_reparto: WeekHours | null
  horarios_servicios: Record<string, WeekHours | undefined>
  horarios: WeekHours
}

/**
 * When the last shift of today ends; null when nobody has said so, or when it is over. After midnight that is the shift of
 * the evening before, as long as it lasts.
 */
export function endOfServiceToday(
  { horario_reparto, horarios_servicios, horarios, zona_horaria }: Schedules,
  now: Date,
): string | null {
  const week = horario_reparto ?? horarios_servicios.llevar ?? horarios
  const { date, weekday } = momentOf(now, zona_horaria)
  const days = [
    { date: daysAfter(date, -1), weekday: (weekday + 6) % 7 },
    { date, weekday },
  ]
  const end = days.map(day => endOfLastShift(week, day, zona_horaria)).find(end => end && end > now)
  return end ? end.toISOString() : null
}

function endOfLastShift(
  week: WeekHours,
  { date, weekday }: Pick<Moment, 'date' | 'weekday'>,
  timeZone: string,
) {
  const day = week[weekdayAt(weekday)]
  const shift = day?.turno2?.activo ? day.turno2 : day
  const [begin, end] = [shift?.desde ?? shift?.inicio, shift?.hasta ?? shift?.fin]
  if (!end) return null
  // the last guests may leave after midnight
  return instantOf(begin && end < begin ? daysAfter(date, 1) : date, end, timeZone)
}
