/** What stands on the tickets of the kitchen and of the customers. */
import { expect, test } from 'vitest'
import type { OrderLine } from '../orders/order-line.ts'
import type { Rows } from '../rows.ts'
import type { Part } from './document.ts'
import { dishesOfOrder } from './kitchen-dishes.ts'
import {
  type KitchenOrder,
  type KitchenTicket,
  kitchenTicket,
  kitchenTicketCopy,
  newOrder,
} from './kitchen-tickets.ts'
import { footerOf, letterheadOf } from './letterhead.ts'
import { type Receipt, receiptTicket } from './receipt.ts'
import { bagChecklist, takeawayReceipt } from './takeaway-tickets.ts'

const now = new Date(2026, 4, 4, 13, 5)

/** Its lines without the empty ones and the rules; codes as "QR …". */
const read = (ticket: Part[]) =>
  ticket
    .flatMap(part => ('text' in part ? part.text.split('\n') : part.qr ? [`QR ${part.qr}`] : []))
    .map(line => line.trimEnd())
    .filter(line => /[^-= ]/.test(line))

// ---------------------------------------------------------------- the kitchen

const forKitchen = (items: OrderLine[], more: Partial<KitchenOrder> = {}): KitchenTicket => ({
  title: newOrder,
  since: now,
  mayBeOut: false,
  orders: [
    {
      order: {
        id: '',
        tipo: 'Mesa',
        creado_el: now.toISOString(),
        urgente: false,
        notas_pedido: null,
        datos_cliente: { creado_por: 'Eva' },
        ...more,
      },
      dishes: dishesOfOrder(items),
    },
  ],
  table: '4',
  rank: dish => (dish.categoria_id === 'first' ? 1 : 99),
})
const head = ['  NUEVA COMANDA', 'MESA 4', '13:05', 'Eva']

/** A dish of a set menu as the waiters' pages send it. */
const ofMenu = (menu: string, pase: number, nombre: string): OrderLine => ({
  es_menu: true,
  menu_id: 'm',
  menu_nombre: 'MENU: Menú Día',
  parent_menu_id: menu,
  nombre,
  pase,
  nombre_pase: ['Primeros', 'Segundos'][pase - 1],
  notas: '[Menú Menú Día · Primeros]',
})

test.each<[string, OrderLine[], string[]]>([
  [
    'courses in their order, and in them the categories',
    [
      { nombre: 'Lubina', pase: 2 },
      { nombre: 'Pan', pase: 1 },
      { nombre: 'Sopa', pase: 1, cantidad: 2, categoria_id: 'first' },
    ],
    ['· · · 1º Plato · · ·', '2x Sopa', '1x Pan', '· · · 2º Plato · · ·', '1x Lubina'],
  ],
  ['one course has no heading', [{ nombre: 'Sopa', pase: 1 }], ['1x Sopa']],
  ['what is held says so', [{ nombre: 'Lubina', estado_item: 'en_espera' }], [' EN ESPERA', '1x Lubina']],
  [
    'options, notes and haste; what is cancelled, a discount or still to be chosen is not cooked',
    [
      { nombre: 'Entrecot', modifiers: [{ nombre: 'Poco hecho' }], notas: 'Sin sal', urgente: true },
      { nombre: 'Flan', estado_item: 'cancelado' },
      { nombre: 'Descuento', es_descuento: true },
      { nombre: 'Para más tarde' },
    ],
    [' ¡SALE YA!', '1x Entrecot', '  + Poco hecho', '  * Sin sal'],
  ],
  [
    'set menus together, equal dishes on one line',
    [ofMenu('a', 1, 'Sopa'), ofMenu('a', 2, 'Carne'), ofMenu('b', 1, 'Sopa'), ofMenu('b', 2, 'Pescado')],
    [
      '** MENÚ DÍA (x2) **',
      '· · · Primeros · · ·',
      '2x Sopa',
      '· · · Segundos · · ·',
      '1x Carne',
      '1x Pescado',
    ],
  ],
  [
    'a set menu that carries its dishes',
    [
      {
        nombre: 'MENU: Niños',
        isMenuHeader: true,
        _menuId: 'n',
        id: 'x',
        subItems: [{ nombre: 'Pasta', pase: 1, nombre_pase: 'Plato' }],
      },
    ],
    ['** NIÑOS **', '· · · Plato · · ·', '1x Pasta'],
  ],
  [
    'a long name goes on under itself',
    [{ nombre: 'Arroz meloso de carabineros' }],
    ['1x Arroz meloso de', '   carabineros'],
  ],
])('kitchen: %s', (_, items, lines) =>
  expect(read(kitchenTicket(forKitchen(items)))).toEqual([...head, ...lines]),
)

