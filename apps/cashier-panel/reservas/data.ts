/** Data of the booking screen, read and followed: the restaurant, its tables, and the bookings of the days that are looked at. */
import { serviceAt } from '../../../domain/booking-day.ts'
import { isOff, offStates } from '../../../domain/bookings.ts'
import { daysAfter, monthsAfter } from '../../../domain/calendar.ts'
import type { Rows } from '../../../domain/rows.ts'
import { isWall } from '../../../domain/tables.ts'
import type { Change } from '../../shared/backend/channel.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { tables } from '../../shared/dining-room/live.ts'
import { restaurant } from '../../shared/dining-room/restaurant.ts'
import { redraw } from '../../shared/draw.ts'
import { liveRows } from '../../shared/live-rows/index.ts'
import { oneAtATime } from '../../shared/one-at-a-time.ts'
import { now, page, turnToCurrentService } from './state.ts'

export type Booking = Rows['reservas']

// ---------------------------------------------------------------- the restaurant

export async function readRestaurant() {
  const [own, rooms] = await Promise.all([
    backendClient
      .from('locales')
      .select('nombre, horarios, zona_horaria')
      .eq('id', restaurant.id)
      .maybeSingle(),
    backendClient
      .from('salones')
      .select('id, nombre, es_virtual')
      .eq('local_id', restaurant.id)
      .eq('es_virtual', false)
      .order('orden'),
    tables.refresh(),
  ])
  if (own.data) {
    page.name = own.data.nombre || page.name
    page.hours = own.data.horarios ?? {}
    page.timeZone = own.data.zona_horaria
  }
  if (rooms.data) page.rooms = rooms.data
  redraw()
}

/** The tables that can be booked, and the walls among them. */
export const pieces = () => tables.all().filter(table => page.rooms.some(({ id }) => id === table.salon_id))
export const bookableTables = () => pieces().filter(table => !isWall(table))

// ---------------------------------------------------------------- the bookings of a day

function openDay(fecha: string) {
  const rows = liveRows<'reservas', Booking>('reservas', {
    restaurant: () => restaurant.id,
    read: () =>
      backendClient
        .from('reservas')
        .select()
        .eq('local_id', restaurant.id)
        .eq('fecha', fecha)
        .not('estado', 'in', offStates),
    isFollowed: booking => booking.fecha === fecha && !isOff(booking),
    inOrder: (one, other) =>
      one.hora.localeCompare(other.hora) || one.creado_el.localeCompare(other.creado_el),
    changed: redraw,
  })
  const day = {
    ...rows,
    isRead: false,
    failure: '',
    async refresh() {
      const error = await rows.refresh()
      day.isRead ||= !error
      day.failure = error?.message ?? ''
      redraw()
    },
  }
  return day
}

/** Days that have been looked at are followed for a while: on the way back they are there at once. */
const days = new Map<string, ReturnType<typeof openDay>>()

export function bookingsOn(fecha: string) {
  const known = days.get(fecha)
  if (known) return known
  const day = openDay(fecha)
  days.set(fecha, day)
  day.refresh()
  return day
}

export const shownDay = () => bookingsOn(page.day)

/** A booking that is stored anew belongs to its day at once, and no longer to the one before. */
export function takeBooking(booking: Booking) {
  for (const day of days.values()) day.take(booking)
  readBusyDays()
  redraw()
}

export function showDay(fecha: string) {
  page.day = fecha
  bookingsOn(fecha).refresh()
  redraw()
}

/** The page stays open for days: it goes on to lunch and dinner, and from today to tomorrow, unless another day is looked at. */
export function followClock() {
  let last = now()
  setInterval(() => {
    const moment = now()
    if (serviceAt(moment.time) !== serviceAt(last.time)) turnToCurrentService()
    if (moment.date !== last.date && page.day === last.date) {
      if (page.month === last.date.slice(0, 7)) page.month = moment.date.slice(0, 7)
      showDay(moment.date)
      readBusyDays()
    }
    last = moment
    redraw()
  }, 10_000)
}

// ---------------------------------------------------------------- the calendar

const readBusyDays = oneAtATime(async () => {
  const { month } = page
  const { data, error } = await backendClient
    .from('reservas')
    .select('fecha, estado')
    .eq('local_id', restaurant.id)
    .gte('fecha', `${month}-01`)
    .lte('fecha', daysAfter(`${monthsAfter(month, 1)}-01`, -1))
  if (error) return console.error('Busy days error:', error.message)
  page.busyDays = new Set(data.map(({ fecha }) => fecha))
  const ahead = data.filter(({ estado, fecha }) => estado === 'pendiente' && fecha >= now().date)
  page.waitingDays = new Set(ahead.map(({ fecha }) => fecha))
  redraw()
})

export function turnMonth(months: number) {
  page.month = monthsAfter(page.month, months)
  readBusyDays()
  redraw()
}

// ---------------------------------------------------------------- what others do

const listeners: (() => void)[] = []

/** Does something whenever a booking of any day has changed. */
export const onBookings = (listen: () => void) => void listeners.push(listen)

function hear(change: Change<Booking>) {
  for (const day of days.values()) day.hear(change)
  readBusyDays()
  for (const listen of listeners) listen()
}

/** The feeds, and the polling that repairs what they missed. */
export function followBookings() {
  const filter = `local_id=eq.${restaurant.id}`
  const repair = () => {
    tables.refresh()
    readBusyDays()
    for (const [fecha, day] of days) {
      if ([page.day, page.formDay].includes(fecha)) day.refresh()
      else days.delete(fecha)
    }
  }
  backendClient
    .channel('reservas-panel')
    .onChange({ table: 'reservas', event: '*', filter }, hear)
    .onChange({ table: 'mesas', event: '*', filter }, tables.hear)
    .onChange({ table: 'salones', event: '*', filter }, readRestaurant)
    .onChange({ table: 'locales', event: '*', filter: `id=eq.${restaurant.id}` }, readRestaurant)
    .join(status => status === 'SUBSCRIBED' && repair())
  setInterval(repair, 30_000)
  addEventListener('online', repair)
  document.addEventListener('visibilitychange', () => document.hidden || repair())
}
