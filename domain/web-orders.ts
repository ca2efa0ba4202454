/**
 * Ordering from home: what a restaurant sells, when, and for how much more. The page shows them, and the backend holds
 * orders to them. Days are "2027-01-31" and times "13:00", by the restaurant's clock.
 */
import { minutesOf } from './bookings.ts'
import { daysAfter } from './calendar.ts'
import { asMuchAs } from './countries.ts'
import { bringsOrders, type DeliveryZone, deliveryFee, type Point } from './delivery.ts'
import type { Issuer, PaidTicket } from './invoices/issuer.ts'
import type { Functions, Rows } from './rows.ts'
import { isPausaActive } from './service-pauses.ts'
import type { Moment } from './wall-clock.ts'
import { type WeekHours, weekdayAt } from './week-hours.ts'

/** By their names in the restaurant's settings. */
export type WebService = 'domicilio' | 'llevar'

/** The restaurant's public settings, as far as orders go by them. */
export type WebRules = Omit<
  Functions['get_public_local']['answer'][number],
  'id' | 'idiomas_carta' | 'bot_active' | 'waiter_call_active'
>

/** The club's prizes are on the list too, and some are not for sale. */
export const isForSale = ({ precio_base }: Pick<Rows['productos'], 'precio_base'>) => precio_base > 0

// ---------------------------------------------------------------- whether orders are taken at all

const refusals = {
  domicilio: {
    now: 'Ahora mismo no servimos a domicilio',
    today: 'Hoy no aceptamos pedidos a domicilio',
  },
  llevar: {
    now: 'Ahora mismo no aceptamos pedidos para llevar',
    today: 'Hoy no aceptamos pedidos para llevar',
  },
}

interface Circumstances {
  now: Moment
  /** The same in milliseconds. */
  instant: number
  /** There is a trial card page, for the demo alone. */
  takesTrialCards: boolean
  /** From where the restaurant delivers, where that is known. */
  from?: Point | null
}

/** Why nobody can order now; null when they can. The hours of an open day keep nobody from ordering. */
export function closureOf(
  rules: WebRules,
  service: WebService,
  { now, instant, takesTrialCards, from }: Circumstances,
): string | null {
  const day = closedDay(rules, now.date)
  if (day?.cerrado_completo) return day.motivo ? `Cerrado: ${day.motivo}` : 'Hoy permanecemos cerrados'
  if (day?.desde && day.hasta && isWithin(now.time, day.desde, day.hasta))
    return `Cerrado hasta las ${day.hasta}${day.motivo ? `: ${day.motivo}` : ''}`

  const pause = rules.pausa_servicios?.[service === 'domicilio' ? 'delivery' : 'llevar']
  if (isPausaActive(pause, instant)) return pause?.motivo || refusals[service].now

  const hasAccount = rules.config_impresoras.integraciones?.stripe_key || (takesTrialCards && rules.es_demo)
  if (!hasAccount || !isCardServiceOn(rules)) return 'Pedidos online temporalmente no disponibles'
  const reachesNobody = service === 'domicilio' && from === null && !listedCodes(rules).length
  if (!isSwitchedOn(rules, service) || reachesNobody) return refusals[service].now

  // the evening before may last into a day off
  if (isDayOff(rules, service, now.date) && !isOpen(rules, service, now)) return refusals[service].today
  const isEverOpen = isOpen(rules, service, now) || daysOffered(rules, service, now).length > 0
  return isEverOpen ? null : refusals[service].now
}

/** Card payments are on in a demo until somebody switches them off. */
export const isCardServiceOn = ({
  config_impresoras,
  es_demo,
}: Pick<Rows['locales'], 'config_impresoras' | 'es_demo'>) =>
  config_impresoras.integraciones?.stripe_enabled ?? es_demo

/** As the office has set it. */
export const isSwitchedOn = (
  rules: Pick<Rows['locales'], 'config_servicio' | 'reparto_activo'>,
  service: WebService,
) => (service === 'llevar' ? rules.config_servicio.takeaway !== false : bringsOrders(rules))

const closedDay = ({ dias_cerrados }: WebRules, fecha: string) =>
  Array.isArray(dias_cerrados) ? dias_cerrados.find(day => day.fecha === fecha) : undefined

const isWithin = (time: string, from: string, to: string) =>
  minutesOf(from) <= minutesOf(time) && minutesOf(time) < minutesOf(to)

/** Whether the service has no orders on that day of the week, whatever hours the delivery has then. */
const isDayOff = ({ horarios_servicios, horarios }: WebRules, service: WebService, fecha: string) =>
  (horarios_servicios?.[service] ?? horarios)?.[weekdayOf(fecha)]?.abierto === false