test('kitchen: the second copy goes through the courses, those of set menus among them', () => {
  const items = [{ nombre: 'Lubina', pase: 2 }, ofMenu('a', 1, 'Sopa'), ofMenu('a', 2, 'Carne')]
  expect(read(kitchenTicketCopy(forKitchen(items)))).toEqual([
    '  DOBLE COPIA NUEVA COMANDA',
    ...head.slice(1),
    '· · · Primeros · · ·',
    '1x Sopa',
    '· · · Segundos · · ·',
    '1x Lubina',
    '1x Carne',
  ])
})

test.each([
  ['21:30', 'RECOGER: 21:30'],
  ['2026-05-04T21:30', 'RECOGER: 04/05, 21:30'],
])('kitchen: an order taken along at %s says whose it is', (hora_recogida, pickUp) => {
  const notas_reparto = 'Alergia a frutos secos'
  const customer = { codigo_pedido: 'ana', nombre: 'ana', telefono: '600', hora_recogida, notas_reparto }
  expect(
    read(
      kitchenTicket({
        ...forKitchen([{ nombre: 'Sopa' }], { tipo: 'Para Llevar', datos_cliente: customer, urgente: true }),
        station: 'Fríos & más',
        mayBeOut: true,
      }),
    ),
  ).toEqual([
    '  FRÍOS & MÁS',
    ' POSIBLE DUPLICADO',
    'Mira si ya ha salido',
    ' ¡URGENTE!',
    'PARA LLEVAR',
    'CÓDIGO PEDIDO',
    'ANA',
    'Tel: 600',
    pickUp,
    'Hora pedido: 13:05',
    'Cajero/Cliente',
    '1x Sopa',
    ' NOTAS DEL PEDIDO',
    'Alergia a frutos secos',
  ])
})

// ---------------------------------------------------------------- customers

const paper = {
  head: letterheadOf({ name: 'Casa Paca', ticketDesign: {}, business: { nif: 'B1', iva: '10' } }),
  money: { symbol: '€', taxName: 'IVA' },
}
const payment = {
  ticket_fiscal_id: null,
  comanda_id: null,
  metodo_pago: 'Tarjeta',
  numero_ticket: '001-2026/0007',
}
const columns = (left: string, right: string) => left + ' '.repeat(42 - left.length - right.length) + right

const receipt = (given: Partial<Receipt>, more = {}) =>
  read(receiptTicket({ title: 'TICKET', lines: [], table: '4', ...given }, { ...paper, ...more }, now))

test('a receipt lists what was paid for, with its taxes, its number and the way to an invoice', () => {
  const lines: OrderLine[] = [
    { nombre: 'Café', precio_unitario: 1.5 },
    { ...ofMenu('a', 1, 'Sopa'), precio_unitario: 15 },
    { ...ofMenu('a', 2, 'Carne'), precio_unitario: 0 },
    { nombre: 'Café', precio_unitario: 1.5, cantidad: 2 },
    { nombre: 'Vino', precio_unitario: 20, estado_item: 'cancelado' },
    { nombre: 'Agua', precio_unitario: 2, pagado_el: '2026' },
    { nombre: 'Flan (🎁 REGALO)', precio_unitario: 0 },
    { nombre: 'Descuento: -10%', precio_unitario: -1.95, es_descuento: true },
  ]
  expect(
    receipt({ lines, payment: { ...payment, importe: 17.55 } }, { invoiceAddress: 'https://…/?id=1' }),
  ).toEqual([
    'CASA PACA',
    'NIF: B1',
    '001-2026/0007',
    columns('Mesa: 4', '4/5/2026, 13:05:00'),
    columns('3 Café', '4.50'),
    columns('1 Menú Día', '15.00'),
    '  - Sopa',
    '  - Carne',
    columns('1 Flan (REGALO)', '0.00'),
    columns('Descuento: -10%', '-1.95'),
    columns('Base imponible', '15.95 €'),
    columns('IVA (10%)', '1.60 €'),
    columns('TOTAL', '17.55 €'),
    'Pagado con: Tarjeta',
    'Gracias por su visita',
    'Escanea para solicitar factura completa',
    'QR https://…/?id=1',
  ])
})

