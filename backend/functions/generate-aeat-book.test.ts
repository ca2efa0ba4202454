/*
 * Checks the quarterly tax books and the mail that brings them to the accountant, on a fresh
 * restaurant and manager for each test. Sales go in through the same database functions that a
 * till calls, supplier invoices by plain inserts. The first test unpacks the workbooks and
 * compares rows and sums; the second replaces the mail sender and looks into the attached zip. The
 * order of the inserts and sales matters, as ticket numbers and totals are compared literally.
 */
import { strFromU8, unzipSync } from 'fflate'
import { beforeEach, expect, test } from 'vitest'
import type { QuarterSums } from '../../domain/quarter-books/books.ts'
import { quarterOf } from '../../domain/quarters.ts'
import { momentOf } from '../../domain/wall-clock.ts'
import { aRestaurant, callFunction, staff } from '../../tests/support/callers.ts'
import { db, service, sql, startService } from '../../tests/support/site.ts'
import type { Mail } from '../outside/mail.ts'
import type { Caller } from '../server/database/index.ts'
import generateAeatBook from './generate-aeat-book.ts'
import sendGestorEmail from './send-gestor-email.ts'

startService()

let restaurant: string
let manager: Caller
beforeEach(async () => {
  restaurant = await aRestaurant(db)
  manager = await staff(db, restaurant, 'Manager')
})

/**
 * Calls a database function as the manager; what is given comes last and could replace the
 * restaurant's id.
 */
const call = <Answer>(name: string, given: object) =>
  callFunction<Answer>(db, manager, name, { p_local_id: restaurant, ...given })

const sell = (importe: number) =>
  call<{ id: string; ticket_fiscal_id: string }>('rpc_registrar_pago', {
    p_tipo_pago: 'otro',
    p_importe: importe,
    p_metodo_pago: 'Efectivo',
    p_items: [{ nombre: 'Paella', cantidad: 1, precio_unitario: importe }],
  })

/**
 * The day in Madrid and not in UTC: shortly after midnight on the first of a quarter the two would
 * name different quarters.
 */
const today = momentOf(new Date(), 'Europe/Madrid').date
const quarter = { anio: Number(today.slice(0, 4)), trimestre: quarterOf(today) }

interface Answer extends Record<'recibidas_b64' | 'emitidas_b64' | 'resumen_b64', string> {
  stats: QuarterSums
  soportes: { proveedor: string }[]
}
const books = (of = quarter, caller = manager) =>
  generateAeatBook({ local_id: restaurant, ...of }, caller, service.ground) as Promise<Answer>

/** The rows of a workbook; an amount is a number. */
function rowsOf(workbook: string) {
  // A workbook is a zip, and its rows are in the XML of the first sheet.
  const sheet = strFromU8(unzipSync(Buffer.from(workbook, 'base64'))['xl/worksheets/sheet1.xml'])
  // No cell may hold a formula: sums have to be plain numbers, and a supplier's name that begins
  // with = has to stay text.
  expect(sheet).not.toMatch(/<f[ >]/)
  return [...sheet.matchAll(/<row>(.*?)<\/row>/gs)].map(([, row]) =>
    [...row.matchAll(/<c[^>]*?(?:\/>|>(.*?)<\/c>)/gs)].map(([, cell = '']) => {
      // A number sits in a `v` element. The text '0' is truthy, so a zero comes out as 0 and not
      // as an empty cell. Other cells lose their tags but keep their escapes, and a cell without
      // content becomes ''.
      const number = cell.match(/<v>(.*)<\/v>/)?.[1]
      return number ? Number(number) : cell.replace(/<[^>]+>/g, '')
    }),
  )
}

