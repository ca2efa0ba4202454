import { createServer, type RequestListener } from 'node:http'
import type { AddressInfo } from 'node:net'
import fastify from 'fastify'
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest'
import { printToEpson, printWithRetries } from '../../apps/shared/printer.ts'
import { countryOf } from '../../domain/countries.ts'
import type { OrderLine } from '../../domain/orders/order-line.ts'
import {
  buildChivatoXml,
  buildTestTicketXml,
  buildTicketVentaXml,
} from '../../domain/tickets/basic-tickets.ts'
import { cut, line, picture, qrCode, ticketDocument } from '../../domain/tickets/document.ts'
import { groupedPassTicket, passTicket } from '../../domain/tickets/pass-tickets.ts'
import { saleTicket } from '../../domain/tickets/table-tickets.ts'
import trialPrinters from './printer.ts'
import { printOnPaper } from './printer-paper.ts'

const app = fastify({ forceCloseConnections: true })
let kitchen = ''
const now = new Date(2026, 4, 4, 13, 5)

beforeAll(async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  await app.register(trialPrinters, { prefix: '/impresora' })
  await app.listen({ port: 0 })
  kitchen = `localhost:${(app.server.address() as AddressInfo).port}/impresora/cocina`
})
afterAll(() => app.close())

const state = async () => (await app.inject('/impresora/estado')).json()

/** Sends a document as the pages do, and reads the paper. */
async function paperOf(document: string): Promise<string> {
  expect(await printToEpson(kitchen, document)).toEqual({ outcome: 'printed' })
  return (await state()).tickets[0].text
}

describe('tickets on paper', () => {
  const lines: OrderLine[] = [
    { nombre: 'Pan & <aceite>', cantidad: 2, precio_unitario: 1.75, modifiers: [{ nombre: 'Sin sal' }] },
    { nombre: 'Vino', precio_unitario: 9, estado_item: 'cancelado' },
    { nombre: 'Solomillo al foie con reducción de Pedro Ximénez', precio_unitario: 24 },
  ]

  test('a sale lists what was charged, the amounts at the right', async () => {
    const paper = await paperOf(
      saleTicket(
        { lines, table: '4', method: 'Efectivo', design: { cif: 'B1' }, money: countryOf(null).money },
        now,
      ),
    )
    expect(paper).toBe(`RESTAURANTE
B1

Mesa: 4  4/5/2026, 13:05:00
----------------------------------------
2x Pan & <aceite>                    3.50€
  + Sin sal
1x Solomillo al foie con reducción de Pedro Ximé
nez
                                    24.00€
----------------------------------------

TOTAL: 27.50€

Pagado con: Efectivo

GRACIAS POR SU VISITA`)
  })

  test('a marched course lists its set menus apart, equal dishes together', async () => {
    const dish = (nombre: string, nombre_pase: string, pase: number): OrderLine => {
      return { nombre, nombre_pase, pase, es_menu: true, menu_nombre: 'MENU: Día' }
    }
    const dishes = [
      dish('Merluza', 'SEGUNDOS', 2),
      dish('Sopa', 'Primeros', 1),
      { ...dish('Sopa', 'Primeros', 1), notas: 'sin sal' },
      dish('Merluza', 'SEGUNDOS', 2),
      { nombre: 'Flan', cantidad: 3 },
    ]
    const paper = await paperOf(groupedPassTicket('Fríos', { mesas: { numero_mesa: '7' } }, dishes, now))
    expect(paper).toBe(`MESA 7
Fríos  13:05
================================

################################
*** 2x DÍA ***
################################
PRIMEROS -----------------------
  1x SOPA
  1x SOPA
      * sin sal
SEGUNDOS -----------------------
  2x MERLUZA
################################

*** PLATOS DE CARTA ***
  3x FLAN
================================`)
  })

  test('a dish for a customer names the order and, when it is another text, the person', async () => {
    const order = {
      tipo: 'Para Llevar',
      datos_cliente: { codigo_pedido: 'abcdefghijklmnopqrst', nombre: 'Ana' },
    }
    const paper = await paperOf(passTicket(null, order, { nombre: 'Flan' }, now))
    expect(paper.split('\n').slice(0, 6)).toEqual([
      'PARA LLEVAR',
      'CÓDIGO',
      'ABCDEFGHIJKLMN',
      'ANA',
      '13:05',
      'COCINA',
    ])
  })

  test('the plain sale and kitchen tickets leave out what they are not given', async () => {
    const sale = await paperOf(buildTicketVentaXml({ mesa: '1', subtotal: 0, descuento: 0 }, now))
    expect(sale).toContain('Subtotal:                            0.00€')
    expect(sale).not.toMatch(/Descuento|IVA|factura/)
    expect(await paperOf(buildChivatoXml({ mesa: '1', pase: 2, items: [{}] }, now))).toMatch(
      /── PASE 2 ──\n=+\n1x PRODUCTO\n/,
    )
    expect(await paperOf(buildTestTicketXml(now))).toMatch(/Impresora conectada\n4\/5\/2026/)
  })

  test('each line has its own size, place and look; codes and pictures are drawn', () => {
    const paper = printOnPaper(
      `<epos-print xmlns="http://www.epson-pos.com/schemas/2011/03/epos-print">${ticketDocument([
        line('MESA', { align: 'center', width: 2, height: 2, em: true, reverse: true }),
        line('plano'),
        line('fin', { align: 'right', font: 'b' }),
        qrCode('hola', 4),
        picture({ width: 8, height: 1, data: 'gA==' }),
        { xml: '<barcode type="ean13" width="2" height="60" hri="below">841234567890</barcode>' },
        cut(),
      ])}</epos-print>`,
    )
    const plain = { width: 1, height: 1, em: false, reverse: false }
    expect(paper).toMatchObject([
      { runs: [{ text: 'MESA', x: 240, dots: 96, width: 2, height: 2, em: true, reverse: true }] },
      { runs: [{ text: 'plano', x: 0, dots: 60, ...plain }] },
      { runs: [{ text: 'fin', x: 549, dots: 27, font: 'font_b' }] },
      { kind: 'qr', text: 'hola', dots: 84 },
      { kind: 'picture', x: 284, dots: 1 },
      { kind: 'bars', x: 386, dots: 60, bars: expect.stringMatching(/^101[01]{89}101$/) },
      { runs: [{ text: '841234567890' }] },
      { kind: 'cut' },
    ])
  })
})

