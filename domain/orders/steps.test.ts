/** What a step makes of orders as they stand by the time it is taken: the page and the service go by the same rules. */
import { describe, expect, test } from 'vitest'
import {
  cookingInCourse,
  moveBack,
  moveOf,
  movesOf,
  movesToPass,
  movesToTable,
  reversed,
} from './kitchen-steps.ts'
import type { LineState, OrderLine } from './order-line.ts'
import { type SeenLine, seeLine } from './seen-line.ts'
import { type Step, type StepOrder, stepAsSent, takeStep } from './steps.ts'

const now = '2026-05-04T13:00:00.000Z'
/**
 * Without a state the key is left out, and stateOf then reads the line as 'en_cocina'. So
 * undefined in the lists of states below stands for a line whose state nobody has set.
 */
const line = (nombre: string, estado_item?: LineState, more: Partial<OrderLine> = {}): OrderLine => ({
  nombre,
  cantidad: 1,
  precio_unitario: 10,
  ...(estado_item && { estado_item }),
  ...more,
})
const order = (...items: OrderLine[]): StepOrder => ({
  id: 'a',
  mesa_id: 't',
  estado: 'en_cocina',
  pagado: false,
  items,
})
/**
 * The place must hold a line: seeLine gives null for an empty one, and the cast would hide that.
 */
const see = ({ id, items }: StepOrder, position: number, dish?: number) => ({
  ...(seeLine(items, position, dish) as SeenLine),
  comanda_id: id,
})
/** As the service gets it, after the way through the network. */
const take = (stored: StepOrder, step: Step) =>
  takeStep(stored, JSON.parse(JSON.stringify(stepAsSent(step))), now)
const states = (changed: { items?: OrderLine[] } | null) => changed?.items?.map(item => item.estado_item)
const move = (...platos: (ReturnType<typeof moveOf> | null)[]): Step => ({
  que: 'mover',
  platos: platos.filter(one => one !== null),
})

describe('moving dishes', () => {
  test('the tapped dish is moved, not an earlier one of the same name, nor one that others have moved', () => {
    // The two soups differ in creado_el alone, one of the keys by which a line is known again.
    const drawn = order(line('Sopa', 'en_pase'), line('Sopa', 'en_pase', { creado_el: now }), line('Flan'))
    const step = move(moveOf('a', see(drawn, 1), 'servido'))
    expect(states(take(drawn, step))).toEqual(['en_pase', 'servido', undefined])
    // With the first soup gone the tapped one stands at place 0 instead of 1, and is still found
    // by its keys.
    expect(states(take(order(...drawn.items.slice(1)), step))).toEqual(['servido', undefined])
    // The state is not among those keys, so the cancelled soup is still the same line, yet the
    // move must leave it alone.
    const gone = order(drawn.items[0], line('Sopa', 'cancelado', { creado_el: now }))
    expect(take(gone, step)).toBeNull()
    expect(take({ ...drawn, id: 'b' }, step)).toBeNull()
  })

  test('all units that were tapped are moved, also where one was paid on its own since, and no others', () => {
    const drawn = order(line('Sopa', 'en_pase', { cantidad: 3 }), line('Sopa', 'en_pase'))
    const [soups, another] = drawn.items
    // The tap meant three units. The lines of 1 and 2 use them up, so the last soup stays,
    // although it is equal in all keys that are compared.
    const since = order({ ...soups, cantidad: 1, pagado_el: now }, { ...soups, cantidad: 2 }, another)
    const step = move(moveOf('a', see(drawn, 0), 'servido'))
    expect(states(take(since, step))).toEqual(['servido', 'servido', 'en_pase'])
    // Taken twice, the step must not pass on to that last soup: the served lines still account for
    // the three units.
    expect(take({ ...since, ...take(since, step) }, step)).toBeNull()
  })

  test('a dish inside a set-menu line moves on its own, and back', () => {
    const drawn = order(
      line('MENÚ', undefined, { isMenuHeader: true, subItems: [line('Sopa'), line('Flan')] }),
    )
    const moved = take(drawn, move(moveOf('a', see(drawn, 0, 1), 'en_pase')))
    expect(moved?.items?.[0].subItems?.map(dish => dish.estado_item)).toEqual([undefined, 'en_pase'])
    // A step gives just the changed columns, so they are laid over the order to get what is stored
    // next.
    const then = { ...drawn, ...moved }
    const back = take(then, move(moveBack('a', see(then, 0, 1))))
    expect(back?.items?.[0].subItems?.[1].estado_item).toBe('en_cocina')
  })

  // The last column is the order's new estado; undefined means that the step leaves it alone.
  // Payment in advance (pagado with estado 'en_cocina') does not keep an order from becoming
  // 'listo', but 'pagada' and 'en_reparto' are not overwritten. The flan is served in every case.
  test.each<[string, Partial<StepOrder>, LineState, string | undefined]>([
    ['open', {}, 'servido', 'listo'],
    ['to be taken along and paid in advance', { pagado: true }, 'servido', 'listo'],
    ['with a cancelled dish', {}, 'cancelado', 'listo'],
    ['with a dish that still cooks', {}, 'en_cocina', undefined],
    ['paid meanwhile', { estado: 'pagada', pagado: true }, 'servido', undefined],
    ['already on its way', { estado: 'en_reparto' }, 'servido', undefined],
  ])('the last dish makes an order ready: one %s', (_name, standing, other, estado) => {
    // The discount has no state and must not count as an unserved dish, or no order here would
    // become ready.
    const shown = order(
      line('Sopa', other),
      line('Flan', 'en_pase'),
      line('-10 %', undefined, { es_descuento: true }),
    )
    const stored = take({ ...shown, ...standing }, { que: 'mover', platos: movesToTable(shown) })
    expect(stored?.estado).toBe(estado)
    expect(states(stored)).toEqual([other, 'servido', undefined])
  })

  test('food goes on where the money was given back, and a dessert still to be chosen goes nowhere', () => {
    // 'Para más tarde' is the name that isToBeChosen looks for, so this line is left out although
    // its state is 'en_cocina'.
    const drawn = order(line('Para más tarde', 'en_cocina'), line('Flan'))
    expect(movesToPass(drawn).map(({ line: { nombre } }) => nombre)).toEqual(['Flan'])
    const refunded = { ...drawn, estado: 'cancelada', pagado: false }
    expect(take(refunded, { que: 'mover', platos: movesToPass(drawn) })).toEqual({
      items: [drawn.items[0], { ...drawn.items[1], estado_item: 'en_pase' }],
    })
  })

  test('undo takes back its own dishes only, and keeps what came later', () => {
    const before = order(line('Sopa', 'en_pase'), line('Flan', 'en_pase'))
    const moves = movesToTable(before)
    const after = take(before, { que: 'mover', platos: moves })?.items ?? []
    // Between the step and its undo the flan is cancelled and a coffee added, so just the soup is
    // still as the step left it.
    const since = {
      ...order(after[0], { ...after[1], estado_item: 'cancelado' }, line('Café')),
      estado: 'listo',
    }
    const undone = take(since, { que: 'mover', platos: reversed(moves) })
    expect(states(undone)).toEqual(['en_pase', 'cancelado', undefined])
    // With the soup back at 'en_pase' the order is no longer complete, so 'listo' has to go.
    expect(undone?.estado).toBe('en_cocina')
  })
})

