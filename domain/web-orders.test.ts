/*
 * Holds the rules for orders from home to one made-up restaurant with lunch and dinner, of which
 * each case changes a few settings. The moment is handed in and stands on the same Friday
 * throughout, so the expected times follow from the shifts, the fifteen minutes of preparation and
 * the hours in which the restaurant or its till is closed. It asks first whether orders are taken,
 * then when they can be ready, and last what a delivery costs, whom it reaches and what cashback
 * pays.
 */
import { describe, expect, test } from 'vitest'
import type { Moment } from './wall-clock.ts'
import {
  closureOf,
  daysOffered,
  feeOf,
  isServed,
  leastOrderOf,
  mostCashback,
  opensAgain,
  slotsOf,
  type WebRules,
  windowOn,
  wrongTime,
} from './web-orders.ts'

/**
 * The rules look a day up by these names, written without accents; under another key its hours
 * would not be found.
 */
const everyDay = <Hours>(hours: Hours) =>
  Object.fromEntries(
    ['lunes', 'martes', 'miercoles', 'jueves', 'viernes', 'sabado', 'domingo'].map(day => [day, hours]),
  )
const twoShifts = everyDay({
  abierto: true,
  inicio: '13:00',
  fin: '16:00',
  turno2: { activo: true, inicio: '20:00', fin: '23:30' },
})

/**
 * As it stands, this restaurant takes orders for pick-up but not for delivery, since neither
 * delivery switch is on. `changes` replaces whole settings and does not merge them: a new
 * `config_impresoras` without a key leaves none.
 */
const restaurant = (changes: object = {}) =>
  ({
    config_servicio: {},
    horarios: twoShifts,
    horarios_servicios: {},
    dias_cerrados: [],
    pausa_servicios: {},
    tiempo_preparacion_min: 15,
    reparto_activo: null,
    horario_reparto: null,
    caja_cerrada: null,
    config_impresoras: { integraciones: { stripe_enabled: true, stripe_key: '••••' } },
    ...changes,
  }) as unknown as WebRules

/** A Friday. */
const today = '2027-01-01'
/**
 * The order rules work the weekday out from `date`, so 5 is only there to complete the type.
 */
const at = (time: string): Moment => ({ date: today, time, weekday: 5 })

