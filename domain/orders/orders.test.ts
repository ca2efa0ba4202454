import { describe, expect, test } from 'vitest'
import {
  cookingInCourse,
  isSigned,
  makeMoves,
  marchCourse,
  moveDish,
  movesBetween,
  releaseCourse,
  reversed,
  reviveOrder,
  serveDish,
  servePass,
  signMoved,
} from './kitchen-steps.ts'
import { chooseDessert, deleteLine, toggleUrgent } from './line-changes.ts'
import type { LineState, OrderLine } from './order-line.ts'
import { dishesAtPass, groupsAtPass } from './pass-list.ts'
import { totalOf, weighedPrice } from './prices.ts'
import { optionNames } from './readers.ts'
import { type SeenLine, seeLine } from './seen-line.ts'
import { isLiveAtTable, type Order } from './states.ts'

const now = '2026-05-04T13:00:00.000Z'
const line = (nombre: string, estado_item?: LineState, more: Partial<OrderLine> = {}): OrderLine => ({
  nombre,
  cantidad: 1,
  precio_unitario: 10,
  ...(estado_item && { estado_item }),
  ...more,
})
const order = (...items: OrderLine[]): Order => ({ estado: 'en_cocina', pagado: false, items })
const see = (from: Order, position: number, dish?: number) => seeLine(from.items, position, dish) as SeenLine
const states = (changed: { items: OrderLine[] } | null) => changed?.items.map(item => item.estado_item)

describe('prices', () => {
  test('a total leaves out cancelled lines and those paid on their own', () => {
    const lines = [
      line('Café', undefined, { cantidad: 3, precio_unitario: 1.1 }),
      line('Pan', 'cancelado'),
      line('Vino', 'servido', { pagado_el: now }),
      { nombre: 'Agua', precio: 2 },
      { nombre: 'Descuento', precio_unitario: -0.5 },
      line('Lo último que se borró', undefined, { _cancelled: true }),
    ]
    expect(totalOf(lines)).toBe(4.8)
  })

  test.each([
    [18, 'kg', 4.5],
    [2.4, '100g', 6],
    [0.02, 'g', 5],
    [18, null, 4.5],
  ])('250 g at %d per %s cost %d', (precio_por_kg, unidad_peso, price) => {
    expect(weighedPrice({ precio_por_kg, unidad_peso }, 250)).toBe(price)
  })
})

test.each<[Partial<OrderLine>, string[]]>([
  [{ modifiers: [{ nombre: 'Poco hecho' }], modificaciones: [{ opcion: 'Poco hecho' }] }, ['Poco hecho']],
  [{ modifiers: [], modificaciones: [{ opcion: 'Sin sal' }] }, ['Sin sal']],
  [{ modifiers: ['Al punto'] }, ['Al punto']],
  [{}, []],
])('the options of a line with %j', (chosen, names) => {
  expect(optionNames(line('Solomillo', undefined, chosen))).toEqual(names)
})

describe('orders of a table', () => {
  const at = Date.parse(now)
  const minutesAgo = (minutes: number) => new Date(at - minutes * 60_000).toISOString()
  const free = { id: 't1', estado: 'libre' }
  const busy = { id: 't1', estado: 'ocupada' }

  test.each([
    ['young on a free table', { creado_el: minutesAgo(9.9) }, free, true],
    ['ten minutes old on a free table', { creado_el: minutesAgo(10) }, free, false],
    ['of this morning on a busy table', { creado_el: minutesAgo(23 * 60) }, busy, true],
    ['of yesterday', { creado_el: minutesAgo(24 * 60) }, busy, false],
    ['without a time', {}, free, true],
    ['with an unreadable time', { creado_el: 'ayer' }, busy, false],
    ['paid', { pagado: true, estado: 'abierta' }, busy, false],
    ['cancelled', { estado: 'cancelado' }, busy, false],
    ['of another table', { mesa_id: 't2' }, busy, false],
  ])('%s', (_name, standing, table, isLive) => {
    expect(isLiveAtTable({ mesa_id: 't1', ...standing }, table, at)).toBe(isLive)
  })
})

