/** The catalogue of supplier prices, as it grows with the documents that are stored. */
import { randomUUID } from 'node:crypto'
import { beforeEach, expect, test } from 'vitest'
import { aRestaurant, callFunction, staff } from '../../../tests/support/callers.ts'
import { db, service, sql, startService } from '../../../tests/support/site.ts'
import matchInvoiceProducts from '../../functions/match-invoice-products.ts'
import storeExpense from '../../functions/store-expense.ts'
import type { Caller } from '../../server/database/index.ts'

// Stores suppliers' documents with chosen lines, has their products matched, and reads back the
// catalogue of prices that results. store and match are the two steps a document goes through, and
// scan does both; a test calls them apart when a step has to be repeated with the same id.
// local_id and manager are renewed before each test, so each has a restaurant of its own and can
// expect exact counts.
startService()

let local_id: string
let manager: Caller
beforeEach(async () => {
  local_id = await aRestaurant(db)
  manager = await staff(db, local_id, 'Manager')
})

/**
 * Sorted by name, which the tests rely on when they take a product by its place, as the third or
 * the last.
 */
const catalogue = () =>
  sql(
    `select nombre_display as name, unidad_base as unit, precio_ultimo::float as price, precio_anterior::float as before,
    ultima_variacion_pct::float as change, variacion_pendiente_revision as alert
    from productos_catalogo where local_id = $1::text::uuid order by nombre_display`,
    local_id,
  )

type Line = [product: string, price: number, unit?: string]
type File = { nombre: string; tipo: string; contenido: string }

async function store(
  fecha: string | null,
  lines: Line[],
  { id = randomUUID() as string, archivo = null as File | null, escandallos = true } = {},
) {
  const lineas = lines.map(([producto, precio_unitario, unidad = 'kg']) => ({
    producto,
    precio_unitario,
    unidad,
  }))
  // The sums stay the same whatever the lines say, so they need not add up with them. A given id
  // stores the same document again.
  const leida = { proveedor: 'Frutas Ortega', fecha, base_4: 10, iva_4: 0.4, total: 10.4, lineas }
  await storeExpense(
    { id, local_id, leida, tipo: 'factura', deducible: true, escandallos, archivo },
    manager,
    service.ground,
  )
  return id
}

const match = async (factura_id: string) => {
  const answer = await matchInvoiceProducts({ local_id, factura_id }, manager, service.ground)
  const { created, matched, pending } = answer as Record<string, { alerta?: boolean }[]>
  // Products created, lines matched, those of the matched that raise an alert, and lines left to
  // the owner. The third is part of the second: 0, 3, 1, 0 is three lines, not four.
  return [created.length, matched.length, matched.filter(one => one.alerta).length, pending.length]
}

const scan = async (...given: Parameters<typeof store>) => match(await store(...given))

test('a product is known by its name however it is written, and a rise by its threshold is told', async () => {
  // Four lines make three products: the discount at -3 is neither created nor left waiting.
  expect(
    await scan('2026-03-01', [
      ['Tomate pera', 2],
      ['Aceite de oliva', 8, 'L'],
      ['Descuento', -3],
      ['Limón', 1],
    ]),
  ).toEqual([3, 0, 0, 0])
  // Word order, case, accents and the spelling of units differ from the first document. From 2 to
  // 2.1 is 5 % and raises the alert, from 8 to 8.39 is 4.88 % and does not, and the lemon's 20 %
  // is a fall.
  const second = await store('2026-03-08', [
    ['PERA, TOMATE', 2.1, 'Kilos'],
    ['Aceite de oliva', 8.39, 'litros'],
    ['LIMON', 0.8],
  ])
  expect(await match(second)).toEqual([0, 3, 1, 0])
  // its answer was lost
  expect(await match(second)).toEqual([0, 3, 1, 0])
  // Matching twice must not enter the prices twice, or before would equal price. The names stay as
  // the first document wrote them.
  expect(await catalogue()).toEqual([
    { name: 'Aceite de oliva', unit: 'l', price: 8.39, before: 8, change: 4.88, alert: false },
    { name: 'Limón', unit: 'kg', price: 0.8, before: 1, change: -20, alert: false },
    { name: 'Tomate pera', unit: 'kg', price: 2.1, before: 2, change: 5, alert: true },
  ])

  // an old document turns up: it is history, and no news
  expect(await scan('2026-02-01', [['Tomate pera', 4]])).toEqual([0, 1, 0, 0])
  // a document that was misread goes, and what it told with it
  await sql('delete from facturas_gastos where id = $1::text::uuid', second)
  // Prices follow the date on the document, not the order of arrival. With 8 March gone, the 2 of
  // 1 March is the latest and the 4 of February the one before: (2 - 4) / 4 is -50 %.
  expect((await catalogue())[2]).toMatchObject({ price: 2, before: 4, change: -50, alert: false })
})

