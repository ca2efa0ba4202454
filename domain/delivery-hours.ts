/** When the restaurant delivers, and how long its kitchen takes: what is stored, and what somebody has typed over it. */
import type { WeekHours } from './service-pauses.ts'

interface DeliveryShift {
  activo: boolean
  /** "11:00" */
  desde: string
  hasta: string
}

interface DeliveryDay extends DeliveryShift {
  /** In the evening, after a break. */
  turno2: DeliveryShift
}

export type DayChanges = Partial<DeliveryShift> & { turno2?: Partial<DeliveryShift> }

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

/** A missing day is off; a missing time has its usual one. */
const deliveryDay = (stored: WeekHours[string] | undefined): DeliveryDay => ({
  activo: stored?.activo ?? false,
  desde: stored?.desde || '11:00',
  hasta: stored?.hasta || '23:00',
  turno2: {
    activo: stored?.turno2?.activo ?? false,
    desde: stored?.turno2?.desde || '20:00',
    hasta: stored?.turno2?.hasta || '23:30',
  },
})

export const changedDay = (stored: WeekHours[string] | undefined, changes: DayChanges = {}): DeliveryDay => {
  const day = deliveryDay(stored)
  return { ...day, ...changes, turno2: { ...day.turno2, ...changes.turno2 } }
}

/** The whole week as it is stored: every day with all of its times. */
export const changedWeek = (stored: WeekHours | null, changes: Partial<Record<Weekday, DayChanges>>) =>
  Object.fromEntries(
    (Object.keys(weekdays) as Weekday[]).map(day => [
      day,
      deliveryDay(changedDay(stored?.[day], changes[day])),
    ]),
  )

/** The minutes that were typed, within four hours; 15 where none were. */
export const preparationTime = (typed: string) => Math.min(240, Math.max(0, Number.parseInt(typed, 10) || 15))