test('the books of a quarter hold each sale and each document once, and add up to the cent', async () => {
  // a receipt without a tax id, then tickets: one is taken back, and one is of a gift card, which bears no tax
  await sell(3.33)
  // Set after the first sale, so that 3.33 stays without a ticket number and the numbering starts
  // with 0.05.
  await sql(`update locales set nif_fiscal = 'B12345674' where id = '${restaurant}'`)
  // One after the other, as the ticket numbers compared below follow this order.
  for (const importe of [0.05, 19.99, 100.01]) await sell(importe)
  // This sale gets an invoice and is then taken back, so it appears as 50 and as -50 and adds
  // nothing to the sums.
  const { id, ticket_fiscal_id } = await sell(50)
  await callFunction(db, manager, 'crear_factura_cliente', {
    p_comanda_id: await callFunction(db, manager, 'rpc_enlace_factura', { p_venta_id: id }),
    p_cliente_nif: 'B87654323',
    p_cliente_nombre: 'Eventos Sol',
  })
  await call('rpc_vender_tarjeta_regalo', {
    p_id: crypto.randomUUID(),
    p_importe: 25,
    p_metodo_pago: 'Efectivo',
  })
  await callFunction(db, manager, 'rpc_emitir_rectificativa', {
    p_ticket_original_id: ticket_fiscal_id,
  })
  // two rates with a tax that was withheld, one that is not deductible, one without a date, one of long ago
  await sql(`insert into facturas_gastos (local_id, fecha_factura, proveedor, base_10, iva_10, base_21, iva_21,
      base_imponible, iva_total, total, deducible, archivo_url) values
    ('${restaurant}', '${today}', '=HYPERLINK("http://x")&<b>', 100, 10, 50, 10.5, 150, 20.5, 163, true, '/a.pdf'),
    ('${restaurant}', '${today}', 'Bar' || chr(1), 10, 1, 0, 0, 10, 1, 11, false, null),
    ('${restaurant}', null, 'Sin fecha', 0, 0, 10, 2.1, 10, 2.1, 12.1, true, null),
    ('${restaurant}', '2019-12-31', 'Antigua', 0, 0, 10, 2.1, 10, 2.1, 12.1, true, null)`)

  const { stats, soportes, ...files } = await books()
  // Expenses are 163 + 11 = 174; the invoice without a date and the one of 2019 stay out. Sales
  // are 3.33 + 0.05 + 19.99 + 100.01 = 123.38, without the gift card. Tax taken from that sum in
  // one go would be 11.22, not 11.21, so this catches rounding in the wrong place. The result is
  // 11.21 - 20.50 = -9.29.
  expect(stats).toMatchObject({
    recibidas_count: 2,
    gastos: 174,
    iva_soportado: 21.5,
    iva_soportado_deducible: 20.5,
    emitidas_count: 7,
    ventas: 123.38,
    // of each ticket by itself: 0.30 + 0.00 + 1.82 + 9.09
    iva_repercutido: 11.21,
    resultado: -9.29,
  })
  // Of the two invoices in the quarter one names a file.
  expect(soportes).toHaveLength(1)
  // The undated invoice is left out of the sums but must be reported; the one of 2019 has a date
  // and is not mentioned.
  expect(stats.sin_fecha).toEqual([{ proveedor: 'Sin fecha', numero: null, total: 12.1 }])

  const issued = rowsOf(files.emitidas_b64)
  // Tickets come in the order of their numbers, and the receipt without one comes last. The total
  // is 123.38 of sales and 25 for the gift card.
  expect(issued.map(row => row.at(-1))).toEqual([
    'Importe total',
    ...[0.05, 19.99, 100.01, 50, 25, -50, 3.33],
    148.38,
  ])
  // Base, tax, untaxed and total have to agree: 112.17 + 11.21 + 25 = 148.38.
  expect(issued.at(-1)?.slice(-4)).toEqual([112.17, stats.iva_repercutido, 25, 148.38])
  const year = today.slice(0, 4)
  // Row 5 is the gift card, as row 0 is the heading: no base and no tax, with its 25 in the
  // untaxed column.
  expect(issued[5].slice(7)).toEqual(['Tarjeta regalo', 0, 0, 25, 25])
  // The sale that was taken back keeps its row 0004; the correction is a row of its own that names
  // 0004 and has a number in the R series.
  expect(issued.slice(4, 7).map(row => row.slice(1, 6))).toEqual([
    ['F2', `001-${year}/0004`, '', `F-${year}-0001`, 'B87654323'],
    ['F2', `001-${year}/0005`, '', '', ''],
    ['R5', `001-${year}/0006`, `001-${year}/0004`, `R-${year}-0001`, 'B87654323'],
  ])
  expect(rowsOf(files.resumen_b64).map(row => `${row[0]} ${row.at(-1)}`)).toContain(
    'Tarjetas regalo vendidas (cuentan al usarse) 25',
  )
  const received = rowsOf(files.recibidas_b64)
  // The first invoice takes three rows: one for each rate, 110 and 60.5, and one for the 7.5 by
  // which its total of 163 falls short of 170.5. The invoice that is not deductible shows its tax
  // of 1, but 0 as deductible.
  expect(received.map(row => row.slice(-6))).toEqual([
    [
      'Tipo de IVA %',
      'Base imponible',
      'Cuota IVA soportado',
      'Cuota deducible',
      'Retenciones y otros',
      'Importe total',
    ],
    [10, 100, 10, 10, 0, 110],
    [21, 50, 10.5, 10.5, 0, 60.5],
    ['', 0, 0, 0, -7.5, -7.5],
    [10, 10, 1, 0, 0, 11],
    ['', 160, 21.5, 20.5, -7.5, 174],
  ])
  // The name arrives whole, as escaped text.
  expect(received[1][4]).toBe('=HYPERLINK(&#34;http://x&#34;)&#38;&#60;b&#62;')

  await expect(books({ anio: 2026, trimestre: 5 })).rejects.toThrow('No se entiende')
  await expect(books(quarter, await staff(db, restaurant, 'Cajero'))).rejects.toThrow('permiso')
})