describe('sending', () => {
  const document = ticketDocument([line('Hola\u0007')])

  test('a printer that cannot print says why, and nothing comes out', async () => {
    const stop = (payload: object) => app.inject({ method: 'PUT', url: '/impresora/cocina', payload })
    const before = (await state()).tickets.length
    await stop({ paperOut: true })
    expect(await printToEpson(kitchen, document)).toEqual({ outcome: 'refused', code: 'EPTR_REC_EMPTY' })
    await stop({ coverOpen: true })
    expect(await printToEpson(kitchen, document)).toEqual({ outcome: 'refused', code: 'EPTR_COVER_OPEN' })
    await stop({})
    for (const wrong of [
      '<text>a & b</text>',
      '<barcode type="ean13">no es un número</barcode>',
      '<text bold="true">MESA 4</text>',
      '<text constructor="1">MESA 4</text>',
      '<sound layout="1" count="1"/>',
      '<cut type="full"/>',
      '<beep/>',
    ])
      expect(await printToEpson(kitchen, wrong)).toMatchObject({ code: 'SchemaError' })
    expect((await state()).tickets).toHaveLength(before)
    expect(await printToEpson(`http://${kitchen}`, document)).toEqual({ outcome: 'printed' })
  })

  test('a document without end or measure is refused at once, and one from another site too', async () => {
    const send = (document: string, type = 'text/xml') =>
      app.inject({
        method: 'POST',
        url: '/impresora/cocina/cgi-bin/epos/service.cgi?devid=local_printer',
        headers: { 'content-type': type, origin: 'https://elsewhere.example' },
        payload: `<epos-print xmlns="http://www.epson-pos.com/schemas/2011/03/epos-print">${document}</epos-print>`,
      })
    const start = performance.now()
    for (const endless of [
      '<image width="0" height="999999999"/>',
      `<barcode type="code39">${'A'.repeat(50_000)}</barcode>`,
      `<barcode type="code39" height="${'9'.repeat(300)}">A</barcode>`,
      '<barcode type="code39" height="255">A</barcode>'.repeat(2000),
      `<text>${'\n'.repeat(100_000)}</text>`,
    ])
      expect((await send(endless)).body).toContain('SchemaError')
    expect(performance.now() - start).toBeLessThan(3000)

    const answer = await send('<text>Hola</text>')
    expect(answer.headers).not.toHaveProperty('access-control-allow-origin')
    // what browsers send to other sites without asking
    expect((await send('<text>Hola</text>', 'text/plain')).statusCode).toBe(415)
  })

  /** A printer that counts the tickets it gets and treats them as told. */
  async function printerThat(
    answer: RequestListener,
    use: (address: string, got: () => number) => Promise<void>,
  ) {
    let got = 0
    const server = createServer((request, reply) => {
      if (request.method !== 'POST') return reply.end()
      got++
      answer(request, reply)
    }).listen(0)
    try {
      await use(`localhost:${(server.address() as AddressInfo).port}`, () => got)
    } finally {
      server.closeAllConnections()
      server.close()
    }
  }

  test.each<[string, RequestListener]>([
    ['never answers', () => {}],
    [
      'answers too late',
      (_request, reply) => void setTimeout(() => reply.end('<response success="true"/>'), 400),
    ],
    ['hangs up', request => request.socket.destroy()],
  ])('a ticket is sent only once to a printer that %s', (_name, answer) =>
    printerThat(answer, async (address, got) => {
      const result = await printWithRetries(address, document, { timeout: 200, waits: [1, 1] })
      expect([result, got()]).toEqual([{ outcome: 'doubt' }, 1])
    }),
  )

  test('a printer that was not reached or refused the request is tried again', async () => {
    expect(await printWithRetries('localhost:1', document, { waits: [1] })).toEqual({ outcome: 'failed' })
    let count = 0
    await printerThat(
      (_request, reply) => void reply.writeHead(count++ ? 200 : 500).end('<response success="true"/>'),
      async (address, got) => {
        const result = await printWithRetries(address, document, { waits: [1, 1] })
        expect([result, got()]).toEqual([{ outcome: 'printed' }, 2])
      },
    )
  })

  test.each([
    [`<response success='false' code=''/>`, { outcome: 'refused', code: 'Desconocido' }],
    ['<response SUCCESS = "False" code="X"/>', { outcome: 'refused', code: 'X' }],
    ['sin más', { outcome: 'printed' }],
  ])('the reply %s', (text, expected) =>
    printerThat(
      (_request, reply) => void reply.end(text),
      async address => expect(await printToEpson(address, document)).toEqual(expected),
    ),
  )
})
