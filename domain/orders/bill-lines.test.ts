/*
 * Builds orders in memory, turns them into bill lines and feeds those lines to the functions that
 * pay, cancel or give away units. The small builders set only the fields that a case needs. Many
 * checks pick lines by their place on the bill, so changing the items of an order shifts the
 * indexes further down in its test.
 */
import { expect, test } from 'vitest'
import { billLines, linesToPay, pickedNow } from './bill-lines.ts'
import { inviteUnit, takeOff } from './line-changes.ts'
import type { OrderLine } from './order-line.ts'
import { nameWithOptions } from './readers.ts'
import type { SeenLine } from './seen-line.ts'

const order = (id: string, ...items: OrderLine[]) => ({
  id,
  estado: 'en_cocina',
  creado_el: '2026-05-04T13:00:00Z',
  version: 0,
  items,
})
const line = (nombre: string, precio_unitario: number, more: Partial<OrderLine> = {}): OrderLine => ({
  nombre,
  precio_unitario,
  ...more,
})
/**
 * With a parent_menu_id in `more` the dishes are joined by that id, even across orders; without
 * one they count as loose and are joined by menu name, position and missing price.
 */
const ofMenu = (nombre: string, price: number, more: Partial<OrderLine> = {}) =>
  line(nombre, price, { es_menu: true, menu_nombre: 'Menú', ...more })
const paid = { pagado_el: '2026-05-04T14:00:00Z', metodo_pago_item: 'Efectivo' }

/**
 * The dishes follow the amount in the same array, so a row of two entries also says that the line
 * has none.
 */
const shown = (lines: ReturnType<typeof billLines>) =>
  lines.map(({ name, amount, dishes }) => [name, amount, ...dishes])

test('a bill has a line for each unit, one for each set menu whichever orders hold it, and its discounts', () => {
  const [a, b] = [{ parent_menu_id: 'a' }, { parent_menu_id: 'b' }]
  // Menu a costs 14 in the first order and 2 more in the second, which makes 16 where its first
  // dish stood. A quarter of Queso at 20 stays one line of 5, while two Caña become two lines.
  const lines = billLines(
    [
      order('1', line('Caña', 2.5, { cantidad: 2 }), ofMenu('Sopa', 14, a), ofMenu('Sopa', 14, b)),
      order(
        '2',
        line('Pan', 1, { estado_item: 'cancelado' }),
        ofMenu('Merluza', 2, a),
        line('Jamón', 10, paid),
      ),
      order('3', line('Cupón', -3, { es_club_discount: true }), line('Queso', 20, { cantidad: 0.25 })),
    ],
    { texto: '-10%', importe: 4.1 },
  )
  expect(shown(lines)).toEqual([
    ['Caña', 2.5],
    ['Caña', 2.5],
    ['Menú', 16, 'Sopa', 'Merluza'],
    ['Menú', 14, 'Sopa'],
    ['Jamón', 10],
    ['Cupón', -3],
    ['Queso', 5],
    ['Premio: -10%', -4.1],
  ])
  expect(lines.filter(each => each.kind === 'discount')).toHaveLength(2)
  expect(lines[2].orderIds).toEqual(['1', '2'])
  expect(lines[4]).toMatchObject({ paid: true, method: 'Efectivo' })
  // Both Caña lines stand for position 0 of order 1, so they become one entry of 2 units although
  // another line was picked between them.
  expect(linesToPay([lines[0], lines[3], lines[1]])).toMatchObject([
    { comanda_id: '1', position: 0, unidades: 2 },
    { comanda_id: '1', position: 2, unidades: 1 },
  ])
})

test('dishes of one name that cost differently are told apart by what makes the difference, and by no other words', () => {
  // The names of the options stand in the notes as well, behind the real note, so an allergy has
  // to be kept out of the name on the bill.
  const pizza = (
    price: number,
    note: string,
    ...opciones: [grupo: string, nombre: string, precio: number][]
  ) =>
    line('Margarita', price, {
      notas: [note, ...opciones.map(([, nombre]) => nombre)].filter(Boolean).join(' | '),
      opciones: opciones.map(([grupo, nombre, precio]) => ({ grupo, nombre, precio })),
    })
  const named = (...lines: OrderLine[]) => billLines([order('1', ...lines)]).map(nameWithOptions)
  // Small and large share this base, so it must not show up as their difference.
  const thin = ['base', 'Fina', 0] as const
  const small = pizza(8, 'ALERGIA: nueces', ['size', 'Pequeña', 0], [...thin])
  const large = pizza(12, '', ['size', 'Grande', 4], [...thin])
  const cheesy = pizza(9, '', ['size', 'Pequeña', 0], ['extras', 'Queso', 1])
  expect(named(small, large, line('Caña', 2))).toEqual(['Margarita · Pequeña', 'Margarita · Grande', 'Caña'])
  // The small one has no option that the other lacks, so it keeps its bare name.
  expect(named(small, cheesy)).toEqual(['Margarita', 'Margarita · Queso'])
  // The cancelled small pizza no longer counts, and the two large ones cost the same: nothing is
  // left to tell apart.
  expect(named(large, { ...large }, ofMenu('Margarita', 14), { ...small, estado_item: 'cancelado' })).toEqual(
    ['Margarita', 'Margarita', 'Menú'],
  )
})