const weekdayOf = (fecha: string) => weekdayAt(new Date(`${fecha}T00:00Z`).getUTCDay())

// ---------------------------------------------------------------- when an order can be ready

/** An order for later is for one of so many days, today included. */
const daysAhead = 14

interface Stretch {
  open: string
  close: string
}

/** When an order can be ready on one day. */
export interface Window {
  min: string
  max: string
  turnos: Stretch[]
}

/** In minutes of the day. */
type Span = [from: number, to: number]

/** Null when nothing can be ready on that day. */
export function windowOn(rules: WebRules, service: WebService, fecha: string, now: Moment): Window | null {
  if (fecha < now.date) return null
  const prepared = (from: number) =>
    Math.ceil((Math.max(from, minutesOf(now.time)) + rules.tiempo_preparacion_min) / 5) * 5
  const spans = openOn(rules, service, fecha)
    .map(([from, to]): Span => [fecha === now.date ? prepared(from) : from, to])
    .filter(([from, to]) => from < to)
  if (!spans.length) return null
  const turnos = spans.map(([from, to]) => ({ open: timeOf(from), close: timeOf(to) }))
  return { min: turnos[0].open, max: turnos[turnos.length - 1].close, turnos }
}

/** The shifts of a day without the hours in which it is closed. */
function openOn(rules: WebRules, service: WebService, fecha: string): Span[] {
  const closed = closedDay(rules, fecha)
  if (closed?.cerrado_completo) return []
  const shifts = shiftsOn(rules, service, fecha)
    .map(untilMidnight)
    .map(shift => untilTillClosed(rules, fecha, shift))
  if (!closed?.desde || !closed.hasta) return shifts
  const [from, to] = [minutesOf(closed.desde), minutesOf(closed.hasta)]
  return shifts
    .flatMap(([begin, end]): Span[] => [
      [begin, Math.min(end, from)],
      [Math.max(begin, to), end],
    ])
    .filter(([begin, end]) => begin < end)
}

/** With the last till closed the shift is over; the next one begins by its hours. */
function untilTillClosed({ caja_cerrada }: WebRules, fecha: string, [from, to]: Span): Span {
  const [day, time] = caja_cerrada?.split('T') ?? []
  return day === fecha && from <= minutesOf(time) ? [from, Math.min(to, minutesOf(time))] : [from, to]
}

/** Until somebody sets the restaurant's hours it opens when the office shows it open. */
const usualDay = { inicio: '13:00', fin: '16:00' }

function shiftsOn(rules: WebRules, service: WebService, fecha: string): Span[] {
  const weekday = weekdayOf(fecha)
  const own: WeekHours | null | undefined = rules.horario_reparto ?? rules.horarios_servicios?.[service]
  const day: WeekHours[string] | undefined = own ? own[weekday] : (rules.horarios?.[weekday] ?? usualDay)
  if (!day || day.activo === false || isDayOff(rules, service, fecha)) return []
  const { turno2 } = day
  return [
    span(day.desde || day.inicio || '11:00', day.hasta || day.fin || '23:00'),
    ...(turno2?.activo
      ? [span(turno2.desde || turno2.inicio || '20:00', turno2.hasta || turno2.fin || '23:30')]
      : []),
  ]
}

const span = (begin: string, end: string): Span => [minutesOf(begin), minutesOf(end)]

const lastMinute = 24 * 60 - 1

/** A shift that ends after midnight takes orders for a time until then: later ones would be of the next day. */
const untilMidnight = ([from, to]: Span): Span => [from, to < from ? lastMinute : to]

const timeOf = (minutes: number) =>
  [Math.floor(minutes / 60), minutes % 60].map(part => String(part).padStart(2, '0')).join(':')

/** Whether somebody cooks then: an order that waits for its payment may be for an hour at which the restaurant is closed by now. */
export const isServedAt = (rules: WebRules, service: WebService, fecha: string, hora: string) =>
  openOn(rules, service, fecha).some(([from, to]) => from <= minutesOf(hora) && minutesOf(hora) <= to)

/** The days that an order can be for. */
export const daysOffered = (rules: WebRules, service: WebService, now: Moment) =>
  Array.from({ length: daysAhead }, (_, days) => daysAfter(now.date, days)).filter(
    fecha => slotsOf(windowOn(rules, service, fecha, now)).length > 0,
  )

/** Every quarter of an hour in which the window is open, its ends included. */
export function slotsOf(window: Window | null) {
  const slots = new Set<string>()
  for (const { open, close } of window?.turnos ?? [])
    for (let slot = Math.ceil(minutesOf(open) / 15) * 15; slot <= minutesOf(close); slot += 15)
      slots.add(timeOf(slot))
  return [...slots]
}