test('a receipt says which pizza was the large one, however long their name is', () => {
  const nombre = 'Pizza mitad y mitad con alcachofas de Sanlúcar'
  const pizza = (size: string, precio: number): OrderLine => ({
    nombre,
    precio_unitario: precio,
    notas: `celíaca | ${size}`,
    opciones: [{ grupo: 'size', nombre: size, precio }],
  })
  const lines = [pizza('Mediana', 8), pizza('Grande', 12), pizza('Mediana', 8)]
  const named = (units: number, price: string) =>
    columns(`${units} ${nombre}`.slice(0, 41 - price.length), price)
  expect(receipt({ lines }).slice(3, 7)).toEqual([
    named(2, '16.00'),
    '    Mediana',
    named(1, '12.00'),
    '    Grande',
  ])
})

test('a restaurant that has only signed up has its address and telephone on its receipts', () => {
  const business = { direccion: 'Mayor 3', telefono: '956 1' }
  const head = letterheadOf({ name: 'Casa Luna', ticketDesign: {}, business })
  expect(receipt({}, { head })).toEqual(expect.arrayContaining(['Mayor 3', 'Tel: 956 1']))
})

test('the foot has what was written for it in either place, once, in whole words', () => {
  const thanks = '¡Gracias por venir al puerto!'
  const returns = 'Cambios y devoluciones en quince días, siempre con este ticket'
  const foot = (footer?: string, pie_ticket?: string) => {
    const ticketDesign = { footer: footerOf({ footer }, { pie_ticket }) }
    return receipt({}, { head: letterheadOf({ name: 'Casa Paca', ticketDesign, business: {} }) }).slice(-2)
  }
  expect(foot(thanks, thanks).at(-1)).toBe(thanks)
  expect(foot(undefined, returns)).toEqual([
    'Cambios y devoluciones en quince días,',
    'siempre con este ticket',
  ])
  expect(foot(thanks, 'Adiós')).toEqual([thanks, 'Adiós'])
})

test('an issued ticket brings its own seller, taxes, date and fingerprint', () => {
  const issued = {
    emisor_nif: 'B2',
    emisor_razon_social: 'Paca SL',
    base_imponible: 19,
    cuota_iva: 3,
    iva_desglose: [10, 21].map(tipo => ({ tipo, cuota: tipo / 10 })),
    fecha_emision: now.toISOString(),
    receptor_nif: 'B3',
    hash_actual: 'x'.repeat(20),
    qr_contenido: 'aeat',
    verifactu_modo: 'verifactu',
  } as unknown as Rows['tickets_fiscales']
  const lines = receipt({ payment: { ...payment, importe: 22 } }, { issued })
  expect(lines.slice(0, 4)).toEqual(['PACA SL', 'NIF: B2', '001-2026/0007', 'Cliente:  · NIF B3'])
  expect(lines).toEqual(
    expect.arrayContaining([
      columns('IVA (10%)', '1.00 €'),
      columns('IVA (21%)', '2.10 €'),
      `Huella ticket: ${'x'.repeat(16)}`,
      'QR aeat',
      'Factura emitida en Verifactu (RD 1007/2023)',
    ]),
  )
})

const beer: OrderLine = { nombre: 'Caña', precio_unitario: 2.75, cantidad: 4 }

test.each<[string, Partial<Receipt>, object, string[], string]>([
  [
    'what is given back keeps its quantity, and nobody invoices it',
    {
      lines: [
        { ...beer, precio_unitario: -2.75 },
        { nombre: 'Descuento', precio_unitario: 5.5, es_descuento: true },
      ],
      payment: { ...payment, importe: -5.5 },
    },
    { invoiceAddress: 'https://…' },
    [columns('4 Caña', '-11.00'), columns('Descuento', '5.50'), columns('TOTAL', '-5.50 €')],
    'QR',
  ],
  [
    'a gift card bears no tax',
    {
      lines: [{ nombre: 'Tarjeta Regalo', precio_unitario: 50 }],
      payment: { ...payment, tipo_pago: 'giftcard', importe: 50 },
    },
    {},
    ['Sin IVA: se aplica al canjearla', columns('TOTAL', '50.00 €')],
    'Base',
  ],
  [
    'a bill bears no tax on the tip',
    { title: 'PROFORMA', lines: [beer, { nombre: 'Propina', precio_unitario: 1 }], tip: 1 },
    {},
    [columns('Base imponible', '10.00 €'), columns('IVA (10%)', '1.00 €'), columns('TOTAL', '12.00 €')],
    'Pagado',
  ],
  [
    'printed abroad it says the time at the restaurant',
    {},
    { issued: { fecha_emision: '2026-05-04T11:05:00Z', hash_actual: '' }, timeZone: 'America/Mexico_City' },
    [columns('Mesa: 4', '4/5/2026, 5:05:00')],
    'QR',
  ],
])('on a receipt %s', (_, given, more, wanted, unwanted) => {
  const lines = receipt(given, more)
  expect(lines).toEqual(expect.arrayContaining(wanted))
  expect(lines.join()).not.toContain(unwanted)
})

