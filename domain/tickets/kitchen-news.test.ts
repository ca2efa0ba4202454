/** A cook who reads nothing but paper: what comes out of the kitchen's printer after each thing that happens to an order. */
import { expect, test } from 'vitest'
import type { OrderLine } from '../orders/order-line.ts'
import { cancelled, notPrinted, onPaper, onPaperAt, toPrinters } from '../orders/paper.ts'
import { type KitchenPrinter, kitchenNews, type PrintedOrder } from './kitchen-news.ts'

/**
 * Months count from 0, so this is 4 May at 21:05, the time on tickets that tell of a change.
 */
const now = new Date(2026, 4, 4, 21, 5)

/**
 * Its times differ on purpose from `now`, so that an expected line shows which one was printed:
 * 20:15 is when the order was made, 20:40 since when it has waited for paper. `more` comes last
 * and overrides any field.
 */
const order = (items: OrderLine[], more: Partial<PrintedOrder> = {}): PrintedOrder => ({
  id: 'c0ffee',
  tipo: 'Mesa',
  creado_el: new Date(2026, 4, 4, 20, 15).toISOString(),
  sin_papel_desde: new Date(2026, 4, 4, 20, 40).toISOString(),
  urgente: false,
  notas_pedido: null,
  datos_cliente: { creado_por: 'Eva' },
  impresion_dudosa: false,
  items,
  ...more,
})

/**
 * Takes every dish and ranks all alike, so dishes of one course keep the order of the list.
 * Without a copy each ticket is expected once.
 */
const printer: KitchenPrinter = {
  key: 'cocina',
  isFor: () => true,
  rank: () => 1,
  numberOf: table => table ?? '—',
  hasCopy: false,
}

/** What comes out for the orders of a table, line by line, without rules and empty lines. */
const printed = (orders: PrintedOrder[], table: string | null = '1', again = false, key = 'cocina') =>
  kitchenNews(
    orders.map(one => ({ ...one, items: toPrinters(one.items, table, again) })),
    { ...printer, key },
    now,
    again,
  )
    .flatMap(part => ('text' in part ? part.text.split('\n') : []))
    .map(line => line.trim())
    .filter(line => /[^-= ]/.test(line))

/** The order once the kitchen has its ticket. */
const read = (one: PrintedOrder, table = '1') => ({ ...one, items: onPaper(toPrinters(one.items, table)) })

const soup: OrderLine = { nombre: 'Sopa', pase: 1 }
const steak: OrderLine = { nombre: 'Solomillo', pase: 2, estado_item: 'en_espera', modifiers: ['Poco hecho'] }
/**
 * The dishes taken from it carry what paper has said of them for table 1. The cases below change
 * their state or their table, and the printer tells the difference.
 */
const sent = read(order([soup, steak]))
const [readSoup, readSteak] = sent.items

// Each row holds a name, the order, the table where the guests sit now and the lines expected. A
// row with table 2 has guests who moved, as its read dishes are known on paper for table 1.
test.each<[string, PrintedOrder, string, string[]]>([
  [
    'a new order, with what is held',
    order([soup, steak]),
    '1',
    [
      ...['NUEVA COMANDA', 'MESA 1', '20:40', 'Eva', '· · · 1º Plato · · ·', '1x Sopa'],
      ...['· · · 2º Plato · · ·', 'EN ESPERA', '1x Solomillo', '+ Poco hecho'],
    ],
  ],
  ['what is known is not told again', sent, '1', []],
  [
    'an added dish',
    order([readSoup, readSteak, { nombre: 'Pan' }]),
    '1',
    ['AÑADIDO', 'MESA 1', '20:40', 'Eva', '1x Pan'],
  ],
  [
    'a released course, and what has to be known of it',
    order([readSoup, { ...readSteak, estado_item: 'en_cocina' }], { notas_pedido: 'Celíaca' }),
    '1',
    [
      ...['MARCHAR 2.º PASE', 'MESA 1', '21:05', 'Eva', '1x Solomillo', '+ Poco hecho'],
      ...['NOTAS DEL PEDIDO', 'Celíaca'],
    ],
  ],
  [
    'guests who have moved',
    order([{ ...readSoup, estado_item: 'en_pase' }, readSteak]),
    '2',
    ['CAMBIO DE MESA', 'MESA 1', 'A MESA 2', '21:05', 'EN ESPERA', '1x Solomillo', '+ Poco hecho'],
  ],
  [
    'a dish that is cancelled after they have moved: the cook looks for the old table',
    order([readSoup, cancelled(readSteak)]),
    '2',
    [
      ...['CANCELADA', 'MESA 1', '21:05', 'ANULADA', 'X 1x SOLOMILLO', '+ Poco hecho', 'NO PREPARAR'],
      ...['CAMBIO DE MESA', 'MESA 1', 'A MESA 2', '21:05', '1x Sopa'],
    ],
  ],
  [
    'an allergy that is told after the ticket: nothing is cooked twice',
    order(
      [readSoup, readSteak].map(dish => ({
        ...dish,
        papel: { dice: 'en_cocina', mesa: '1', otras_notas: true },
      })),
      { notas_pedido: 'Celíaca' },
    ),
    '1',
    [
      ...['CAMBIO DE NOTAS', 'MESA 1', '21:05', 'Celíaca', 'YA PEDIDO:'],
      ...['1x Sopa', 'EN ESPERA', '1x Solomillo', '+ Poco hecho'],
    ],
  ],
  ['what was cancelled before the kitchen heard of it', order([cancelled(soup)]), '1', []],
  [
    'what was cancelled when it was cooked',
    order([cancelled({ ...readSoup, estado_item: 'en_pase' })]),
    '1',
    [],
  ],
])('paper: %s', (_, one, table, lines) => {
  expect(printed([one], table)).toEqual(lines)
  // Once the kitchen has that ticket, the same order must print nothing more; otherwise dishes
  // would be cooked or stopped twice.
  expect(printed([read(one, table)], table)).toEqual([])
})