describe('courses', () => {
  // Course 1 mixes a dish at 'en_pase', one without a state and a cancelled one; courses 2 and 5
  // are held, so starting 2 must leave 5 alone.
  const items = [
    line('Sopa', 'en_pase', { pase: 1 }),
    line('Pan', undefined, { pase: 1 }),
    line('Ternera', 'en_espera', { pase: 2, papel: { dice: 'en_espera', mesa: 't' } }),
    line('Flan', 'en_espera', { pase: 5 }),
    line('Vino', 'cancelado', { pase: 1 }),
  ]

  test('a cook who starts one serves what the screen shows, once, and has read it', () => {
    const drawn = order(...items)
    const [soup] = movesToTable(drawn)
    const step: Step = { que: 'marchar', pase: 2, servidos: [soup] }
    const marched = take(drawn, step)
    expect(states(marched)).toEqual(['servido', undefined, 'en_cocina', 'en_espera', 'cancelado'])
    expect(cookingInCourse(marched?.items ?? [], 2).map(dish => dish.nombre)).toEqual(['Ternera'])
    expect(marched?.items?.[2].papel).toEqual({ dice: 'en_cocina', mesa: 't' })
    expect(marched).not.toHaveProperty('ultimo_pase_marchado')
    const started = { ...drawn, ...marched }
    expect(take(started, step)).toBeNull()
    // taken back, it is as it was, on paper too
    const back = reversed([...movesOf(drawn, dish => (dish.pase === 2 ? 'en_cocina' : undefined)), soup])
    expect(take(started, { que: 'mover', platos: back })?.items).toEqual(drawn.items)
  })

  test('a waiter who releases one serves nothing, also in a bill that is paid', () => {
    const release: Step = { que: 'marchar', pase: 2 }
    const released = take(order(...items), release)
    expect(released).toMatchObject({
      estado: 'en_cocina',
      ultimo_pase_marchado: 2,
      ultimo_pase_marchado_el: now,
    })
    expect(states(released)).toEqual(['en_pase', undefined, 'en_cocina', 'en_espera', 'cancelado'])
    // Unlike a cook's start, a release leaves `papel` as it was, still 'en_espera'.
    expect(released?.items?.[2].papel?.dice).toBe('en_espera')
    expect(take({ ...order(...items), estado: 'pagada', pagado: true }, release)).not.toHaveProperty('estado')
    expect(take(order(line('Pan')), release)).toBeNull()
  })

  test('a finished order is cooked once more, and stays paid', () => {
    const done = { ...order(line('Sopa', 'servido'), line('Pan', 'cancelado')), estado: 'listo' }
    expect(take(done, { que: 'revivir' })).toMatchObject({ estado: 'en_cocina', kds_archivada: false })
    expect(states(take(done, { que: 'revivir' }))).toEqual(['en_cocina', 'cancelado'])
    expect(take({ ...done, estado: 'pagada' }, { que: 'revivir' })).not.toHaveProperty('estado')
  })
})