test('a pro-forma says that it is none, and stays in its columns with a long bill', () => {
  const lines = Array.from({ length: 40 }, (_, place) => ({
    nombre: `${place} arroz meloso de carabineros con alioli de azafrán`,
    precio_unitario: 100 + place,
  }))
  const paper = receipt({ title: 'PROFORMA', lines }, { invoiceAddress: 'https://…' })
  expect(paper.slice(2, 4)).toEqual(['PROFORMA', '(DOCUMENTO NO FISCAL)'])
  expect(paper.filter(line => line.includes('arroz'))).toHaveLength(40)
  expect(paper.filter(line => line.length > 42)).toEqual([])
  expect(paper).toContain(columns('TOTAL', '4780.00 €'))
  expect(paper.join()).not.toMatch(/QR|Pagado/)
})

test('the receipt of an order taken along; platforms send their own invoices', () => {
  const sale = { tipo: 'Domicilio', items: [{ nombre: 'Sopa', precio: 11 }], total: 11, id: '1' }
  const ways = { ...paper, invoiceAddress: 'https://…' }
  const of = (more: object) => read(takeawayReceipt({ ...sale, datos_cliente: {}, ...more }, ways, now))
  expect(of({})).toContain('QR https://…')
  expect(of({ datos_cliente: { tipo_cobro: 'plataforma' } })).not.toContain('QR https://…')
  const datos_cliente = { metodo_pago: 'Efectivo' }
  expect(of({ datos_cliente })).toContain('Pagado con: Efectivo')
  const atTheDoor = of({ datos_cliente, owed: 11 })
  expect(atTheDoor).toContain('PENDIENTE DE COBRO')
  expect(atTheDoor).not.toContain('Pagado con: Efectivo')
  // it was paid, and grew since
  const larger = of({ datos_cliente, owed: 4 })
  expect(larger).toEqual(
    expect.arrayContaining([columns('YA PAGADO', '7.00 €'), columns('PENDIENTE DE COBRO', '4.00 €')]),
  )
  const tip = { nombre: 'Propina', precio_unitario: 2, es_propina: true }
  expect(of({ items: [...sale.items, tip], total: 13 })).toContain(columns('IVA (10%)', '1.00 €'))
  expect(of({ isProforma: true })).toEqual([
    'CASA PACA',
    'B1',
    'PRE-CUENTA',
    '(DOCUMENTO NO FISCAL)',
    columns('DOMICILIO', '4/5/2026, 13:05:00'),
    columns('1 Sopa', '11.00'),
    columns('Base imponible', '10.00 €'),
    columns('IVA (10%)', '1.00 €'),
    columns('TOTAL A PAGAR', '11.00 €'),
    'ESTE DOCUMENTO NO ES UN TICKET',
    'Solicite su ticket al pagar',
  ])
})

test('a bag is checked by its list; the rider finds the way by its code', () => {
  const bag = {
    nombre: 'Ana',
    items: [{ nombre: 'Sopa', notas: 'Con pan' }],
    total: 11,
    horaRecogida: '21:30',
  }
  const datosCliente = { direccion: 'Calle Sol 3', cambio_de: 20 }
  expect(
    read(bagChecklist({ ...bag, tipo: 'Domicilio', shortCode: '#A1', datosCliente }, paper.money, now)),
  ).toEqual([
    'DOMICILIO',
    '#A1',
    'DOMICILIO',
    '04/05/2026 - 13:05',
    'Ana',
    'ENTREGA: 21:30',
    'DIR: Calle Sol 3',
    'CHECKLIST BOLSA',
    '[ ] 1x Sopa',
    '    > Con pan',
    columns('TOTAL', '11.00 €'),
    'PENDIENTE DE COBRO',
    'CLIENTE PAGA CON: 20.00 €',
    'CAMBIO: 9.00 €',
    'ESCANEAR PARA RUTA',
    'QR https://www.google.com/maps/search/?api=1&query=Calle%20Sol%203',
  ])
  const larger = read(bagChecklist({ ...bag, datosCliente, owed: 4 }, paper.money, now))
  expect(larger).toEqual(expect.arrayContaining([columns('PENDIENTE DE COBRO', '4.00 €'), 'CAMBIO: 16.00 €']))
  const pickUp = read(bagChecklist({ ...bag, datosCliente, isPaid: true }, paper.money, now))
  expect(pickUp).toContain('RECOGIDA: 21:30')
  expect(pickUp).toContain('PAGADO - Tarjeta')
  expect(pickUp.join()).not.toMatch(/DIR|QR/)
})
