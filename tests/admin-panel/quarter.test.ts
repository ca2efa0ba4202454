/** The end of a quarter: the owner hands its books to the accountant. */
import { readFile } from 'node:fs/promises'
import { strFromU8, unzipSync } from 'fflate'
import { expect, test } from 'vitest'
import { newRestaurant, openOffice } from '../support/office.ts'
import { browser, service, sql, startSite } from '../support/site.ts'

startSite()

// The same quarter is read three times: on the page, in the text file of the archive, and in the
// spreadsheet inside it. All must agree on two sales and 16.55.
test('the ZIP of a quarter holds the sums of the page, and the documents that only managers read', async () => {
  const id = await newRestaurant(service)
  // Last year's second quarter is over on whatever day the test runs.
  const year = new Date().getFullYear() - 1
  // The sales sit on the edges of the quarter in Madrid time: its first moment, its last tenth of
  // a second, and the first moment after it. So 11 + 5.55 = 16.55 count and 99 does not.
  await sql(`insert into comandas (local_id, tipo, estado, pagado, items, creado_el, pagado_el)
    select '${id}', 'Para Llevar', 'pagada', true,
      jsonb_build_array(jsonb_build_object('nombre', 'Paella', 'cantidad', 1, 'precio_unitario', price)), at::timestamptz, at::timestamptz
    from (values (11, '${year}-04-01 00:00 Europe/Madrid'), (5.55, '${year}-06-30 23:59:59.9 Europe/Madrid'),
      (99, '${year}-07-01 00:00 Europe/Madrid')) sold (price, at)`)
  // Bucket and path here make up the address that the invoice below names. If they differ, the
  // archive cannot find its document.
  await sql(`insert into private.files (bucket, path, media_type, content, belongs_to)
    values ('facturas', '${id}/1.pdf', 'application/pdf', 'a document', '${id}')`)
  await sql(`insert into facturas_gastos
    (local_id, fecha_factura, proveedor, base_21, iva_21, base_imponible, iva_total, total, archivo_url)
    values ('${id}', '${year}-05-03', 'Lácteos Norte S.L.', 100, 21, 100, 21, 121, '/files/facturas/${id}/1.pdf')`)

  const office = await openOffice({ service, browser }, '#gestor-digital/cierre', { id })
  await office.getByLabel('Año').selectOption(String(year))
  await office.getByLabel('Trimestre').selectOption('2')
  await office.getByText(`${year}-04-01 → ${year}-06-30`).waitFor()
  // Finds the label, then the value beside it under the same parent.
  const figure = (label: string) =>
    office.getByText(label, { exact: true }).locator('xpath=../dd').innerText()
  await expect.poll(() => figure('Ventas (comandas pagadas)')).toBe('2 · 16.55 €')
  // The tax in the sales is 1.50 and that on the invoice is 21, which leaves -19.50.
  await expect.poll(() => figure('Resultado')).toBe('-19.50 € (a compensar)')
  // this service has no mail server
  await office.getByText('Aquí no hay un servidor de correo').waitFor()

  // The wait for the download starts before the click, or a quick download could be missed.
  const [file] = await Promise.all([
    office.waitForEvent('download'),
    office.getByRole('button', { name: 'Descargar ZIP completo' }).click(),
  ])
  const name = `Q2_${year}`
  expect(file.suggestedFilename()).toBe(`Zantivo_Cierre_${name}.zip`)
  const archive = unzipSync(await readFile(await file.path()))
  // In the file name the "á", the spaces and the dots of the supplier become underscores. The two
  // in a row are the last dot of "S.L." and the separator before the total.
  expect(strFromU8(archive[`soportes_${name}/${year}-05-03_L_cteos_Norte_S_L__121.00.pdf`])).toBe(
    'a document',
  )
  expect(strFromU8(archive['LEEME.txt'])).toContain('  RESULTADO:              -19.50 € (A COMPENSAR)')
  // A spreadsheet is itself a ZIP, hence the second unpacking.
  const sales = strFromU8(
    unzipSync(archive[`Libro_Facturas_Emitidas_${name}.xlsx`])['xl/worksheets/sheet1.xml'],
  )
  // Takes the number in the last cell of each row; a row that ends in text gives none. What
  // remains is the two sales and their sum.
  expect([...sales.matchAll(/<v>([\d.]+)<\/v><\/c><\/row>/g)].map(([, total]) => total)).toEqual([
    '11',
    '5.55',
    '16.55',
  ])
})
