/** From the table to the tax return: a guest pays, scans the receipt's code, and has an invoice that the office finds too. */
import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { openOffice } from './support/office.ts'
import { browser, service, sql, startSite } from './support/site.ts'
import { openTill } from './support/till.ts'
import { loseNextAnswer, openRestaurant } from './support/waiter.ts'

/** Where guests reach the service; the till stands beside its machine. */
const site = 'http://casa.test'
/**
 * Swaps the public origin for the address the service listens on, so that links printed or mailed
 * under `site` open in the test's browser. Text without that origin passes unchanged, and a
 * missing address becomes empty text.
 */
const here = (address = '') => address.replace(site, service.url)

startSite({ settings: { SITE_URL: site } })

let restaurant: string
beforeAll(async () => {
  restaurant = await openRestaurant(service)
  await sql(`update locales set nif_fiscal = 'B12345674', razon_social = 'Paca SL'`)
  await sql(`select private.set_pin(id, null, '9999') from locales`)
  // Two at 5.5 make 11.00, the amount that the office's row shows at the end.
  await sql(`insert into comandas (local_id, mesa_id, items)
    select local_id, id, '[{"nombre": "Piña", "cantidad": 2, "precio_unitario": 5.5}]' from mesas where numero_mesa = '1'`)
})

const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).first().click()

/** Without a mail server, mails are kept as files. */
async function linkMailed() {
  // Gives nothing while the folder is missing or still empty, so it can be polled until the mail
  // has been written. It reads the first file listed, which suits a test that sends one mail.
  const folder = join(service.ground.settings.dataDir, 'mail')
  const [file] = await readdir(folder).catch(() => [])
  return file && (await readFile(join(folder, file), 'utf8')).match(/http\S+/)?.[0]
}

/**
 * The wait for the download starts before the act that causes it; started afterwards, it could
 * miss a quick one.
 */
async function pdfAfter(page: Page, act: () => Promise<unknown>) {
  const [file] = await Promise.all([page.waitForEvent('download'), act()])
  return { name: file.suggestedFilename(), content: await readFile(await file.path()) }
}

test('a receipt becomes one invoice, on the guest’s phone and in the office', async () => {
  const till = await openTill(browser, service, restaurant)
  await press(till, /^Mesa 1, /)
  await press(till, 'Tarjeta')
  await press(till, /^Cobrar/)
  // The listener must stand before the press, or the print request could be gone unseen.
  const [receipt] = await Promise.all([
    till.waitForRequest(request => !!request.postData()?.includes('Escanea para solicitar factura')),
    press(till, 'Sí, imprimir'),
  ])
  // The address ends before the next tag of the print data. Without a match it is empty, and the
  // next check fails.
  const address = receipt.postData()?.match(/http[^<]+\/factura\/\?id=[\w-]+/)?.[0] ?? ''
  expect(address).toContain(site)

  // A context of its own shares no cookies or storage with the till, as on a guest's own phone.
  const context = await browser.newContext({ viewport: { width: 360, height: 640 } })
  context.setDefaultTimeout(20_000)
  const guest = await context.newPage()
  await guest.goto(here(address))
  await guest.getByText('2x Piña').waitFor()
  await press(guest, 'Generar Factura (PDF)')
  await guest.getByText('CIF/NIF y Razon Social son obligatorios').waitFor()
  // The shape is right but the check digit is not: for 8765432 it is 3, not 1. So the form goes on
  // to the summary, and the refusal comes after the second press.
  await guest.getByLabel('CIF / NIF').fill('B87654321')
  // Letters beyond Latin script and markup characters have to survive both the page and the PDF.
  await guest.getByLabel('Razon Social / Nombre').fill('Łukasz & 寿司 <S.L.>')
  await guest.getByLabel('Email').fill('lukasz@casa.es')
  await press(guest, 'Generar Factura (PDF)')
  await guest.getByText('Revisa tus datos').waitFor()
  await press(guest, 'Generar Factura (PDF)')
  await guest.getByText('Ese CIF / NIF no existe').waitFor()
  await guest.getByLabel('CIF / NIF').fill('B87654323')
  await press(guest, 'Generar Factura (PDF)')
  await guest.getByText('B87654323').waitFor()
  // The guest sees a failure and presses again. The number must still end in 0001: a second
  // invoice for the same receipt would end in 0002.
  await loseNextAnswer(guest, '**/crear_factura_cliente')
  await press(guest, 'Generar Factura (PDF)')
  await guest.getByText('No hay conexión').waitFor()
  const own = await pdfAfter(guest, () => press(guest, 'Generar Factura (PDF)'))
  const number = `F-${new Date().getFullYear()}-0001`
  expect(own.name).toBe(`${number}.pdf`)
  await guest.getByText(`N.º ${number}`).waitFor()
  // A fresh load must find the invoice by the order, since the filled form is gone.
  await guest.reload()
  await guest.getByText(`Este pedido ya tiene la factura ${number}`).waitFor()

  await expect.poll(linkMailed).toContain('/factura/?id=')
  await guest.goto(here(await linkMailed()))
  expect((await pdfAfter(guest, () => press(guest, 'Descargar el PDF'))).name).toBe(own.name)

  const office = await openOffice({ service, browser }, '#facturas', { id: restaurant })
  const row = office.getByRole('row', { name: number })
  await row.getByText('11.00€').waitFor()
  const again = await pdfAfter(office, () => row.getByRole('button', { name: 'PDF' }).click())
  expect(again.name).toBe(own.name)
  // Equal length is what is compared, not each byte.
  expect(again.content.length).toBe(own.content.length)
})
