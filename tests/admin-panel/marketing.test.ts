/** The loyalty club in the back office, in a real browser. */
import type { Page } from 'playwright-core'
import decodeQR from 'qr/decode.js'
import { expect, test } from 'vitest'
import { newRestaurant, openOffice } from '../support/office.ts'
import { browser, service, sql, startSite } from '../support/site.ts'

// Members and their points are put in the database, and the pages are then driven like those of a
// manager. Failures are made at the network by intercepting single calls, and lifted again before
// the retry. The final check goes to the stored points, the card or the decoded picture.
startSite()

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()

test('two managers give points to one member at the same time, and a lost answer gives none twice', async () => {
  const id = await newRestaurant(service)
  await sql(`insert into clientes (local_id, nombre, puntos) values ($1::text::uuid, 'Eva', 100)`, id)
  // Two independent pages, one of them at handset size, show the same member.
  const pages = await Promise.all(
    (['office', 'handset'] as const).map(size =>
      openOffice({ service, browser }, '#marketing/top-clientes', { id, size }),
    ),
  )
  // Each page first tries without an amount and is refused. Both then stand ready with 10 points,
  // so that the presses below can fall together.
  for (const page of pages) {
    await page.getByRole('button', { name: 'Eva' }).click()
    await press(page, 'Añadir Puntos')
    await press(page, 'Confirmar')
    await page.getByText('Introduce una cantidad valida.').waitFor()
    await page.getByPlaceholder('Cantidad de puntos').fill('10')
  }
  // it is stored, and nobody hears of it
  await pages[0].route(/sumar_saldo_cliente/, async route => {
    // Fetch carries the request through to the server, and the abort keeps the answer from the
    // page.
    await route.fetch()
    await route.abort()
  })
  // If each page wrote the sum it had on screen, both would store 110 and one gift would be lost.
  await Promise.all(pages.map(page => press(page, 'Confirmar')))
  await pages[0].getByText('Error al guardar').waitFor()
  await pages[0].unroute(/sumar_saldo_cliente/)
  // The retry repeats a gift that was already stored. 100 + 10 + 10 = 120 is right; counted again
  // it would be 130.
  await press(pages[0], 'Confirmar')
  await Promise.all(pages.map(page => page.getByText('Actualizado correctamente').waitFor()))
  // The first page shows the other manager's points too, not just its own.
  await pages[0].getByRole('dialog').getByText('120', { exact: true }).waitFor()
  expect(await sql('select puntos from clientes where local_id = $1::text::uuid', id)).toEqual([
    { puntos: 120 },
  ])
})

test('a card that could not be read says why, once, and is read again', async () => {
  const id = await newRestaurant(service)
  await sql(`insert into clientes (local_id, nombre) values ($1::text::uuid, 'Eva')`, id)
  const page = await openOffice({ service, browser }, '#marketing/top-clientes', { id })
  // The server's answer is replaced by an error with a text of its own, so that the card can be
  // searched for it.
  await page.route(/compras_de_socio/, route =>
    route.fulfill({ status: 500, json: { message: 'Hoy no', code: 'XX000' } }),
  )
  await page.getByRole('button', { name: 'Eva' }).click()
  const card = page.getByRole('dialog')
  await card.getByText('No se ha podido leer la ficha.').waitFor()
  // Two matches would mean that the reason is shown twice, and none at all gives null, which fails
  // as well.
  expect((await card.innerText()).match(/Hoy no/g)).toHaveLength(1)
  await page.unroute(/compras_de_socio/)
  await press(page, '🔄 Reintentar')
  await card.getByText('Sin actividad registrada').waitFor()
})

test('the view opens where it was left, and the code on the poster leads to the club', async () => {
  const id = await newRestaurant(service, 'Café Olé')
  const page = await openOffice({ service, browser }, '#marketing/qr-portal', { id })
  const code = page.getByAltText('QR Portal Cliente')
  await code.waitFor()
  // A new hash alone need not load the page again, so the reload makes it start afresh in another
  // view. The poster can then appear only if the last view was remembered outside the page's
  // memory.
  await page.goto(`${service.url}/admin-panel/index#employees`)
  await page.reload()
  await page.getByRole('link', { name: 'Marketing y Fidelidad' }).click()
  // The natural size is used because the picture may be shown smaller than it is, and the code is
  // read from all its pixels.
  const { width, height, data } = await code.evaluate(async (image: HTMLImageElement) => {
    await image.decode()
    const { naturalWidth: width, naturalHeight: height } = image
    const paper = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d')
    paper?.drawImage(image, 0, 0)
    return { width, height, data: [...(paper?.getImageData(0, 0, width, height).data ?? [])] }
  })
  // Just the path is compared, as the host depends on where the test runs.
  expect(new URL(decodeQR({ width, height, data: new Uint8Array(data) })).pathname).toBe(`/club/${id}`)
  // Small letters, and a dash for each run of other characters: "Café Olé" gives caf, a dash for
  // the é and the space, ol, and a dash for the last é.
  for (const [button, file] of [
    ['Descargar PNG', 'qr-club-caf-ol-.png'],
    ['Descargar PDF imprimible', 'qr-club-caf-ol-.pdf'],
  ]) {
    const [download] = await Promise.all([
      page.waitForEvent('download'),
      page.getByRole('button', { name: button }).click(),
    ])
    expect(download.suggestedFilename()).toBe(file)
  }
})