test('of an order that is taken along the cook knows whose it is, also when it is cancelled', () => {
  const bag = { nombre: 'Ana', codigo_pedido: 'R-12' }
  const taken = {
    ...order([{ ...soup, papel: { dice: 'en_cocina' } }]),
    tipo: 'Para Llevar',
    datos_cliente: bag,
  }
  // Checks only that these lines are among those printed, not their order or what else is there.
  expect(printed([{ ...taken, items: taken.items.map(cancelled) }], null)).toEqual(
    expect.arrayContaining(['CANCELADA', 'PARA LLEVAR', 'R-12', 'ANA', 'X 1x SOPA']),
  )
  // With neither name nor code the order goes by the end of its id: "c0ffee" gives "#FFEE".
  expect(printed([{ ...taken, items: [soup], datos_cliente: {} }], null)).toContain('#FFEE')
})

test('whatever changes while a ticket is on its way is told after it, unless it never came out', () => {
  // The dish is marked for the printer, but paper has not confirmed it yet. The cancellation then
  // meets three outcomes: printed, so the cook must be told; not printed, so there is nothing to
  // stop; unknown, which is treated like printed.
  const [onItsWay] = toPrinters([soup], '1')
  const gone = cancelled(onItsWay)
  expect(printed([order(onPaper([gone]))])).toContain('X 1x SOPA')
  expect(printed([order(notPrinted([gone]))])).toEqual([])
  // its till has died, and nobody knows
  expect(printed([order([gone])])).toContain('X 1x SOPA')
})

test('a station without paper gets its dishes later, and the others hear meanwhile what happens next', () => {
  // Only "cocina" has its paper. For the key "plancha" the same dishes are still unheard of.
  const [onlySoup, onlySteak] = onPaperAt(['cocina'], toPrinters([soup, steak], '1'))
  // Hides the outer `now` within this test: here it is the list of orders, while `printed` goes on
  // using the time.
  const now = [order([cancelled(onlySoup), { ...onlySteak, estado_item: 'en_cocina' }])]
  const told = printed(now)
  // Keeps titles and dish lines alone. "NUEVA" is let through so that a wrong new order for
  // "cocina" would show up.
  expect(told.filter(line => /^(CANCEL|MARCHAR|NUEVA|X? ?1x)/.test(line))).toEqual([
    ...['CANCELADA', 'X 1x SOPA', 'MARCHAR 2.º PASE', '1x Solomillo'],
  ])
  // The soup was cancelled before this station heard of it, so it is absent. The steak was
  // released meanwhile and no longer says "EN ESPERA".
  const late = ['NUEVA COMANDA', 'MESA 1', '20:40', 'Eva', '1x Solomillo', '+ Poco hecho']
  expect(printed(now, '1', false, 'plancha')).toEqual(late)
  // it still has none
  const later = [order(onPaperAt(['cocina'], toPrinters(now[0].items, '1')))]
  expect(printed(later)).toEqual([])
  expect(printed(later, '1', false, 'plancha')).toEqual(late)
})

test('once more: all that is to be cooked at a table on one ticket, each order with its own notes', () => {
  // The flan has been served, so it must not appear on the repeated ticket.
  const second = order([{ nombre: 'Lubina' }, { nombre: 'Flan', estado_item: 'servido' }], {
    notas_pedido: 'Alergia al marisco',
    creado_el: new Date(2026, 4, 4, 20, 50).toISOString(),
  })
  // The steak is on paper already and is printed all the same, because a repeat does not look at
  // what paper has said. The cancelled soup still gets its own ticket, ahead of the repeat.
  const first = order([cancelled(readSoup), readSteak])
  expect(printed([first, second], '1', true)).toEqual([
    // what has to be known beside it
    ...['CANCELADA', 'MESA 1', '21:05', 'ANULADA', 'X 1x SOPA', 'NO PREPARAR'],
    ...['REENVIO COMANDA', 'MESA 1', '21:05'],
    ...['PEDIDO 20:15', 'Eva', 'EN ESPERA', '1x Solomillo', '+ Poco hecho'],
    ...['PEDIDO 20:50', 'Eva', '1x Lubina', 'NOTAS DEL PEDIDO', 'Alergia al marisco'],
  ])
})
