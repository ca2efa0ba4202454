/** Who purchases reads the prices on a supplier's invoice, and writes recipes that cost what was paid. */
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { jsPDF } from 'jspdf'
import type { Page } from 'playwright-core'
import { afterAll, expect, test } from 'vitest'
import { sizes } from '../support/browser.ts'
import { newRestaurant } from '../support/office.ts'
import { enterPin } from '../support/pin.ts'
import { browser, service, sql, startSite } from '../support/site.ts'

/** What the model says of each page, one after the other. */
let answers: string[] = []
/**
 * Each request takes the next answer, whatever it asks, so a test has to set as many as it sends
 * pages. Once they run out, `content` is undefined and drops out of the JSON. Port 0 lets the
 * system pick a free one.
 */
const model = createServer((_, reply) =>
  reply.end(JSON.stringify({ choices: [{ message: { content: answers.shift() } }] })),
).listen(0, '127.0.0.1')
// `address()` is null until the server listens, and the settings below read the port as soon as
// this module loads.
await once(model, 'listening')
afterAll(() => model.close())

startSite({
  // no stand-in answers
  settings: { TRIAL_PRINTERS: '0', AI_URL: `http://127.0.0.1:${(model.address() as AddressInfo).port}` },
})

/**
 * The conflict is on the restaurant, so a second call replaces its key instead of failing.
 */
const setKey = (id: string, key: string | null) =>
  sql(
    `insert into ai_config (local_id, openrouter_api_key) values ($1::text::uuid, $2)
     on conflict (local_id) do update set openrouter_api_key = excluded.openrouter_api_key`,
    id,
    key,
  )

/** As a cook of the restaurant. */
async function openPage(id: string, name: string) {
  // Each call adds the cook again, so a test opens one page per restaurant.
  await sql(
    `insert into employees (local_id, nombre, rol, pin) values ($1::text::uuid, 'Toni', 'Cocina', '1357')`,
    id,
  )
  const page = await browser.newPage({ viewport: sizes.office })
  page.setDefaultTimeout(20_000)
  await enterPin(page, `${service.url}/admin-panel/login?local=${id}`, '1357')
  // A cook lands in the kitchen panel. Waiting for that lets the sign-in finish before the page is
  // sent elsewhere.
  await page.waitForURL('**/kitchen-panel/index')
  await page.goto(`${service.url}/procurement-panel/${name}`)
  return page
}

/**
 * Exact, because 'Guardar' would otherwise match 'Guardar Producto' too.
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()

/** What the page says in the browser's own dialog after `doing`. */
async function said(page: Page, doing: () => Promise<unknown>) {
  // Listening starts before `doing`, or a quick dialog would be missed. It is accepted in the
  // handler because an open dialog blocks the page, and the click within `doing` might never
  // return. If no dialog comes, the wait ends in a timeout and the test fails.
  const words = page.waitForEvent('dialog').then(async dialog => {
    await dialog.accept()
    return dialog.message()
  })
  await doing()
  return words
}

async function scan(page: Page) {
  await press(page, 'Subir Factura AI')
  // Two pages, because each is put to the model by itself and takes one of `answers`.
  const twoPages = new jsPDF().text('Albarán', 20, 20).addPage().text('Sigue', 20, 20)
  await page.getByLabel('Suelta aquí tu factura').setInputFiles({
    name: 'albarán.pdf',
    mimeType: 'application/pdf',
    buffer: Buffer.from(twoPages.output('arraybuffer')),
  })
}