describe('whether orders are taken', () => {
  const whole = { fecha: today, motivo: 'Fiesta', cerrado_completo: true }
  // The first minute belongs to the closed hours and the last does not: 16:00 is refused, 18:00 is
  // taken.
  const afternoon = { fecha: today, motivo: '', desde: '16:00', hasta: '18:00' }
  const pause = { pausado: true, motivo: 'Sin gas', hasta: null }
  // A pause of the delivery is stored under `delivery`, though the service is called `domicilio`.
  // In the night case it is 00:30 on a Friday off, but Thursday's shift from 20:00 to 01:30 still
  // runs, and an open kitchen outweighs the day off.
  const cases: [string, string, object, 'domicilio' | 'llevar', string | null][] = [
    ['on any open day, also at night', '03:00', {}, 'llevar', null],
    [
      'a closed day goes before a pause',
      '12:00',
      { dias_cerrados: [whole], pausa_servicios: { llevar: pause } },
      'llevar',
      'Cerrado: Fiesta',
    ],
    ['before the closed hours', '15:59', { dias_cerrados: [afternoon] }, 'llevar', null],
    ['from their first minute', '16:00', { dias_cerrados: [afternoon] }, 'llevar', 'Cerrado hasta las 18:00'],
    ['and again from their last', '18:00', { dias_cerrados: [afternoon] }, 'llevar', null],
    [
      'on a day off, while the evening before still lasts',
      '00:30',
      { horarios: { jueves: { inicio: '20:00', fin: '01:30' }, viernes: { abierto: false } } },
      'llevar',
      null,
    ],
    ['a pause', '12:00', { pausa_servicios: { delivery: pause } }, 'domicilio', 'Sin gas'],
    ['a pause of the other service', '12:00', { pausa_servicios: { delivery: pause } }, 'llevar', null],
    [
      'a pause that is over',
      '12:00',
      { pausa_servicios: { llevar: { ...pause, hasta: '2026-12-31T23:00Z' } } },
      'llevar',
      null,
    ],
    [
      'cards without a key',
      '12:00',
      { config_impresoras: { integraciones: { stripe_enabled: true } } },
      'llevar',
      'Pedidos online temporalmente no disponibles',
    ],
    [
      'the delivery’s own switch goes first',
      '12:00',
      { reparto_activo: true, config_servicio: { delivery: false } },
      'domicilio',
      null,
    ],
    [
      'also when it is off',
      '12:00',
      { reparto_activo: false, config_servicio: { delivery: true } },
      'domicilio',
      'Ahora mismo no servimos a domicilio',
    ],
    ['without either switch there is none', '12:00', {}, 'domicilio', 'Ahora mismo no servimos a domicilio'],
    ['the older switch', '12:00', { config_servicio: { delivery: true } }, 'domicilio', null],
    ['pick-up knows nothing of it', '12:00', { reparto_activo: false }, 'llevar', null],
    [
      'hours of its own on no day',
      '21:00',
      { reparto_activo: true, horario_reparto: everyDay({ activo: false }) },
      'domicilio',
      'Ahora mismo no servimos a domicilio',
    ],
    [
      'a weekday off',
      '12:00',
      { horarios_servicios: { llevar: { viernes: { abierto: false } } } },
      'llevar',
      'Hoy no aceptamos pedidos para llevar',
    ],
  ]
  test.each(cases)('%s', (_, time, changes, service, reason) => {
    // `instant` stays the same while the time varies, because only the end of a pause is measured
    // against it. The pause that is over ended the evening before.
    const now = { now: at(time), instant: Date.parse('2027-01-01T12:00Z'), takesTrialCards: false }
    // `closureOf` gives the first reason it meets, so cases with two reasons also fix their order:
    // the closed day is named before the pause.
    expect(closureOf(restaurant(changes), service, now)).toBe(reason)
  })
})