/** The fault of the time that somebody has chosen; nothing when the order can be ready then. */
export function wrongTime(
  rules: WebRules,
  service: WebService,
  { fecha, hora }: { fecha: string; hora: string },
  now: Moment,
): string | undefined {
  if (!fecha) return 'Selecciona el día'
  const window = daysOffered(rules, service, now).includes(fecha) && windowOn(rules, service, fecha, now)
  if (!window) return 'Ese día no está disponible para programar.'
  if (!hora) return 'Selecciona la hora'
  const shift = window.turnos.find(({ close }) => hora <= close)
  if (!shift) return `Hora más tardía: ${window.max}`
  if (hora < shift.open) return `Hora más temprana: ${shift.open}`
}

/** From when an order "as soon as possible" is made, where the kitchen is closed now; null while it is open. */
export function opensAgain(rules: WebRules, service: WebService, now: Moment) {
  if (isOpen(rules, service, now)) return null
  const [fecha] = daysOffered(rules, service, now)
  return fecha ? { fecha, hora: (windowOn(rules, service, fecha, now) as Window).min } : null
}

function isOpen(rules: WebRules, service: WebService, { date, time }: Moment) {
  const minute = minutesOf(time)
  const takesOrders = ([from, to]: Span) => from <= minute && (minute < to || to === lastMinute)
  if (openOn(rules, service, date).some(takesOrders)) return true
  // the evening before may not be over yet
  const before = daysAfter(date, -1)
  const { caja_cerrada } = rules
  const isTillClosed = ([from]: Span) =>
    caja_cerrada && `${before}T${timeOf(from)}` <= caja_cerrada && caja_cerrada <= `${date}T${time}`
  return (
    !closedDay(rules, before) &&
    shiftsOn(rules, service, before).some(
      shift => shift[1] < shift[0] && minute < shift[1] && !isTillClosed(shift),
    )
  )
}

// ---------------------------------------------------------------- what it costs besides the products

/** Settings may hold anything. */
const numberIn = (stored: unknown) => Number(stored) || 0

/** Without a zone, which needs the restaurant's place on the map, its one fee for all goes. */
export function feeOf(
  { config_servicio }: Pick<WebRules, 'config_servicio'>,
  service: WebService,
  zone: DeliveryZone | null,
  products: number,
) {
  if (service === 'llevar') return 0
  return zone ? deliveryFee(zone, products) : numberIn(config_servicio.tarifa_envio)
}

export function leastOrderOf(
  { config_servicio }: Pick<WebRules, 'config_servicio'>,
  service: WebService,
  zone: DeliveryZone | null,
) {
  if (service === 'llevar') return 0
  return zone ? zone.pedido_minimo : numberIn(config_servicio.minimo_delivery)
}

function listedCodes({ config_servicio }: Pick<WebRules, 'config_servicio'>) {
  const listed = config_servicio.codigos_postales_permitidos
  return (Array.isArray(listed) ? listed : []).map(code => String(code).trim()).filter(Boolean)
}

/** Where there are no zones, the restaurant delivers to the postcodes that it has listed, and nowhere else. */
export const isServed = (rules: Pick<WebRules, 'config_servicio'>, postcode: string) =>
  listedCodes(rules).includes(postcode.trim())

/** The most cashback that one order takes. */
export const cashbackCap = (currency: string) => asMuchAs(50, currency)

/** How much of a balance an order can take: it pays for products, never for the delivery. */
export const mostCashback = (balance: number, products: number, currency: string) =>
  Math.max(0, Math.min(balance, products, cashbackCap(currency)))

// ---------------------------------------------------------------- what its customer learns once it is paid

/** What becomes of the money when an order is not made or costs less: `amount` goes back, null when nothing was taken. */
export function refundInWords(amount: string | null, isByHand: boolean) {
  if (!amount) return 'No se te ha cobrado nada.'
  return isByHand
    ? `No hemos podido devolver ${amount} a tu tarjeta. Te los da el restaurante: llama o pásate por allí.`
    : `Te devolvemos ${amount} a la tarjeta. Según tu banco, tarda unos días en aparecer.`
}

export interface WebReceipt {
  tipo: Rows['comandas']['tipo']
  /** Where it is picked up, and whom to call. */
  restaurante: { nombre: string; direccion: string; telefono: string }
  /** With what was ordered. */
  ticket: PaidTicket
  vendedor: Issuer
  /** Leads to its invoice; null when there is nothing to invoice. */
  factura: string | null
}