test('an invoice brings ingredients and prices, and a recipe of them its price', async () => {
  const id = await newRestaurant(service)
  await setKey(id, 'sk-casa')
  // Both are on the invoice too: oil in the same unit, eggs in another.
  await sql(
    `insert into ingredientes (local_id, nombre, coste_unidad, unidad_medida)
     values ($1::text::uuid, 'Aceite', 5, 'l'), ($1::text::uuid, 'Huevos', 3, 'ud')`,
    id,
  )
  const line = (name: string, unit: string, price: number) => ({
    name,
    unit,
    price,
    quantity: 2,
    subtotal: 2 * price,
  })
  // The first page comes wrapped in a Markdown code fence, the second as bare JSON, and both have
  // to be read. 'ACEITE' in 'L' has to find the stored 'Aceite' in 'l', whatever the case.
  answers = [
    `\`\`\`json\n${JSON.stringify([line('Tomate pera', 'Kg', 2.4), line('ACEITE', 'L', 8)])}\n\`\`\``,
    JSON.stringify([line('Huevos', 'Caja', 30)]),
  ]
  const page = await openPage(id, 'inventory')
  await scan(page)
  // Eggs are stored by the piece but invoiced by the box, and the page says so before anything is
  // imported.
  await page.getByText('La factura va por Caja').waitFor()
  // the first try is stopped after the new ingredient has been stored
  await page.route('**/rest/ingredientes?*', route =>
    route.request().method() === 'PATCH' ? route.abort() : route.continue(),
  )
  expect(await said(page, () => press(page, 'Confirmar e Importar'))).toContain('Error al procesar los datos')
  // With the block lifted, the same button is pressed again on the same invoice, without another
  // scan.
  await page.unroute('**/rest/ingredientes?*')
  expect(await said(page, () => press(page, 'Confirmar e Importar'))).toContain('importados correctamente')
  // Oil goes from 5 to 8. Eggs stay at 3, since 30 is the price of a box and not of one egg. The
  // tomato is there once, although the import ran twice.
  expect(
    await sql(
      'select nombre, coste_unidad::float as cost from ingredientes where local_id = $1::text::uuid order by 1',
      id,
    ),
  ).toEqual([
    { nombre: 'Aceite', cost: 8 },
    { nombre: 'Huevos', cost: 3 },
    { nombre: 'Tomate pera', cost: 2.4 },
  ])

  await page.goto(`${service.url}/procurement-panel/recipes`)
  await page.getByLabel('Nombre').fill('Pan con tomate')
  await page.getByLabel('Raciones').fill('2')
  const search = page.getByPlaceholder('Buscar ingrediente...')
  await search.fill('tomate')
  await page.getByRole('button', { name: 'Tomate pera' }).click()
  await page.getByLabel('Cantidad de Tomate pera').fill('500')
  // 500 g at 2.40 a kilo cost 1.20, which is 0.60 for each of the 2 portions. The figure expected
  // is that divided by 0.30.
  await page.getByLabel('Costes').getByText('2.00€').waitFor()
  // what is missing is made on the spot
  await search.fill('Pan')
  await page.getByRole('button', { name: 'Crear "pan"' }).click()
  await page.getByLabel('Ud. Compra').selectOption('Ud')
  await page.getByLabel('Ud. Receta').selectOption('Ud')
  // The price is typed with a decimal comma. One piece at 1.20 brings the recipe to 2.40, or 1.20
  // a portion, so the figure doubles to 4.00.
  await page.getByLabel('Precio Ref.').fill('1,2')
  await press(page, 'Guardar Producto')
  await page.getByLabel('Cantidad de pan').fill('1')
  await page.getByLabel('Costes').getByText('4.00€').waitFor()
  // Not a full address, so saving has to stop with a message and leave the form open.
  await page.getByLabel('Dirección de la foto').fill('pan.jpg')
  await press(page, 'Guardar')
  await page.getByText('La dirección de la foto empieza por').waitFor()
  // A screenshot serves as the photo, so the upload gets a real JPEG.
  const buffer = await page.screenshot({ type: 'jpeg' })
  await page.getByLabel('Carrete').setInputFiles({ name: 'pan.jpg', mimeType: 'image/jpeg', buffer })
  // it takes the place of the address
  await expect.poll(() => page.getByLabel('Dirección de la foto').inputValue()).toBe('')
  expect(await said(page, () => press(page, 'Guardar'))).toBe('Receta guardada con éxito')
  // The stored photo lies in a folder named after the restaurant, and the address refused before
  // is gone.
  expect(await sql('select imagen_url from recetas where local_id = $1::text::uuid', id)).toEqual([
    { imagen_url: expect.stringContaining(`/files/productos/${id}/recetas/`) },
  ])

  await page.goto(`${service.url}/procurement-panel/recipe-book`)
  await page.getByRole('link', { name: 'Pan con tomate' }).click()
  await page.getByText('500 g de Tomate pera').waitFor()
})