test('the accountant gets them by mail, at the address of the settings and with no files of others', async () => {
  const sent: Mail[] = []
  const ground = {
    ...service.ground,
    settings: { ...service.ground.settings, mailUrl: 'smtp://mail.test' },
    mail: { isKept: false, send: async (one: Mail) => void sent.push(one) },
  }
  // Asks for the same quarter each time; the caller is what changes.
  const send = (caller = manager) => sendGestorEmail({ local_id: restaurant, ...quarter }, caller, ground)
  // The restaurant has no address for its accountant yet, and the request offers no way to name
  // one.
  await expect(send()).rejects.toThrow('Falta el email del gestor.')
  const other = await aRestaurant(db)
  // The name holds a link on purpose, as does a supplier's below: neither may turn up in the
  // mail's text.
  await sql(`update locales set nombre = 'Paca http://x.es', config_servicio = '{"gestor_email": "eva@gestoria.es"}'
    where id = '${restaurant}'`)
  // The second file belongs to the other restaurant, yet an invoice of this one points to it
  // below.
  await sql(`insert into private.files (bucket, path, media_type, content, belongs_to) values
    ('facturas', 'own.jpg', 'image/jpeg', 'photo', '${restaurant}'), ('facturas', 'other.jpg', 'image/jpeg', 'secret', '${other}')`)
  // The two equal invoices test that files of the same name do not overwrite each other in the
  // zip.
  await sql(`insert into facturas_gastos (local_id, fecha_factura, proveedor, total, archivo_url) values
    ('${restaurant}', '${today}', 'Lácteos', 125.5, '/files/facturas/own.jpg'),
    ('${restaurant}', '${today}', 'Lácteos', 125.5, '/files/facturas/own.jpg'),
    ('${restaurant}', '${today}', 'Ajena', 1, '/files/facturas/other.jpg'),
    ('${restaurant}', '${today}', 'Perdida', 5, '/a.pdf'),
    ('${restaurant}', null, 'Sin fecha', 12.1, null)`)
  // two scans that are too much for one mail
  await sql(`insert into private.files (bucket, path, media_type, content, belongs_to)
    select 'facturas', megabytes || '.pdf', 'application/pdf', convert_to(repeat('x', megabytes * 1024 * 1024), 'UTF8'), '${restaurant}'
    from unnest(array[10, 12]) megabytes`)
  // Together they are 22 MB: the scan of 10 MB goes along, while the one of 12 MB is named in the
  // text instead.
  await sql(`insert into facturas_gastos (local_id, fecha_factura, proveedor, total, archivo_url) values
    ('${restaurant}', '${today}', 'Bodega www.x.es', 900, '/files/facturas/12.pdf'),
    ('${restaurant}', '${today}', 'Harinas', 30, '/files/facturas/10.pdf')`)
  // another restaurant's file, and one that nobody has stored
  expect(await send()).toEqual({ enviado: true, faltan: 2, no_caben: 1 })
  expect(sent[0].to).toBe('eva@gestoria.es')
  expect(sent[0].text).not.toMatch(/:\/\/|www/)
  expect(sent[0].text).toContain(`no caben en un correo`)
  // The supplier's name has lost its web address, and the date is written with the day first.
  expect(sent[0].text?.split('\n').filter(words => words.startsWith('- '))).toEqual([
    `- ${today.split('-').reverse().join('/')} · Bodega · 900.00`,
  ])
  const files = unzipSync(sent[0].attachments?.[0].content ?? new Uint8Array())
  // The undated invoice belongs to no quarter, so the accountant hears of it in the readme.
  expect(strFromU8(files['LEEME.txt'])).toMatch(/SIN FECHA.*\n {2}- Sin fecha: 12\.10 €/)
  const names = Object.keys(files)
  expect(names).toContain(`soportes_Q${quarter.trimestre}_${quarter.anio}/${today}_Harinas_30.00.pdf`)

  const small = {
    ...ground,
    mail: {
      isKept: false,
      // Refuses large attachments as a mail server would and notes a mail only when it is
      // accepted, so the next entry in `sent` is the smaller second attempt.
      async send(mail: Mail) {
        if (Number(mail.attachments?.[0].content.length) > 5_000_000) throw new Error('552 too large')
        sent.push(mail)
      },
    },
  }
  // All four scans are left out now: the two of Lácteos and both large ones.
  expect(await sendGestorEmail({ local_id: restaurant, ...quarter }, manager, small)).toMatchObject({
    no_caben: 4,
  })
  // Five entries remain, the readme among them, and none is a scan.
  expect(Object.keys(unzipSync(sent[1].attachments?.[0].content ?? new Uint8Array()))).toHaveLength(5)
  // Without the two large scans the mails of the loop below stay small.
  await sql(`delete from facturas_gastos where local_id = '${restaurant}' and proveedor ~ 'Bodega|Harinas'`)
  // `names` is from the first mail. The accented letter has become an underscore, the second equal
  // name has got _2, and the other restaurant's file is absent.
  expect(names.filter(name => name.includes('_125') || name.includes('Ajena'))).toEqual([
    `soportes_Q${quarter.trimestre}_${quarter.anio}/${today}_L_cteos_125.50.jpg`,
    `soportes_Q${quarter.trimestre}_${quarter.anio}/${today}_L_cteos_125.50_2.jpg`,
  ])

  await expect(send(await staff(db, restaurant, 'Cajero'))).rejects.toThrow('permiso')
  // Two mails have gone out before and eight follow here, which makes ten; the next one is
  // refused.
  for (let more = 2; more < 10; more++) await send()
  await expect(send()).rejects.toThrow('demasiados correos')
})