test('a name that is only alike, or another unit, is left to the owner, whose answer holds from then on', async () => {
  await scan('2026-03-01', [
    ['Tomate rama', 2],
    ['Leche entera', 1, 'l'],
  ])
  expect(
    await scan('2026-03-02', [
      ['Tomate rama extra', 3],
      ['Leche entera', 6, 'caja'],
      ['Lejía', 1, 'ud'],
    ]),
  ).toEqual([1, 0, 0, 2])
  const waiting = await sql<{
    id: string
    name: string
    found: { producto_catalogo_id: string; similaridad: number }[]
  }>(
    `select m.id::text, l.producto_nombre as name, candidatos_sugeridos as found from factura_linea_matches_pendientes m
     join factura_lineas l on l.id = factura_linea_id where m.local_id = $1::text::uuid and estado = 'pendiente' order by name`,
    local_id,
  )
  // The milk has the very same name and waits because of its unit. The tomato's 0.667 is enough to
  // be suggested, but not to be matched without asking.
  expect(waiting.map(({ name, found }) => [name, found.length, found[0].similaridad])).toEqual([
    ['Leche entera', 1, 1],
    ['Tomate rama extra', 1, 0.667],
  ])
  const [milk, tomato] = waiting
  const settle = (p_match_id: string, p_producto_id: string | null) =>
    callFunction(db, manager, 'resolver_match_pendiente', { p_match_id, p_producto_id })
  // null turns the suggested product down; an id accepts it.
  await settle(milk.id, null)
  await settle(tomato.id, tomato.found[0].producto_catalogo_id)
  // pressed twice
  await settle(tomato.id, null)
  // The accepted line brings its price along, and 2 to 3 is 50 %. The null that came second has
  // changed nothing.
  expect((await catalogue()).at(-1)).toMatchObject({ name: 'Tomate rama', price: 3, change: 50, alert: true })

  // Neither line waits again. The tomato is matched without an alert, its price still being 3, and
  // the milk by the box becomes a product of its own, the fourth in the catalogue.
  expect(
    await scan('2026-03-03', [
      ['Tomate rama extra', 3],
      ['Leche entera', 6, 'caja'],
    ]),
  ).toEqual([1, 1, 0, 0])
  expect(await catalogue()).toHaveLength(4)
})

test('an answer is lost, and the owner changes whether its products are for the kitchen', async () => {
  // With escandallos false no line is matched or created. Storing the same id again replaces that
  // choice, and match follows the latest one in both directions.
  const id = await store('2026-03-01', [['Pan', 1]], { escandallos: false })
  expect(await match(id)).toEqual([0, 0, 0, 0])
  await store('2026-03-01', [['Pan', 1]], { id })
  expect(await match(id)).toEqual([1, 0, 0, 0])
  await store('2026-03-01', [['Pan', 1]], { id, escandallos: false })
  expect(await match(id)).toEqual([0, 0, 0, 0])
})

test('a document is stored once with its file, and both go together', async () => {
  const id = randomUUID()
  // The stored name drops the accent, and º, spaces and brackets each become an underscore, so Nº
  // 12 turns into N__12.
  const archivo = { nombre: 'Fáctura Nº 12 (copia).pdf', tipo: 'application/pdf', contenido: btoa('%PDF') }
  await store(null, [['Pan', 1]], { id, archivo })
  await store(null, [['Pan', 1]], { id, archivo })
  const [{ archivo_url, files, lines }] = await sql<{ archivo_url: string; files: number; lines: number }>(
    `select archivo_url, (select count(*)::int from private.files where belongs_to = f.local_id) as files,
      (select count(*)::int from factura_lineas where factura_id = f.id) as lines
     from facturas_gastos f where local_id = $1::text::uuid`,
    local_id,
  )
  expect({ files, lines }).toEqual({ files: 1, lines: 1 })
  expect(archivo_url).toMatch(new RegExp(`^/files/facturas/${local_id}/\\d{13}_Factura_N__12__copia_\\.pdf$`))
  // whoever knows the address alone does not read it
  expect((await fetch(service.url + archivo_url)).status).toBe(404)

  await expect(store(null, [], { archivo: { ...archivo, tipo: 'text/html' } })).rejects.toThrow(
    'no se admite',
  )
  await sql('delete from facturas_gastos where id = $1::text::uuid', id)
  // Files are counted for the whole restaurant, so zero also shows that the refused text/html left
  // none behind.
  expect(await sql('select from private.files where belongs_to = $1::text::uuid', local_id)).toHaveLength(0)
})
