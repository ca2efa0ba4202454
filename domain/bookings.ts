/** When a table can be booked, and which bookings hold which tables. Times are "13:00", days "2027-01-31". */
import type { ClosedDay } from './closed-days.ts'
import type { Functions, Rows } from './rows.ts'
import type { BlockedSlot } from './service-pauses.ts'
import type { Moment } from './wall-clock.ts'
import { dayValues, type WeekHours, weekdayAt } from './week-hours.ts'

/** Of bookings that came to nothing: cancelled ones, and those whose guests did not come. */
export const offStates = ['cancelada', 'no_show']
export const isOff = ({ estado }: Pick<Rows['reservas'], 'estado'>) => offStates.includes(estado)

// ---------------------------------------------------------------- the times of a day

export interface DaySlots {
  almuerzo: string[]
  cena: string[]
}

interface Steps {
  /** Minutes from one slot to the next. */
  step: number
  /** How long before the end of a shift the last guests may come. */
  beforeEnd: number
  /** Whose hours a day has that nobody has set. */
  usual: 'mesas' | 'horarios'
}
/** Staff on the telephone may squeeze guests in until the end. */
export const tillSteps: Steps = { step: 15, beforeEnd: 0, usual: 'mesas' }
/** Guests book by themselves when the office shows the restaurant open. */
export const guestSteps: Steps = { step: 30, beforeEnd: 30, usual: 'horarios' }

const hoursOn = (week: WeekHours | null | undefined, fecha: string, usual: Steps['usual']) =>
  dayValues(usual, week?.[weekdayAt(new Date(`${fecha}T00:00Z`).getUTCDay())])

export const isClosedWeekday = (week: WeekHours | null | undefined, fecha: string) =>
  !hoursOn(week, fecha, 'horarios').open

/** Both empty when that day of the week is closed. */
export function slotsOn(week: WeekHours | null | undefined, fecha: string, steps: Steps): DaySlots {
  const { open, from, to, second, from2, to2 } = hoursOn(week, fecha, steps.usual)
  return {
    almuerzo: open ? slotsBetween(from, to, steps) : [],
    cena: open && second ? slotsBetween(from2, to2, steps) : [],
  }
}

const midnight = 24 * 60

/** A shift that ends after midnight takes bookings until then: later ones would be of the next day. */
function slotsBetween(from: string, to: string, { step, beforeEnd }: Steps) {
  const [begin, end] = [minutesOf(from), minutesOf(to)]
  const last = (end < begin ? end + midnight : end) - beforeEnd
  const slots: string[] = []
  for (let slot = begin; slot <= last && slot < midnight; slot += step) slots.push(timeOf(slot))
  return slots
}

/** Settings may hold anything, but no day has other minutes. */
export function minutesOf(hora: string) {
  const [hours, minutes] = hora.split(':').map(Number)
  return Math.min(Math.max(0, hours * 60 + (minutes || 0)), midnight)
}

const timeOf = (minutes: number) =>
  [Math.floor(minutes / 60), minutes % 60].map(part => String(part).padStart(2, '0')).join(':')

// ---------------------------------------------------------------- what keeps guests from booking

/** The whole day. */
export const closedDayOn = (closedDays: ClosedDay[], fecha: string) =>
  closedDays.find(day => day.fecha === fecha && day.cerrado_completo)

/** The hours of a day in which guests cannot book: those blocked at the till first, then those that the office has closed. */
export const blocksOn = (blocked: BlockedSlot[], closedDays: ClosedDay[], fecha: string) =>
  [...blocked, ...closedDays].filter(
    (block): block is BlockedSlot => block.fecha === fecha && !!block.desde && !!block.hasta,
  )

export const isBlocked = (blocks: BlockedSlot[], hora: string) => blockedBy(blocks)(hora)

/** For many times of one day: a restaurant may have thousands of blocks, and others wait while they are read. */
function blockedBy(blocks: BlockedSlot[]) {
  const spans = blocks.map(({ desde, hasta }) => [minutesOf(desde), minutesOf(hasta)])
  return (hora: string) => {
    const minute = minutesOf(hora)
    return spans.some(([from, to]) => from <= minute && minute < to)
  }
}

// ---------------------------------------------------------------- what guests book by themselves

/** How a restaurant takes their bookings, as it tells everybody. */
export type GuestRules = Omit<Functions['get_public_reservas']['answer'][number], 'salones'>

export const takesGuestBookings = ({ config_servicio }: Pick<GuestRules, 'config_servicio'>) =>
  config_servicio.reservas !== false

export const largestParty = ({ config_servicio }: Pick<GuestRules, 'config_servicio'>) =>
  Number(config_servicio.max_pax_reserva) || 8

export const partyOf = (pax: number) => (pax === 1 ? '1 persona' : `${pax} personas`)

/** From today until this day next year. */
export const isWithinReach = (fecha: string, today: string) =>
  today <= fecha && fecha <= `${Number(today.slice(0, 4)) + 1}${today.slice(4)}`

/** Why nobody can book on that day. */
export function closureOn({ horarios, dias_cerrados }: GuestRules, fecha: string) {
  const closed = closedDayOn(listIn(dias_cerrados), fecha)
  if (closed) return closed.motivo || 'Cerrado'
  return isClosedWeekday(horarios, fecha) ? 'Cerrado' : undefined
}

export const guestBlocksOn = ({ bloqueos, dias_cerrados }: GuestRules, fecha: string) =>
  blocksOn(listIn(bloqueos), listIn(dias_cerrados), fecha)

/** The times that guests can choose; those that are over by `now`, on the restaurant's clock, are left out. */
export function guestSlotsOn(rules: GuestRules, fecha: string, now: Moment) {
  if (closureOn(rules, fecha) || !isWithinReach(fecha, now.date)) return []
  const { almuerzo, cena } = slotsOn(rules.horarios, fecha, guestSteps)
  const isClosedAt = blockedBy(guestBlocksOn(rules, fecha))
  return [...almuerzo, ...cena].filter(hora => !isClosedAt(hora) && (fecha > now.date || hora >= now.time))
}

/** Where nobody has said anything yet there may be something else. */
const listIn = <Item>(stored: Item[] | null) => (Array.isArray(stored) ? stored : [])

// ---------------------------------------------------------------- who has which table

type Booking = Pick<Rows['reservas'], 'hora' | 'mesa_id' | 'mesas_ids'>

/** How long before and after a booking the till takes its tables for held. */
const minutesHeld = 120

/** Older bookings name only one. */
export const tablesOf = ({ mesa_id, mesas_ids }: Pick<Booking, 'mesa_id' | 'mesas_ids'>) =>
  mesas_ids?.length ? mesas_ids : mesa_id ? [mesa_id] : []

/** By the table's id, the booking that holds it around this time: of several the last one. */
export const holdersOfTables = <B extends Booking>(bookings: B[], hora: string) =>
  new Map(
    bookings
      .filter(booking => booking.hora && Math.abs(minutesOf(booking.hora) - minutesOf(hora)) < minutesHeld)
      .flatMap(booking => tablesOf(booking).map(table => [table, booking] as const)),
  )

/** Without the lists of tables, "[Mesas: 4, 5]", that older bookings carry in their notes. */
export const notesWithoutMarks = (notas: string | null | undefined) =>
  (notas ?? '').replace(/\[Mesas:[^\]]*\]\s*/g, '').trim()