test('without a key, and when the AI does not answer with a list, the invoice can be tried again', async () => {
  const id = await newRestaurant(service)
  const page = await openPage(id, 'inventory')
  // The dialog belongs to the whole scan: the missing key shows only once a file has been handed
  // over.
  expect(await said(page, () => scan(page))).toBe(
    'Error al procesar la factura: No has configurado tu API Key en el panel de Ajustes IA.',
  )
  // The upload is closed because `scan` opens it anew.
  await press(page, 'Cerrar')
  await setKey(id, 'sk-casa')
  // A sentence instead of a list: it has to be reported, and the upload has to be ready for
  // another file.
  answers = ['Veo una factura de tomates.']
  expect(await said(page, () => scan(page))).toContain('Error al procesar la factura: La IA ha contestado')
  await page.getByText('Suelta aquí tu factura').waitFor()
  // The query selects no columns, so a stored ingredient would still show, as an empty object.
  expect(await sql('select from ingredientes where local_id = $1::text::uuid', id)).toEqual([])
})

test('a purchase list goes to its supplier, and a price that is refused is not shown as stored', async () => {
  const id = await newRestaurant(service)
  await sql(
    `insert into ingredientes (local_id, nombre, coste_unidad, unidad_medida) values ($1::text::uuid, 'Tomate', 2, 'Kg')`,
    id,
  )
  await sql(
    `insert into proveedores (local_id, nombre, telefono) values ($1::text::uuid, 'Remedios', '+34 600-100 202')`,
    id,
  )
  const page = await openPage(id, 'orders')
  // The link is kept in the page's title instead of being opened. Reading a title turns line
  // breaks into single spaces, which is why the message below stands on one line.
  await page.evaluate(() => {
    window.open = address => {
      document.title = decodeURIComponent(String(address))
      return null
    }
  })
  await press(page, 'Más Tomate')
  await press(page, 'Más Tomate')
  expect(await said(page, () => press(page, 'WhatsApp'))).toBe('Selecciona un proveedor')
  await page.getByRole('radio', { name: 'Remedios' }).check()
  await press(page, 'WhatsApp')
  // Two presses make 2 Kg, and the telephone number is reduced to its digits.
  expect(await page.title()).toBe(
    'https://wa.me/34600100202?text=Hola Remedios, te paso un pedido de Casa Paca: - 2 Kg de Tomate Gracias!',
  )

  // a link to another page leads there, also for whoever has to sign in first
  await page.evaluate(() => sessionStorage.removeItem('zv_session'))
  await page.goto(`${service.url}/procurement-panel/inventory`)
  await page.getByText('Introduce tu PIN de empleado').waitFor()
  for (const digit of '1357') await press(page, digit)
  // Signing in leads back to the page asked for, not to the kitchen panel as in `openPage`.
  await page.waitForURL('**/procurement-panel/inventory')
  const price = page.getByLabel('Precio de Tomate')
  await price.fill('3')
  await page.route('**/rest/ingredientes?*', route =>
    route.request().method() === 'PATCH' ? route.abort() : route.continue(),
  )
  // Leaving the field is what saves the price. With the request cut off, the field has to return
  // to the stored 2.
  expect(await said(page, () => price.press('Tab'))).toContain('Error al guardar')
  await expect.poll(() => price.inputValue()).toBe('2')
})