describe('when an order can be ready', () => {
  // Without a window the optional chaining gives `undefined`, which is how the table below writes
  // a day on which nothing can be ready.
  const turnosOn = (fecha: string, time: string, changes: object = {}) =>
    windowOn(restaurant(changes), 'llevar', fecha, at(time))?.turnos.map(
      ({ open, close }) => `${open}-${close}`,
    )
  // These hours fall on the day after `today`, where no preparation time is added, so what is left
  // of a shift shows just the cut.
  const closed = (desde: string, hasta: string) => ({
    dias_cerrados: [{ fecha: '2027-01-02', motivo: '', desde, hasta }],
  })

  // Today's start is the later of now and the opening, plus preparation, rounded up to five
  // minutes: 14:07 and 15 make 14:22, hence 14:25. At 15:50 that gives 16:05, past the end of
  // lunch, and the shift drops out. Delivery hours, once set, go for pick-up too: Saturday has
  // them without times and gets 11:00 to 23:00, while Sunday is not listed and has none.
  test.each<[string, string, string, object, string[] | undefined]>([
    ['today the kitchen needs its time', today, '12:00', {}, ['13:15-16:00', '20:15-23:30']],
    ['in steps of five minutes', today, '14:07', {}, ['14:25-16:00', '20:15-23:30']],
    ['a shift is over when nothing more can be ready', today, '15:50', {}, ['20:15-23:30']],
    ['so is the day', today, '23:20', {}, undefined],
    ['yesterday', '2026-12-31', '12:00', {}, undefined],
    ['tomorrow', '2027-01-02', '23:20', {}, ['13:00-16:00', '20:00-23:30']],
    [
      'closed hours cut both shifts',
      '2027-01-02',
      '12:00',
      closed('15:00', '21:00'),
      ['13:00-15:00', '21:00-23:30'],
    ],
    [
      'or one of them in two',
      '2027-01-02',
      '12:00',
      closed('14:00', '15:00'),
      ['13:00-14:00', '15:00-16:00', '20:00-23:30'],
    ],
    ['or leave nothing', '2027-01-02', '12:00', closed('12:00', '23:59'), undefined],
    [
      'the delivery’s hours go for all',
      '2027-01-02',
      '12:00',
      { horario_reparto: { sabado: { activo: true } } },
      ['11:00-23:00'],
    ],
    [
      'and for all of the week',
      '2027-01-03',
      '12:00',
      { horario_reparto: { sabado: { activo: true } } },
      undefined,
    ],
    [
      'but on a day off nothing is sold',
      '2027-01-02',
      '12:00',
      {
        horario_reparto: { sabado: { activo: true } },
        horarios_servicios: { llevar: { sabado: { abierto: false } } },
      },
      undefined,
    ],
    [
      'a night ends at midnight',
      '2027-01-02',
      '12:00',
      { horarios: everyDay({ inicio: '20:00', fin: '01:00' }) },
      ['20:00-23:59'],
    ],
    [
      'no hours are longer than a day',
      '2027-01-02',
      '12:00',
      { horarios: everyDay({ inicio: '-90000000:00', fin: '90000000:00' }) },
      ['00:00-24:00'],
    ],
  ])('%s', (_, fecha, time, changes, turnos) => {
    expect(turnosOn(fecha, time, changes)).toEqual(turnos)
  })

  test('a time is offered every quarter of an hour, in both shifts', () => {
    // At 15:20 lunch can be ready from 15:35, and the next quarter is 15:45. Dinner starts at
    // 20:15, as its preparation counts from the opening.
    const slots = slotsOf(windowOn(restaurant(), 'llevar', today, at('15:20')))
    expect(slots.slice(0, 4)).toEqual(['15:45', '16:00', '20:15', '20:30'])
    expect(slots.at(-1)).toBe('23:30')
  })

  test('two weeks are offered, without the days that are closed', () => {
    const days = daysOffered(
      restaurant({ horarios: { ...twoShifts, lunes: { abierto: false } } }),
      'llevar',
      at('23:20'),
    )
    // Of the fourteen days from 1 January, today has nothing left at 23:20, and 4 and 11 January
    // are Mondays.
    expect(days).toHaveLength(11)
    expect(days[0]).toBe('2027-01-02')
    expect(days.at(-1)).toBe('2027-01-14')
  })

  // The day is judged before the hour, so a missing hour is only named for a day on offer. 18:00
  // lies between the shifts and is measured against the first that ends later, which is dinner;
  // 23:45 is later than both.
  test.each([
    ['', '', 'Selecciona el día'],
    ['2027-02-01', '14:00', 'Ese día no está disponible para programar.'],
    [today, '', 'Selecciona la hora'],
    [today, '13:00', 'Hora más temprana: 13:15'],
    [today, '18:00', 'Hora más temprana: 20:15'],
    [today, '23:45', 'Hora más tardía: 23:30'],
    [today, '21:00', undefined],
  ])('%s %s: %s', (fecha, hora, wrong) => {
    expect(wrongTime(restaurant(), 'llevar', { fecha, hora }, at('12:00'))).toBe(wrong)
  })

  // At 23:45 the answer is tomorrow's 13:00 and not 13:15, because preparation is added for today
  // only.
  test.each([
    ['12:00', { fecha: today, hora: '13:15' }],
    ['13:00', null],
    ['23:45', { fecha: '2027-01-02', hora: '13:00' }],
  ])('at %s the kitchen opens again: %j', (time, opens) => {
    expect(opensAgain(restaurant(), 'llevar', at(time))).toEqual(opens)
  })

  // A closed till ends the shift that had begun by then and leaves later ones alone: closed at
  // 15:30, lunch is over, but dinner still opens at 20:00. After midnight the shift of the evening
  // before is the one it ends.
  test.each<[string, object, string, object | null]>([
    ['as soon as the till is closed', {}, '21:00', { fecha: '2027-01-02', hora: '13:00' }],
    ['not a minute before', {}, '20:59', null],
    ['while another is open', { caja_cerrada: null }, '21:00', null],
    ['from lunch to dinner', { caja_cerrada: `${today}T15:30` }, '15:40', { fecha: today, hora: '20:15' }],
    ['and at dinner no more', { caja_cerrada: `${today}T15:30` }, '20:00', null],
    [
      'in a night that ends at one',
      { horarios: everyDay({ inicio: '20:00', fin: '01:00' }), caja_cerrada: `${today}T00:10` },
      '00:15',
      { fecha: today, hora: '20:15' },
    ],
  ])('the kitchen is closed %s', (_, changes, time, opens) => {
    // `changes` comes last, so a case can put another closing time in place of 21:00, or none.
    const closed = restaurant({ caja_cerrada: `${today}T21:00`, ...changes })
    expect(opensAgain(closed, 'llevar', at(time))).toEqual(opens)
  })

  test('a restaurant without hours is open when the office shows it open', () => {
    // With no weekday in `horarios`, `shiftsOn` falls back on 13:00 to 16:00.
    const fresh = restaurant({ horarios: {} })
    expect(opensAgain(fresh, 'llevar', at('03:00'))).toEqual({ fecha: today, hora: '13:15' })
    expect(opensAgain(fresh, 'llevar', at('14:00'))).toBeNull()
  })

  test.each([
    ['23:59', null],
    ['00:59', null],
    ['01:00', { fecha: today, hora: '20:15' }],
  ])('at %s of a night that ends at one: %j', (time, opens) => {
    // The shift is cut at 23:59 for its own day, and that last minute still counts as open. From
    // midnight to 00:59 it is the shift of the day before that keeps the kitchen open.
    const late = restaurant({ horarios: everyDay({ inicio: '20:00', fin: '01:00' }) })
    expect(opensAgain(late, 'llevar', at(time))).toEqual(opens)
  })
})

