/**
 * The weekly timetables of a restaurant: when it is open, takes bookings, sells and delivers. A form holds them flat, with one
 * value for each switch and each time, so that two people may change the same day.
 */

/** The office and the delivery name the parts of a day differently. */
interface Day {
  abierto?: boolean
  activo?: boolean
  inicio?: string
  desde?: string
  fin?: string
  hasta?: string
}

/** As it is stored, by the names of the weekdays. */
export type WeekHours = Record<string, Day & { turno2?: Day }>

/** By their names in the data. */
export const weekdays = {
  lunes: 'Lunes',
  martes: 'Martes',
  miercoles: 'Miércoles',
  jueves: 'Jueves',
  viernes: 'Viernes',
  sabado: 'Sábado',
  domingo: 'Domingo',
}
export type Weekday = keyof typeof weekdays
const days = Object.keys(weekdays) as Weekday[]

/** 0 is Sunday, as a `Date` counts. */
export const weekdayAt = (day: number) => days.at(day - 1) as Weekday

/** Begin and end of the first shift, and of the second one after a break. */
type Times = [from: string, to: string, from2: string, to2: string]

/** How a timetable names the parts of a day. */
interface Names {
  open: 'abierto' | 'activo'
  from: 'inicio' | 'desde'
  to: 'fin' | 'hasta'
  /** The times in place of those that somebody has emptied. */
  emptied: Times
}
const office: Names = {
  open: 'abierto',
  from: 'inicio',
  to: 'fin',
  emptied: ['13:00', '16:00', '20:00', '23:30'],
}
const delivery: Names = {
  open: 'activo',
  from: 'desde',
  to: 'hasta',
  emptied: ['11:00', '23:00', '20:00', '23:30'],
}

/** With what a day is until somebody sets it: whether it is open, whether it has the second shift, and its times. */
const timetable = (names: Names, isOpen: boolean, second: boolean, usual = names.emptied) => ({
  ...names,
  isOpen,
  second,
  usual,
})
const timetables = {
  horarios: timetable(office, true, false),
  reservas: timetable(office, true, true, ['13:00', '15:30', '20:00', '22:30']),
  llevar: timetable(office, true, true, ['12:00', '16:00', '19:00', '22:30']),
  domicilio: timetable(office, true, true, ['19:00', '22:30', '19:00', '22:30']),
  reparto: timetable(delivery, false, false),
  /** When the till can seat guests on a day whose hours nobody has set. */
  mesas: timetable(office, true, true),
}
export type Timetable = keyof typeof timetables

export interface DayValues {
  open: boolean
  from: string
  to: string
  second: boolean
  from2: string
  to2: string
}

/** `llevar.lunes.from` */
export type WeekValues<Name extends Timetable> = {
  [Key in `${Name}.${Weekday}.${'open' | 'second'}`]: boolean
} & { [Key in `${Name}.${Weekday}.${'from' | 'to' | 'from2' | 'to2'}`]: string }

/** A stored week as the values of a form. */
export const weekValues = <Name extends Timetable>(name: Name, week: WeekHours | null | undefined) =>
  Object.fromEntries(
    days.flatMap(day =>
      Object.entries(dayValues(name, week?.[day])).map(([part, value]) => [`${name}.${day}.${part}`, value]),
    ),
  ) as WeekValues<Name>

export function dayValues(name: Timetable, day: WeekHours[string] | undefined): DayValues {
  const { open, from, to, usual, isOpen, second } = timetables[name]
  return {
    open: day?.[open] ?? isOpen,
    from: day?.[from] || usual[0],
    to: day?.[to] || usual[1],
    second: day ? (day.turno2?.activo ?? false) : second,
    from2: day?.turno2?.[from] || usual[2],
    to2: day?.turno2?.[to] || usual[3],
  }
}

/** One day out of the values of a form. */
export const dayIn = (values: object, name: Timetable, day: Weekday) =>
  Object.fromEntries(
    ['open', 'from', 'to', 'second', 'from2', 'to2'].map(part => [
      part,
      (values as Record<string, unknown>)[`${name}.${day}.${part}`],
    ]),
  ) as unknown as DayValues

/** The whole week as it is stored: every day with all of its times, those included that do not count now. */
export function changedWeek<Name extends Timetable>(
  name: Name,
  stored: WeekHours | null | undefined,
  typed: Partial<WeekValues<Name>>,
): WeekHours {
  const { open, from, to, emptied } = timetables[name]
  const values = { ...weekValues(name, stored), ...typed }
  return Object.fromEntries(
    days.map(day => {
      const now = dayIn(values, name, day)
      return [
        day,
        {
          [open]: now.open,
          [from]: now.from || emptied[0],
          [to]: now.to || emptied[1],
          turno2: { activo: now.second, [from]: now.from2 || emptied[2], [to]: now.to2 || emptied[3] },
        },
      ]
    }),
  )
}