describe('kitchen steps', () => {
  test('the tapped dish is served, not an earlier one of the same name', () => {
    const drawn = order(line('Sopa', 'en_cocina'), line('Sopa', 'en_pase', { creado_el: now }))
    expect(states(serveDish(drawn, see(drawn, 1)))).toEqual(['en_cocina', 'servido'])
  })

  test('whoever serves the last dish completes the order, unless it is paid', () => {
    const drawn = order(line('Pan', 'servido'), line('Sopa', 'en_pase'))
    expect(serveDish(drawn, see(drawn, 1))?.estado).toBe('listo')
    expect(serveDish({ ...drawn, estado: 'pagada' }, see(drawn, 1))).not.toHaveProperty('estado')
  })

  test('a dish is found again after lines before it were deleted, and left alone when somebody moved it', () => {
    const drawn = order(line('Pan'), line('Sopa', 'en_pase'), line('Flan'))
    const seen = see(drawn, 1)
    expect(states(serveDish(order(...drawn.items.slice(1)), seen))).toEqual(['servido', undefined])
    expect(serveDish(order(line('Pan'), line('Sopa', 'servido')), seen)).toBeNull()
    expect(serveDish(order(line('Pan')), seen)).toBeNull()
  })

  test('a dish inside a set-menu line moves on its own', () => {
    const menu = line('MENÚ: Día', undefined, {
      isMenuHeader: true,
      subItems: [line('Sopa'), line('Flan')],
    })
    const drawn = order(menu)
    const moved = moveDish(drawn, see(drawn, 0, 1), 'en_pase')
    expect(moved?.items[0].subItems?.map(dish => dish.estado_item)).toEqual([undefined, 'en_pase'])
  })

  test('marching a course serves the earlier ones and names the dishes to cook', () => {
    const items = [
      line('Sopa', 'en_pase', { pase: 1 }),
      line('Pan', undefined, { pase: 1 }),
      line('Ternera', 'en_espera', { pase: 2 }),
      line('Flan', 'en_espera', { pase: 5 }),
      line('Vino', 'cancelado', { pase: 1 }),
    ]
    const marched = marchCourse(order(...items), 2)
    expect(states(marched)).toEqual(['servido', 'servido', 'en_cocina', 'en_espera', 'cancelado'])
    expect(cookingInCourse(marched?.items ?? [], 2).map(dish => dish.nombre)).toEqual(['Ternera'])
    const since = order(...(marched?.items ?? []), line('Caldo', 'en_cocina', { pase: 1 }))
    expect(marchCourse(since, 2)).toBeNull()
  })

  test('releasing a course keeps the state of an order that was paid meanwhile', () => {
    const held = order(line('Flan', 'en_espera', { pase: 5 }))
    const release = { ultimo_pase_marchado: 5, ultimo_pase_marchado_el: now }
    expect(releaseCourse(held, 5, now)).toMatchObject({ estado: 'en_cocina', ...release })
    expect(releaseCourse({ ...held, estado: 'pagada' }, 5, now)).not.toHaveProperty('estado')
    expect(releaseCourse({ ...held, estado: 'cancelada' }, 5, now)).toBeNull()
    expect(releaseCourse(held, 2, now)).toBeNull()
  })

  /** What a step makes of an order when it is stored, planned on what the screen shows. */
  const store = (stored: Order, shown: Order, step: (order: Order) => { items: OrderLine[] } | null) =>
    makeMoves(stored, movesBetween(shown.items, step(shown)?.items ?? []))

  test.each<[string, Partial<Order>, LineState, string | undefined]>([
    ['open', {}, 'servido', 'listo'],
    ['to be taken along and paid in advance', { pagado: true }, 'servido', 'listo'],
    ['with a cancelled dish', {}, 'cancelado', undefined],
    ['paid meanwhile', { estado: 'pagada', pagado: true }, 'servido', undefined],
    ['already on its way', { estado: 'en_reparto' }, 'servido', undefined],
  ])('the last dish makes an order ready: one %s', (_name, standing, other, estado) => {
    const shown = order(
      ...[line('Sopa', other), line('Flan', 'en_pase'), line('-10 %', 'en_cocina', { es_descuento: true })],
    )
    const stored = store({ ...shown, ...standing }, shown, servePass)
    expect(stored?.estado).toBe(estado)
    expect(states(stored)).toEqual([other, 'servido', 'en_cocina'])
  })

  test('a step moves what the cook has seen: neither new lines nor dishes that others have moved', () => {
    const shown = order(line('Sopa', 'en_pase'), line('Pan', 'en_pase'), line('Flan', 'en_cocina'))
    const stored = order(line('Pan', 'en_pase'), line('Flan', 'en_pase'), line('Sopa', 'en_cocina'))
    expect(states(store(stored, shown, servePass))).toEqual(['servido', 'en_pase', 'en_cocina'])
  })

  test('a screen finds its own step again, also in a set menu, and no other', () => {
    const menu = line('MENÚ: Día', undefined, { isMenuHeader: true, subItems: [line('Sopa'), line('Flan')] })
    const before = order(menu, line('Pan'))
    const after = moveDish(before, see(before, 0, 1), 'en_pase')?.items ?? []
    const stored = signMoved(before.items, after, 'mine')
    expect([isSigned(stored, 'mine'), isSigned(stored, 'yours')]).toEqual([true, false])
    expect(stored[0].subItems?.map(dish => dish._paso)).toEqual([undefined, 'mine'])
    expect(stored[1]).toBe(before.items[1])
  })

  test('nothing moves in a cancelled order, nor a dessert that the guests have still to choose', () => {
    const held = order(
      line('Para más tarde', 'en_cocina', { pase: 3 }),
      line('Flan', 'en_espera', { pase: 5 }),
    )
    expect(states(marchCourse(held, 5))).toEqual(['en_cocina', 'en_cocina'])
    expect(moveDish(held, see(held, 0), 'en_pase')).toBeNull()
    const gone = { ...held, estado: 'cancelada' }
    expect([marchCourse(gone, 5), moveDish(gone, see(gone, 1), 'en_pase')]).toEqual([null, null])
  })

  test('reviving brings dishes back but never reopens a paid order', () => {
    const done = { ...order(line('Sopa', 'servido'), line('Pan', 'cancelado')), estado: 'listo' }
    expect(reviveOrder(done)).toMatchObject({ estado: 'en_cocina' })
    expect(states(reviveOrder(done))).toEqual(['en_cocina', 'cancelado'])
    expect(reviveOrder({ ...done, estado: 'pagada' })).not.toHaveProperty('estado')
  })

  test('undo takes back its own dishes only, and keeps what came later', () => {
    const before = order(line('Sopa', 'en_pase'), line('Flan', 'en_pase'))
    const after = servePass(before)?.items ?? []
    const back = reversed(movesBetween(before.items, after))
    const since = {
      ...order(after[0], { ...after[1], estado_item: 'cancelado' }, line('Café')),
      estado: 'listo',
    }
    const undone = makeMoves(since, back, 'parcial')
    expect(states(undone)).toEqual(['en_pase', 'cancelado', undefined])
    expect(undone?.estado).toBe('parcial')
    expect(makeMoves({ ...since, estado: 'pagada' }, back)).not.toHaveProperty('estado')
    expect(makeMoves({ ...since, estado: 'cancelada' }, back)).toBeNull()
  })
})

