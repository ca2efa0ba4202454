/** The owner keeps the books: what suppliers have charged, the rent of every month, and the VAT that all of it leaves to pay. */
import { randomUUID } from 'node:crypto'
import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import type { Rows } from '../../domain/rows.ts'
import { callFunction, staff } from '../support/callers.ts'
import { newRestaurant, openOffice } from '../support/office.ts'
import { browser, service, sql, startSite } from '../support/site.ts'
import { loseNextAnswer } from '../support/waiter.ts'

// The cases build on one restaurant and one office page, which the setup fills before the single
// test starts. A sale and three invoices give the first sums, and each later step changes a figure
// that the next sums must show. The steps therefore depend on their order, and none can be run
// alone.
startSite()

let id: string
let office: Page
beforeAll(async () => {
  id = await newRestaurant(service)
  await sql(`update locales set nif_fiscal = 'B12345678'`)
  await sell(550)
  // The case has no else, so the invoice with base 10 gets a null date. The others get today in
  // the restaurant's own time zone, which puts them in the quarter that the summary opens with.
  await sql(`insert into facturas_gastos (local_id, proveedor, fecha_factura, base_imponible, iva_total, total)
    select '${id}', proveedor, case when base <> 10 then (now() at time zone zona_horaria)::date end, base, iva, base + iva
    from locales, (values ('Frutas <b>Lola</b>', 100, 4), ('Bodegas Gil', 50, 10.5), ('Sin fecha', 10, 1)) d (proveedor, base, iva)`)
  office = await openOffice({ service, browser }, '#dashboard', { id })
})

/**
 * Needs the id from the setup. The order is stored first because its payment refers to the id that
 * comes back, and each call carries a fresh key of its own.
 */
async function sell(price: number) {
  const { db } = service.ground
  const cashier = await staff(db, id, 'Cajero')
  const { comanda } = await callFunction<{ comanda: Rows['comandas'] }>(db, cashier, 'rpc_guardar_pedido', {
    p_pedido: {
      local_id: id,
      tipo: 'Para Llevar',
      datos_cliente: { nombre: 'Marta' },
      items: [{ nombre: 'Banquete', precio_unitario: price, cantidad: 1 }],
    },
    p_clave: randomUUID(),
  })
  await callFunction(db, cashier, 'rpc_cobrar_pedido', {
    p_comanda_id: comanda.id,
    p_importe: price,
    p_metodo_pago: 'Efectivo',
    p_clave: randomUUID(),
  })
}

const press = (name: string | RegExp) => office.getByRole('button', { name }).first().click()
const turnTo = (name: string) => office.getByRole('link', { name }).first().click()
/**
 * Waits until the text is visible and fails by timeout, so it serves as the assertion too.
 */
const see = (text: string | RegExp) => office.getByText(text).first().waitFor()

/** The four amounts of the summary. */
const sums = () => office.locator('#gestor-digital-view dl dd.money').allInnerTexts()

test('documents, a monthly expense and the tickets come together in the VAT of the quarter', async () => {
  await turnTo('Mi Gestor Digital')
  await see(/^— Q\d \d{4} \(auto\)$/)
  // Both dated invoices count: 104 + 60.50 = 164.50, with 4 + 10.50 = 14.50 of VAT. The 550 of the
  // sale holds 50 of VAT at ten percent, and 50 - 14.50 leaves 35.50.
  await expect.poll(sums).toEqual(['164.50 €', '14.50 €', '50.00 €', '35.50 €'])
  await see('A liquidar a Hacienda')

  await turnTo('Libro de gastos')
  await see('3 registros')
  const fruit = office.getByRole('row', { name: 'Frutas <b>Lola</b>' })
  await fruit.getByLabel('Categoría').selectOption('Alimentación')
  await see('Categoría actualizada')
  // The exact label picks the filter above the list and not the labels that merely contain the
  // word.
  await office.getByLabel('Categoría', { exact: true }).selectOption('Alimentación')
  await see('1 registros')
  await office.getByLabel('Categoría', { exact: true }).selectOption('Todas')

  const wine = office.getByRole('row', { name: 'Bodegas Gil' })
  const isDeductible = wine.getByLabel('Deducible')
  // Just one request fails, so the same click can succeed afterwards.
  await office.route(/\/rest\/facturas_gastos\?/, route => route.abort(), { times: 1 })
  await isDeductible.click()
  await see(/^Error: /)
  await expect.poll(() => isDeductible.isChecked()).toBe(true)
  await isDeductible.click()
  // The refused click stored nothing and the second one did, or the wine would not be the one row
  // here.
  await expect
    .poll(() => sql(`select proveedor from facturas_gastos where not deducible`))
    .toEqual([{ proveedor: 'Bodegas Gil' }])

  await turnTo('Recurrentes')
  await press('Nuevo recurrente')
  await office.getByLabel('Nombre').fill('Alquiler')
  await press('Guardar')
  await see('Nombre e importe son obligatorios')
  // A decimal comma is accepted: 100.10 plus 21 percent, 21.02, makes 121.12.
  await office.getByLabel('Importe base').fill('100,10')
  await press('Guardar')
  await see('121.12 €')
  await loseNextAnswer(office, '**/rpc/rpc_generar_gasto')
  await press('Generar ahora')
  await see(/^Error: /)
  await press('Generar ahora')
  await see('Gasto "Alquiler" registrado por 121.12 €')

  // The rent counts once although it was asked for twice: 164.50 + 121.12 = 285.62. Deductible VAT
  // is 4 + 21.02 = 25.02, and 50 - 25.02 = 24.98. The wine's 60.50 stays in the total.
  await turnTo('Resumen')
  // the wine's tax is no longer set against that of the sales
  await expect.poll(sums).toEqual(['285.62 €', '25.02 €', '50.00 €', '24.98 €'])

  // what has no date is in no quarter, until it gets one
  await turnTo('Cierre')
  await see('Una factura no tiene fecha')
  await turnTo('Libro de gastos')
  await office.getByLabel('Año').selectOption('Sin fecha')
  await see('1 registros')
  await press('Fecha: Sin fecha')
  // The day is asked of the database in the restaurant's time zone, as the machine running the
  // test may already be on another date.
  const [{ today }] = await sql<{ today: string }>(
    `select (now() at time zone zona_horaria)::date::text as today from locales where id = '${id}'`,
  )
  await office.getByLabel('Fecha de la factura').fill('2999-01-01')
  await press('Guardar')
  await see('Esa fecha no puede ser.')
  await office.getByLabel('Fecha de la factura').fill(today)
  await press('Guardar')
  await see('Fecha actualizada')
  expect(await sql('select from facturas_gastos where fecha_factura is null')).toEqual([])
  // The fruit invoice has a date, so it is out of sight until the filter on undated ones is
  // lifted.
  await office.getByLabel('Año').selectOption('Todos')
  await fruit.getByRole('button', { name: 'Eliminar factura' }).click()
  await office.getByRole('dialog').getByRole('button', { name: 'Eliminar' }).click()
  await see('Factura eliminada')
  // Three invoices and one rent, less the fruit.
  await see('3 registros')
})
