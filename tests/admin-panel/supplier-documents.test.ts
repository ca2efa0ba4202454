/** The owner photographs what suppliers leave with the goods, and hears what has become dearer. */
import { jsPDF } from 'jspdf'
import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { newRestaurant, openOffice } from '../support/office.ts'
import { browser, service, sql, startSite } from '../support/site.ts'
import { loseNextAnswer } from '../support/waiter.ts'

startSite()

let id: string
let office: Page
// The restaurant and its page are made once, and the test below walks through them in one long
// story. Each step builds on the expenses and the catalogue that the steps before it left behind.
beforeAll(async () => {
  id = await newRestaurant(service)
  office = await openOffice({ service, browser }, '#gestor-digital/subir', { id, size: 'handset' })
})

/**
 * The join keeps an expense only if the file behind its archivo_url is stored too, so a row
 * without its file would be missing from the result. Rows come in the order of their paths, which
 * fixes the positions in the expected lists.
 */
const documents = () =>
  sql<{ numero_factura: string | null; day: string; file: string; media_type: string }>(
    `select numero_factura, fecha_factura::text as day, path as file, media_type from facturas_gastos f
       join private.files on '/files/facturas/' || path = archivo_url where f.local_id = $1::text::uuid order by path`,
    id,
  )

const choose = (name: string, mimeType: string, buffer: Buffer) =>
  office.getByLabel('SUBIR FOTO O PDF').setInputFiles({ name, mimeType, buffer })

test('a photo becomes an expense, its products a catalogue; what is dearer on the next one is accepted, or goes with it', async () => {
  // A screenshot of the page serves as the photo, so the test needs no image file.
  const photo = await office.screenshot({ type: 'jpeg' })
  // the line is gone for a moment; the photo is not
  await office.route('**/functions/read-expense', route => route.abort(), { times: 1 })
  await choose('albarán 1.jpg', 'image/jpeg', photo)
  // The route above aborts one request only, so this second reading gets through. No file is
  // chosen again: the page has to have kept the photo.
  await office.getByRole('button', { name: 'Volver a leer' }).click()
  await office.getByRole('heading', { name: 'Frutas La Huerta (muestra)' }).waitFor()
  await office.getByText('Tomate pera').waitFor()
  await office.getByLabel('Usar productos en escandallos').check()
  await office.getByLabel('Nº factura').fill('F-7')
  // it was read wrongly
  await office.getByLabel('Fecha de la factura').fill('2025-12-31')
  // its answer is lost on the way, and the owner confirms again
  await loseNextAnswer(office, '**/functions/store-expense')
  const confirm = office.getByRole('button', { name: 'CONFIRMAR Y GUARDAR' })
  await confirm.click()
  await office.getByText('Error al guardar').waitFor()
  await confirm.click()
  await office.getByText('• 4 producto(s) nuevos añadidos al catálogo').waitFor()
  // Exactly one expense may exist, although the confirm button was pressed twice. The values typed
  // by hand have replaced what was read, and 'albarán 1.jpg' is stored without its accent and with
  // an underscore for the space.
  expect(await documents()).toEqual([
    {
      numero_factura: 'F-7',
      day: '2025-12-31',
      media_type: 'image/jpeg',
      file: expect.stringMatching(/_albaran_1\.jpg$/),
    },
  ])

  await choose(
    'factura.pdf',
    'application/pdf',
    Buffer.from(new jsPDF().text('Factura', 20, 20).output('arraybuffer')),
  )
  // The locator is looked up anew at each click, so the one made for the photo also finds the
  // button for the PDF.
  await confirm.click()
  await office.getByText('• 3 producto(s) reconocidos').waitFor()
  await office.getByText('⚠️ 1 producto(s) con subida de precio detectada').waitFor()
  await office.getByText('🔎 1 producto(s) pendientes de revisar').waitFor()
  // The empty object only asks that the first expense is still there. No number was typed for the
  // second, so its numero_factura is null.
  expect(await documents()).toMatchObject([{}, { numero_factura: null, media_type: 'application/pdf' }])

  // the rise is accepted, and a doubtful name settled
  await office.getByRole('link', { name: 'Ver catálogo' }).click()
  await office.getByRole('button', { name: 'Con alerta' }).click()
  // Rows without a row header are left out, so that only products are counted.
  const tomatoes = office.getByRole('row').filter({ has: office.getByRole('rowheader') })
  await tomatoes.getByText('↑ 10.0%').waitFor()
  // count() does not wait for anything, hence the poll.
  await expect.poll(() => tomatoes.count()).toBe(1)
  await tomatoes.getByRole('button', { name: 'Aceptar' }).click()
  await office.getByText('El catálogo está vacío').waitFor()

  await office.getByRole('button', { name: 'Revisar pendientes' }).click()
  await office.getByRole('button', { name: 'Aceite de oliva virgen extra' }).click()
  // Names match as parts of a longer name, so the button for the 'extra' oil would fit this one
  // too. Looking inside the dialog keeps that button on the page out of it.
  await office.getByRole('dialog').getByRole('button', { name: 'Aceite de oliva virgen' }).click()
  await office.getByText('Sin pendientes. Todo el catálogo está al día.').waitFor()

  // a rise goes with the document that told of it
  await sql(
    'update productos_catalogo set variacion_pendiente_revision = true where ultima_variacion_pct = 10',
  )
  // The alert was set again directly in the database, on the product that rose by 10 percent, and
  // the page is loaded anew to show it.
  await office.reload()
  const rise = office.getByRole('link', { name: '1 subida de precio' })
  await rise.waitFor()
  await office.getByRole('link', { name: 'Libro de gastos' }).click()
  // There are two invoices by now, each with its button, and a click needs a single match.
  await office.getByRole('button', { name: 'Eliminar factura' }).first().click()
  await office.getByRole('dialog').getByRole('button', { name: 'Eliminar' }).click()
  await rise.waitFor({ state: 'detached' })
})
