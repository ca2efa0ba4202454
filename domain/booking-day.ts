/** The bookings of a day as the till shows them, hour by hour, and the time that it offers first for a new one. */
import { type DaySlots, minutesOf, tablesOf } from './bookings.ts'
import { groupBy } from './group-by.ts'
import type { Rows } from './rows.ts'
import { isWall } from './tables.ts'
import type { Moment } from './wall-clock.ts'

type Booking = Pick<Rows['reservas'], 'hora' | 'pax' | 'mesa_id' | 'mesas_ids'>
type Table = Pick<Rows['mesas'], 'id' | 'capacidad' | 'forma'>

export type Service = keyof DaySlots

/** Dinner begins at five. */
export const serviceAt = (hora: string): Service => (minutesOf(hora) < 17 * 60 ? 'almuerzo' : 'cena')

export const guestsIn = (bookings: Pick<Booking, 'pax'>[]) => bookings.reduce((sum, { pax }) => sum + pax, 0)

const hourOf = (hour: number) => `${String(hour).padStart(2, '0')}:00`

/** "13:00 - 14:00" with its bookings, which keep their order. */
export const byHour = <B extends Booking>(bookings: B[]) =>
  [...groupBy(bookings, ({ hora }) => String(Math.floor(minutesOf(hora) / 60)))]
    .map(([hour, those]) => ({ hour: Number(hour), bookings: those }))
    .sort((one, other) => one.hour - other.hour)
    .map(({ hour, bookings }) => ({ hours: `${hourOf(hour)} - ${hourOf(hour + 1)}`, bookings }))

// ---------------------------------------------------------------- the tables

export const seatsAt = (tables: Pick<Table, 'capacidad'>[]) =>
  tables.reduce((sum, { capacidad }) => sum + (capacidad ?? 0), 0)

/** How full the day is. A table that has one booking is no longer free, whatever its hour. */
export function figuresOf(bookings: Booking[], tables: Table[]) {
  const taken = new Set(bookings.flatMap(tablesOf))
  const free = tables.filter(table => !taken.has(table.id) && !isWall(table))
  const seats = seatsAt(tables)
  const pax = guestsIn(bookings)
  return {
    bookings: bookings.length,
    pax,
    freeSeats: seatsAt(free),
    freeTables: free.length,
    /** In per cent of all seats; null where there are none. */
    full: seats ? Math.round((pax / seats) * 100) : null,
  }
}

// ---------------------------------------------------------------- the time of a booking

/** Where the kitchen is open from noon to night, in one shift, the evening is dinner all the same. */
export function withDinner(slots: DaySlots): DaySlots {
  const isLong = !slots.cena.length && (slots.almuerzo.at(-1) ?? '') >= '20:00'
  const during = (service: Service) => slots.almuerzo.filter(hora => serviceAt(hora) === service)
  return isLong ? { almuerzo: during('almuerzo'), cena: during('cena') } : slots
}

/** A time that was given to the guests stays on offer, also where the hours of the restaurant have none. */
export function withTime(slots: DaySlots, hora: string): DaySlots {
  const service = serviceOf(slots, hora) ?? serviceAt(hora)
  return { ...slots, [service]: [...new Set([...slots[service], hora])].sort() }
}

const serviceOf = (slots: DaySlots, hora: string) =>
  (['almuerzo', 'cena'] as const).find(service => slots[service].includes(hora))

/** The chosen time if the day has it, else the nearest one from now, or the first of another day. */
export function offerTime(
  slots: DaySlots,
  chosen: string,
  fecha: string,
  now: Pick<Moment, 'date' | 'time'>,
) {
  const known = serviceOf(slots, chosen)
  if (known) return { service: known, hora: chosen }
  const usual = serviceAt(now.time)
  const service = slots[usual].length ? usual : usual === 'cena' ? 'almuerzo' : 'cena'
  return { service, hora: firstTime(slots[service], fecha, now) }
}

function firstTime(times: string[], fecha: string, now: Pick<Moment, 'date' | 'time'>) {
  const away = (hora: string) => Math.abs(minutesOf(hora) - minutesOf(now.time))
  const nearest = (one: string, other: string) => (away(other) < away(one) ? other : one)
  return (fecha === now.date && times.length ? times.reduce(nearest) : times[0]) ?? ''
}