test('a bill of dishes with hundreds of options keeps nobody waiting', () => {
  // All 200 dishes share a name but have different prices, and each of their 100 options has a
  // group of its own, so 20,000 groups are compared.
  const lines = Array.from({ length: 200 }, (_, place) => {
    const opciones = Array.from({ length: 100 }, (_, n) => ({
      grupo: `${place} ${n}`,
      nombre: `${n}`,
      precio: n,
    }))
    return line('Pizza', place, { opciones, notas: opciones.map(({ nombre }) => nombre).join(' | ') })
  })
  const began = performance.now()
  expect(billLines([order('1', ...lines)])[0].options).toHaveLength(99)
  // This is wall-clock time for the bill alone; the lines were made before the clock started.
  expect(performance.now() - began).toBeLessThan(3000)
})

test('dishes without a price belong to the set menu before them, unless something stands between', () => {
  // Agua ends the run that began with Sopa. Fruta then starts a run of its own, and without a
  // price it gets no line.
  const items = [
    ofMenu('Sopa', 12),
    ofMenu('Pollo', 0),
    ofMenu('Flan', 0),
    line('Agua', 2),
    ofMenu('Fruta', 0),
  ]
  expect(shown(billLines([order('1', ...items)]))).toEqual([
    ['Menú', 12, 'Sopa', 'Pollo', 'Flan'],
    ['Agua', 2],
  ])
})

test('of a set menu that was paid before its last course came, only the rest is open', () => {
  const menu = { parent_menu_id: 'a' }
  // Sopa starts the line as paid with 14. The unpaid Tarta resets it to unpaid and 0 before its
  // own 3 is added.
  const [whole] = billLines([order('1', ofMenu('Sopa', 14, { ...menu, ...paid }), ofMenu('Tarta', 3, menu))])
  expect(whole).toMatchObject({ paid: false, amount: 3 })
})

test('a set menu leaves the bill with its own dishes only, and what is paid stays', () => {
  const [a, b] = [{ parent_menu_id: 'a' }, { parent_menu_id: 'b' }]
  const placed = order(
    '1',
    ofMenu('Sopa', 14, a),
    ofMenu('Sopa', 14, b),
    ofMenu('Pollo', 0, a),
    line('Vino', 5, paid),
  )
  // Pollo joins the line of menu a, so the bill is menu a, menu b and wine, and the skipped entry
  // is menu b.
  const [first, , wine] = billLines([placed]).map(each => each.seen as SeenLine)
  expect(takeOff(placed, [first], true)?.items.map(each => each.estado_item)).toEqual([
    'cancelado',
    undefined,
    'cancelado',
    undefined,
  ])
  expect(takeOff(placed, [wine], true)).toBeNull()
})

test('a gift costs nothing, whether it is one of several units or a whole set menu; the others keep their price', () => {
  const menu = { parent_menu_id: 'a', precio_menu: 14 }
  const placed = order(
    '1',
    line('Caña', 2, { cantidad: 3 }),
    ofMenu('Sopa', 14, menu),
    ofMenu('Pollo', 0, menu),
  )
  // The three Caña take the first three lines, so the soup is the fourth. Both picks describe the
  // order as it was before any gift.
  const [beer, , , soup] = billLines([placed]).map(each => each.seen as SeenLine)
  const once = { ...placed, ...inviteUnit(placed, beer) }
  expect(shown(billLines([once]))).toEqual([
    ['Caña', 0],
    ['Caña', 2],
    ['Caña', 2],
    ['Menú', 14, 'Sopa', 'Pollo'],
  ])
  const twice = { ...once, ...inviteUnit(once, soup) }
  // The gift was split off from the other two Caña, so the menu now begins at position 2; both of
  // its dishes lose the menu price.
  expect(twice.items.slice(2)).toMatchObject([{ precio_menu: 0 }, { precio_menu: 0 }])
  // the one that is to be paid is taken off, though the gift stands where it stood
  expect(takeOff(twice, [beer], true)?.items.slice(0, 2)).toMatchObject([
    { cantidad: 1, es_regalo: true },
    { cantidad: 1 },
  ])
})

test('what was picked is found again, changed or moved, without what is gone', () => {
  const menu = ofMenu('Sopa', 14, { parent_menu_id: 'a' })
  const [beer, cake, steak] = [line('Caña', 2, { cantidad: 3 }), line('Tarta', 6), line('Bistec', 20)]
  const lines = billLines([order('1', beer, cake, steak, menu)])
  // Two of three Caña are picked, then Tarta, Bistec and the menu.
  const picked = linesToPay([lines[0], lines[1], lines[3], lines[4], lines[5]])
  // The paid Caña is not open any more. The unchanged one is taken before the gift, although the
  // gift stands nearer to the old position, hence 2 before 0. Tarta is gone, and Bistec is found
  // by its name despite a new note and price.
  const now = order(
    '1',
    { ...beer, cantidad: 1, ...paid },
    { ...beer, cantidad: 1, es_regalo: true, precio_unitario: 0 },
    { ...beer, cantidad: 1 },
    { ...steak, notas: 'poco hecho', precio_unitario: 18 },
    menu,
  )
  // The menu is found by its id in whichever order, so this later dish raises it from 14 to 15.
  const dessert = order('2', ofMenu('Flan', 1, { parent_menu_id: 'a' }))
  expect(shown(pickedNow(picked, [now, dessert]))).toEqual([
    ['Caña', 2],
    ['Caña', 0],
    ['Bistec', 18],
    ['Menú', 15, 'Sopa', 'Flan'],
  ])
  // The same beer in another order is no match, since loose dishes are tied to the order they were
  // picked from.
  expect(pickedNow(picked, [order('3', beer)])).toEqual([])
})