describe('lines', () => {
  test('"Sale Ya" sets the opposite of what was seen, even when another device was first', () => {
    const drawn = order(line('Sopa'))
    const seen = see(drawn, 0)
    expect(
      toggleUrgent(order(line('Sopa', undefined, { urgente: true })), seen, now)?.items[0],
    ).toMatchObject({
      urgente: true,
      urgente_marcado_el: now,
    })
  })

  test('deleting the last line cancels the order, which keeps it as a record', () => {
    const two = order(line('Sopa'), line('Pan', 'cancelado'), line('Flan'))
    expect(deleteLine(two, see(two, 0))).toEqual({ items: two.items.slice(1) })
    const one = order(line('Sopa'))
    expect(deleteLine(one, see(one, 0))).toEqual({
      items: [{ ...one.items[0], _cancelled: true }],
      estado: 'cancelada',
    })
    expect(deleteLine({ ...one, pagado: true }, see(one, 0))).toBeNull()
  })

  test('a dessert left for later is chosen once, with its surcharge and note', () => {
    const waiting = order(
      line('Para más tarde', 'en_espera', { id: 'x', precio_unitario: 0, nota: 'PEDIR LATER' }),
    )
    const seen = see(waiting, 0)
    const chosen = chooseDessert(waiting, seen, { nombre: 'Flan', suplemento: 2, notas: 'sin nata' })
    expect(chosen).toMatchObject({
      items: [
        {
          id: 'x_resolved',
          nombre: 'Flan',
          estado_item: 'en_cocina',
          nota: 'sin nata',
          precio_unitario: 2,
        },
      ],
    })
    expect(
      chooseDessert(order(...(chosen?.items ?? [])), seen, { nombre: 'Tarta', suplemento: 0 }),
    ).toBeNull()
  })
})

test('dishes at the pass are grouped by table, without those of an earlier seating', () => {
  const tables = ['10', '2'].map(numero_mesa => ({ id: numero_mesa, numero_mesa, sesion_actual_id: 'now' }))
  const sent = (id: string, mesa_id: string | null, sesion_id: string, more = {}) => ({
    ...order(line('Sopa', 'en_pase'), line('Para más tarde', 'en_pase'), line('Flan')),
    id,
    mesa_id,
    sesion_id,
    ...more,
  })
  const waiting = dishesAtPass(
    [
      sent('a', '10', 'now'),
      sent('b', null, '', { tipo: 'Para Llevar', datos_cliente: { nombre: 'Ana' } }),
      sent('c', '2', 'now'),
      sent('d', '2', 'before'),
    ],
    tables,
  )
  expect(groupsAtPass(waiting).map(group => [group.label, group.dishes.length])).toEqual([
    ['2', 1],
    ['10', 1],
    ['Llevar (Ana)', 1],
  ])
})