test('a delivery costs what its zone says, and without zones the same for all', () => {
  const zone = { coste_envio: 2, pedido_minimo: 10, envio_gratis_desde: 30 } as never
  // The least order is stored as text here and must still come out as a number.
  const rules = restaurant({ config_servicio: { tarifa_envio: 3, minimo_delivery: '15' } })
  // The delivery is free from exactly 30 on, not only above it.
  expect([29.99, 30].map(products => feeOf(rules, 'domicilio', zone, products))).toEqual([2, 0])
  expect(feeOf(rules, 'domicilio', null, 99)).toBe(3)
  expect(leastOrderOf(rules, 'domicilio', zone)).toBe(10)
  expect(leastOrderOf(rules, 'domicilio', null)).toBe(15)
  // Pick-up costs nothing extra, even with a fee and a least order in the settings.
  expect([feeOf(rules, 'llevar', null, 5), leastOrderOf(rules, 'llevar', null)]).toEqual([0, 0])
})

test('without zones only listed postcodes are delivered to', () => {
  const listing = (codigos_postales_permitidos?: unknown) =>
    restaurant({ reparto_activo: true, config_servicio: { codigos_postales_permitidos } })
  expect(isServed(listing(['11540', '']), ' 11540 ')).toBe(true)
  // A blank entry is no postcode, so a list with nothing else serves nobody, like a missing one.
  for (const listed of [['11540'], [''], undefined]) expect(isServed(listing(listed), '28001')).toBe(false)
  // `null` says that the restaurant's place is not known, and only then do missing postcodes close
  // the delivery. The cases further up leave `from` out, which skips this check.
  const closure = (rules: WebRules, from: { lat: number; lng: number } | null) =>
    closureOf(rules, 'domicilio', { now: at('12:00'), instant: 0, takesTrialCards: false, from })
  expect(closure(listing(), null)).toBe('Ahora mismo no servimos a domicilio')
  expect(closure(listing(['11540']), null)).toBeNull()
  expect(closure(listing(), { lat: 36, lng: -6 })).toBeNull()
})

test('cashback pays for products, up to a limit', () => {
  // The least of three sums decides: the balance of 8, the products at 30, then the limit of 50.
  expect([mostCashback(8, 30, 'EUR'), mostCashback(100, 30, 'EUR'), mostCashback(100, 90, 'EUR')]).toEqual([
    8, 30, 50,
  ])
})