describe('the bill', () => {
  test('"Sale Ya" sets what the person wanted, even when another device was first', () => {
    const drawn = order(line('Sopa'))
    // The step carries the wanted value and does not flip the present one, or a second device
    // would undo the first.
    const step: Step = { que: 'urgente', urgente: true, plato: see(drawn, 0) }
    expect(take(drawn, step)?.items).toMatchObject([{ urgente: true, urgente_marcado_el: now }])
    expect(take(order(line('Sopa', undefined, { urgente: true })), step)).toBeNull()
    expect(take(drawn, { que: 'urgente', urgente: true })).toEqual({ urgente: true })
  })

  test('units go one by one and stay as cancelled ones; the last one takes the order along', () => {
    const papel = { dice: 'en_cocina', mesa: 't' } as const
    const drawn = order(line('Sopa', 'en_cocina', { cantidad: 2, papel }))
    // One entry in `platos` takes off one unit: 2 becomes 1 and a cancelled 1, and the same step
    // again cancels the rest.
    const step: Step = { que: 'quitar', platos: [see(drawn, 0)], menus_enteros: false }
    const once = take(drawn, step)
    expect(once).toEqual({
      items: [
        { ...drawn.items[0], cantidad: 1 },
        { ...drawn.items[0], cantidad: 1, estado_item: 'cancelado' },
      ],
    })
    const twice = take({ ...drawn, ...once }, step)
    expect(twice?.estado).toBe('cancelada')
    expect(states(twice)).toEqual(['cancelado', 'cancelado'])
    expect(take({ ...drawn, pagado: true }, step)).toBeNull()
    expect(take({ ...drawn, ...twice }, step)).toBeNull()
  })

  test('what two colleagues take off at once is gone once, and the same dish of another guest stays', () => {
    const drawn = order(line('Flan'), line('Flan'))
    const step: Step = { que: 'quitar', platos: [see(drawn, 0)], menus_enteros: false }
    const taken = { ...drawn, ...take(drawn, step) }
    expect(states(taken)).toEqual(['cancelado', undefined])
    // The step still means the first flan. It is cancelled already, and the equal one beside it
    // must not go in its place.
    expect(take(taken, step)).toBeNull()
    expect(take(taken, { ...step, platos: [see(taken, 1)] })?.estado).toBe('cancelada')
  })

  // A search that compares each of 800 seen dishes with each of 800 lines makes 640,000 pairs an
  // order and 128 million in all, and the limit has to hold against that growth.
  test('hundreds of set menus taken off in as many orders at once keep nobody else waiting', () => {
    const menus = Array.from({ length: 800 }, (_, n) =>
      line('Sopa', 'en_cocina', { parent_menu_id: `m${n}` }),
    )
    const orders = Array.from({ length: 200 }, () => order(...menus))
    const platos = menus.map((_, n) => see(orders[0], n))
    const began = performance.now()
    // Calling takeStep directly keeps the JSON round trip of `take` out of the measured time.
    for (const each of orders) takeStep(each, { que: 'quitar', platos, menus_enteros: true }, now)
    expect(performance.now() - began).toBeLessThan(3000)
  })

  test('a dessert left for later is chosen once, with its surcharge and note, and waits for its turn', () => {
    const menu = { parent_menu_id: 'm', es_menu: true }
    const main = line('Ternera', 'en_espera', { ...menu, pase: 2 })
    const later = line('Para más tarde', 'en_espera', {
      ...{ ...menu, pase: 3, id: 'x', precio_unitario: 0, nota: 'PEDIR LATER' },
    })
    // The main course is still held, so the dessert chosen next to it is held too; alone in its
    // order, as below, it starts at once.
    const waiting = order(later, main)
    const step = (postre = { nombre: 'Flan', suplemento: 2, notas: 'sin nata' }): Step => ({
      ...{ que: 'postre', plato: see(waiting, 0), postre },
    })
    const chosen = take(waiting, step())
    // The price is 0 plus the surcharge of 2. The new id and name also make this another line than
    // the one seen, so the step finds nothing the second time.
    expect(chosen?.items?.[0]).toMatchObject({
      ...{ id: 'x_resolved', nombre: 'Flan', estado_item: 'en_espera', nota: 'sin nata', precio_unitario: 2 },
    })
    expect(take(order(later), step())?.items?.[0].estado_item).toBe('en_cocina')
    expect(take({ ...waiting, ...chosen }, step())).toBeNull()
    // Payment is not among the keys that are compared, so the dessert is still found, but once
    // paid it can no longer be chosen; the same goes for a cancelled one.
    expect(take(order({ ...later, pagado_el: now }), step())).toBeNull()
    expect(take(order({ ...later, estado_item: 'cancelado' }), step())).toBeNull()
  })
})
