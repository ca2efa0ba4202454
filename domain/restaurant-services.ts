/** A restaurant's services, bookings and closed days: as a form shows them, and as its row holds them. */
import { blocksOn, closedDayOn, isBlocked, isClosedWeekday } from './bookings.ts'
import type { ClosedDay } from './closed-days.ts'
import { bringsOrders } from './delivery.ts'
import type { Rows } from './rows.ts'
import { changedWeek, type WeekValues, weekValues } from './week-hours.ts'

type Row = Pick<
  Rows['locales'],
  | 'horarios'
  | 'config_servicio'
  | 'horarios_servicios'
  | 'tiempo_preparacion_min'
  | 'dias_cerrados'
  | 'reparto_activo'
>

export type Services = WeekValues<'reservas' | 'llevar' | 'domicilio'> & {
  salon: boolean
  takeaway: boolean
  delivery: boolean
  reservas: boolean
  /** Numbers as they are typed. */
  max_pax_reserva: string
  duracion_reserva: string
  tiempo_preparacion_min: string
} & {
  /** Each closed day by its date, so that two people may add theirs at once; null has been taken away. */
  [Day in `cerrado.${string}`]: ClosedDay | null
}

const closedOf = ({ dias_cerrados }: Pick<Row, 'dias_cerrados'>) =>
  Array.isArray(dias_cerrados) ? dias_cerrados : []

const ownHours = ['reservas', 'llevar', 'domicilio'] as const

/** Until somebody gives a service its own hours it has those of the restaurant. */
const weekOf = (
  { horarios, horarios_servicios }: Pick<Row, 'horarios' | 'horarios_servicios'>,
  service: (typeof ownHours)[number],
) => horarios_servicios[service] ?? changedWeek('horarios', horarios, {})

/** Whether nobody is served then, by the days of the week and those that are closed. */
export function isClosedFor(
  service: (typeof ownHours)[number],
  row: Pick<Row, 'horarios' | 'horarios_servicios' | 'dias_cerrados'>,
  fecha: string,
  hora: string,
) {
  const days = closedOf(row)
  return (
    isClosedWeekday(weekOf(row, service), fecha) ||
    closedDayOn(days, fecha) !== undefined ||
    isBlocked(blocksOn([], days, fecha), hora)
  )
}

export function servicesOf(row: Row) {
  const { salon, takeaway, reservas, max_pax_reserva, duracion_reserva } = row.config_servicio
  return {
    salon: salon !== false,
    takeaway: takeaway !== false,
    delivery: bringsOrders(row),
    reservas: reservas !== false,
    max_pax_reserva: String(max_pax_reserva || 8),
    duracion_reserva: String(duracion_reserva || 90),
    tiempo_preparacion_min: String(row.tiempo_preparacion_min),
    ...weekValues('reservas', weekOf(row, 'reservas')),
    ...weekValues('llevar', weekOf(row, 'llevar')),
    ...weekValues('domicilio', weekOf(row, 'domicilio')),
    ...Object.fromEntries(closedOf(row).map(day => [`cerrado.${day.fecha}`, day])),
  } as Services
}

/** The row's columns with what has been typed. */
export function withServices(row: Row, typed: Partial<Services>): Omit<Row, 'horarios'> {
  const { salon, takeaway, delivery, reservas, ...now } = { ...servicesOf(row), ...typed }
  const given = ownHours.filter(name => Object.keys(typed).some(field => field.startsWith(`${name}.`)))
  return {
    config_servicio: {
      ...row.config_servicio,
      salon,
      takeaway,
      delivery,
      reservas,
      max_pax_reserva: Number.parseInt(now.max_pax_reserva, 10) || 8,
      duracion_reserva: Number.parseInt(now.duracion_reserva, 10) || 90,
    },
    // the delivery's own settings have a switch for it too
    reparto_activo: typed.delivery ?? row.reparto_activo,
    horarios_servicios: {
      ...row.horarios_servicios,
      ...Object.fromEntries(
        given.map(name => [
          name,
          changedWeek(name, weekOf(row, name), typed as Partial<WeekValues<typeof name>>),
        ]),
      ),
    },
    // the delivery's own settings allow for more than this form
    tiempo_preparacion_min:
      typed.tiempo_preparacion_min === undefined
        ? row.tiempo_preparacion_min
        : preparationTime(typed.tiempo_preparacion_min),
    dias_cerrados: withClosedDays(closedOf(row), typed),
  }
}

/** Within two hours; none is a time too. */
function preparationTime(typed: string) {
  const minutes = Number.parseInt(typed, 10)
  return Number.isNaN(minutes) ? 15 : Math.min(120, Math.max(0, minutes))
}

/** Each date has one closed day: a new one takes the place of what was there. */
function withClosedDays(stored: ClosedDay[], typed: Partial<Services>) {
  const days = new Map(stored.map(day => [day.fecha, day]))
  for (const [field, day] of Object.entries(typed)) {
    const [kind, date] = field.split('.')
    if (kind !== 'cerrado') continue
    if (day) days.set(date, day as unknown as ClosedDay)
    else days.delete(date)
  }
  return [...days.values()]
}
