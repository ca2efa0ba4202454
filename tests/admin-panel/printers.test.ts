/** The printers and the kitchen's stations are set up in the back office while the restaurant is at work. */
import type { Page } from 'playwright-core'
import { afterEach, beforeAll, beforeEach, expect, test } from 'vitest'
import { dish, openKitchen, openKitchenPage, sendOrder } from '../support/kitchen.ts'
import { formGone, openAsOwner, openOffice } from '../support/office.ts'
import { setPaper, ticketsOf } from '../support/paper.ts'
import { browser, service, sql, startSite } from '../support/site.ts'
import { openTill } from '../support/till.ts'

startSite()

/**
 * One restaurant and one office page serve the whole file. What a test changes outside the columns
 * and tables reset below is still there for the next test.
 */
let id: string
let office: Page
beforeAll(async () => {
  id = await openKitchen(service)
  await sql(`select private.set_pin($1::text::uuid, null, '9999')`, id)
  office = await openOffice({ service, browser }, '#printers', { id })
})

/** Only the design of the tickets is set. */
beforeEach(async () => {
  // This replaces the whole column, so printers that an earlier test has set are gone. Later
  // statements use || to add keys to this start value.
  await sql(`update locales set config_impresoras = '{"ticket_design": {"name": "Casa Paca"}}'`)
  await sql('delete from comandas')
  // The two addresses may differ in nothing but the part after #, and then goto would not load the
  // page again. The detour through about:blank forces a fresh load, which reads the settings just
  // written and drops whatever a test has patched into the page.
  await office.goto('about:blank')
  await office.goto(`${service.url}/admin-panel/index#printers`)
})

/** Tills that stay open would go on printing. */
afterEach(async () => {
  // The office page outlives each test, and so would its routes. The other contexts are closed,
  // and their routes go with them.
  await office.unrouteAll()
  const others = browser.contexts().filter(context => context !== office.context())
  await Promise.all(others.map(context => context.close()))
})

/**
 * The || merges at the top level: from a value that holds ticket_design alone come ticket_design,
 * kitchen and kitchen_epos. Other keys stay as they are. With ePOS on, tickets go to the address
 * directly.
 */
const setKitchenPrinter = (kitchen = '/impresora/cocina') =>
  sql(
    `update locales set config_impresoras = config_impresoras || jsonb_build_object('kitchen', $1::text, 'kitchen_epos', true)`,
    kitchen,
  )

/**
 * Part of the text is enough for a match, so the words must not occur on any other ticket that a
 * test gives rise to.
 */
const ticketsWith = async (words: string) =>
  (await ticketsOf(service)).filter(({ text }) => text.includes(words))

/**
 * The title must match exactly, or a card whose heading merely contains it would be found too. The
 * result is a locator that is looked up anew at each use, so a card kept in a constant still works
 * after a reload.
 */
const card = (page: Page, title: string) =>
  page.getByRole('article').filter({ has: page.getByRole('heading', { name: title, exact: true }) })

test('a printer is tried before it is saved, says why nothing comes out, and open tills use it at once', async () => {
  const till = await openTill(browser, service, id)
  const kitchen = card(office, 'Impresora Cocina Gral.')
  // The spaces are typed on purpose: the value expected in the database further down has none.
  await kitchen.getByLabel('IP / Identificador').fill(' /impresora/cocina ')
  await kitchen.getByRole('switch').uncheck()
  await kitchen.getByText('Sin este modo los tickets no salen').waitFor()
  await kitchen.getByRole('switch').check()
  await setPaper(service, false)
  await kitchen.getByRole('button', { name: 'Probar' }).click()
  await kitchen.getByText('rechazó la impresión: no tiene papel').waitFor()
  await setPaper(service, true)
  // After the failure the same button bears the name of its result, so the second try has to look
  // for it under «Error Interno».
  await kitchen.getByRole('button', { name: 'Error Interno' }).click()
  await kitchen.getByText('✅ Enviado').waitFor()
  // The list must hold exactly one ticket, so the try without paper may not have left one behind.
  expect(await ticketsWith('TEST DIRECTO OK - COCINA')).toMatchObject([{ printer: 'cocina' }])

  // a colleague sets something else meanwhile
  await sql(`update locales set config_impresoras = config_impresoras || '{"double_copy": true}'`)
  // The office has not been reloaded since double_copy was written behind its back. Saving
  // therefore has to add its own keys to what the database holds now; writing back the settings as
  // the page first read them would lose the colleague's change.
  await kitchen.getByRole('button', { name: 'Guardar' }).click()
  await kitchen.getByText('¡Guardado!').waitFor()
  const [{ config_impresoras }] = await sql<{ config_impresoras: object }>(
    'select config_impresoras from locales',
  )
  expect(config_impresoras).toEqual({
    ticket_design: { name: 'Casa Paca' },
    double_copy: true,
    kitchen: '/impresora/cocina',
    kitchen_epos: true,
  })
  // The till must have taken over the new settings before the order is sent, or the order could
  // arrive while it still knows no kitchen printer.
  await till.getByText('Configuración de impresoras actualizada').waitFor()
  await sendOrder(service, '1', [dish('Gazpacho')])
  await expect.poll(() => ticketsWith('Gazpacho')).toHaveLength(1)
})

test('a printer out of reach leads to its certificate, one without address to the browser’s dialog', async () => {
  const bar = card(office, 'Impresora de Barra')
  // Nothing is expected to listen on this local port, so the connection fails and the page offers
  // the link to the address instead of reporting a result.
  await bar.getByLabel('IP / Identificador').fill('https://127.0.0.1:47123/')
  await bar.getByRole('switch').check()
  await bar.getByRole('button', { name: 'Probar' }).click()
  await office.getByText('no responde. Comprueba que está encendida').waitFor()
  const link = office.getByRole('link', { name: 'Abrir IP en Safari' })
  expect(await link.getAttribute('href')).toBe('https://127.0.0.1:47123/')
  // The dialog has to be closed before the card behind it can be used again.
  await office.getByRole('button', { name: 'Ya he autorizado' }).click()
  await formGone(office)

  // one that only this device knows prints through the browser
  await bar.getByLabel('IP / Identificador').fill('USB-Barra')
  // The wait for the popup starts before the click, because a window that opened sooner would be
  // missed. It is awaited after the click, since awaiting it here would block the test.
  const opened = office.waitForEvent('popup')
  await bar.getByRole('button', { name: 'Probar' }).click()
  const paper = await opened
  await paper.getByText('TEST DE HARDWARE - BARRA').waitFor()
  await paper.getByRole('button', { name: 'IMPRIMIR TICKET REAL' }).waitFor()
  await paper.close()
})

/** As Chrome answers on this device; the printer is reached when the person has had time to read. */
async function playNetworkPermission(page: Page, state: PermissionState, isReached: () => Promise<boolean>) {
  // The patch lives in the loaded page and is lost with the next load, so call this after opening
  // the page. The state is handed over as an argument because the function runs in the browser and
  // cannot see variables of the test. Other permissions still go to the real query, called on
  // navigator.permissions, as a native method needs its own object.
  await page.evaluate(state => {
    const { query } = navigator.permissions
    navigator.permissions.query = async asked =>
      (asked.name as string) === 'local-network-access'
        ? ({ state } as PermissionStatus)
        : query.call(navigator.permissions, asked)
  }, state)
  // The address belongs to another origin, so without the allow-origin header the page could not
  // read the answer. An abort looks to the page like a printer that cannot be reached.
  await page.route('**://192.168.7.7/**', async route =>
    (await isReached())
      ? route.fulfill({ body: '<response success="true"/>', headers: { 'access-control-allow-origin': '*' } })
      : route.abort(),
  )
}

test('a ticket waits for whoever reads what Chrome asks; after a no, the page says where to allow it', async () => {
  const bar = card(office, 'Impresora de Barra')
  await bar.getByLabel('IP / Identificador').fill('192.168.7.7')
  // For five seconds the printer gives no answer, which leaves time to see the hint about
  // «Permitir». After that the same attempt has to succeed, without a second click.
  await playNetworkPermission(office, 'prompt', async () => {
    await office.waitForTimeout(5000)
    return true
  })
  await bar.getByRole('button', { name: 'Probar' }).click()
  await office.getByText('pulsa «Permitir»').waitFor()
  await bar.getByText('✅ Enviado').waitFor()
  await office.unrouteAll()

  // The page is still the same one, so this wraps the first patch. The outer answer counts, and
  // the state is now «denied».
  await playNetworkPermission(office, 'denied', async () => false)
  // The button still carries the result of the last try. The name is matched in part, so a leading
  // tick does no harm.
  await bar.getByRole('button', { name: 'Enviado' }).click()
  await bar.getByText('permite «Acceso a la red local»').waitFor()
  // A refused permission is explained on the card itself; no dialog may open for it, unlike for
  // the printer out of reach in the test before.
  expect(await office.getByRole('dialog').count()).toBe(0)

  const till = await openTill(browser, service, id)
  // The till is a page of its own and needs its own patch. It is in place before the till learns
  // of the printer and before the order makes it print.
  await playNetworkPermission(till, 'denied', async () => false)
  await setKitchenPrinter('192.168.7.7')
  await till.getByText('Configuración de impresoras actualizada').waitFor()
  await sendOrder(service, '6', [dish('Pulpo')])
  await till.getByText('permite «Acceso a la red local»').waitFor()
})

test('a printer to which no ticket goes is not called active', async () => {
  const cold = card(office, 'Fríos')
  await cold.getByText('Sin Impresora').waitFor()
  await cold.getByLabel('IP / Identificador').fill('/impresora/frios')
  await cold.getByRole('button', { name: 'Guardar IP' }).click()
  await cold.getByText('Impresora Activa').waitFor()
  await cold.getByRole('switch').uncheck()
  // After the save just before, the button may still read «Guardado» or be back at «Guardar IP».
  // Either name is accepted, so the test does not depend on how fast it changes.
  await cold.getByRole('button', { name: /Guardar IP|Guardado/ }).click()
  await cold.getByText('Impresora inactiva: falta el modo ePOS').waitFor()
  await cold.getByRole('switch').check()
  await cold.getByRole('button', { name: /Guardar IP|Guardado/ }).click()

  // there are no cakes yet
  await sql(
    `with cakes as (insert into categorias (local_id, nombre) values ($1::text::uuid, 'Tartas') returning id)
    update kds_stations set categorias_asignadas = array(select id from cakes) where nombre = 'Fríos'`,
    id,
  )
  // The dish has no category yet, while the station takes nothing but Tartas, so no dish leads
  // there despite a complete printer. Once the dish is moved into Tartas, the same printer counts
  // as active.
  await sql(`insert into productos (local_id, nombre) values ($1::text::uuid, 'Gazpacho')`, id)
  await office.reload()
  await cold.getByText('Impresora inactiva: ningún plato va a esta estación').waitFor()
  await sql(
    `update productos set categoria_id = (select id from categorias where nombre = 'Tartas') where nombre = 'Gazpacho'`,
  )
  await office.reload()
  await cold.getByText('Impresora Activa').waitFor()
  // The stations are created once for the file and are not reset between tests, so Fríos has to be
  // given back without printer and categories. A later test expects it to take what no other
  // station does.
  await sql(`update kds_stations set impresora_ip = '', categorias_asignadas = '{}' where nombre = 'Fríos'`)
  await sql(`delete from productos where nombre = 'Gazpacho'`)
})

test('what did not come out is listed and printed again from here, once, though a till is at it too', async () => {
  // Printer and missing paper are set before the till opens, so that its first attempt already
  // fails.
  await setKitchenPrinter()
  await setPaper(service, false)
  const till = await openTill(browser, service, id)
  // a table that has only been opened is no failure
  await sendOrder(service, '1', [])
  await sendOrder(service, '2', [dish('Lubina')])
  await till.getByText('Mesa 2 · Comanda sin imprimir').waitFor()
  await office.getByRole('link', { name: 'Fallos' }).click()
  const failed = card(office, 'Mesa 2')
  // Two orders were sent, but the one without dishes must not count.
  await office.getByText('1 comanda sin imprimir').waitFor()
  await failed.getByText('no tiene papel').waitFor()
  await setPaper(service, true)
  // Both screens retry at the same moment. Clicking one after the other would let the first finish
  // and would not show that the two agree on a single print.
  await Promise.all([
    failed.getByRole('button', { name: 'Reintentar' }).click(),
    till.getByRole('button', { name: 'Reintentar' }).tap(),
  ])
  await till.getByText('IMPRESIÓN FALLIDA').waitFor({ state: 'hidden' })
  // The office is told to draw its list again, so that the check below sees the state after both
  // retries. The cast is needed because the type of globalThis does not know this function of the
  // page.
  await office.evaluate(() =>
    (globalThis as unknown as { renderPrintFailures: () => unknown }).renderPrintFailures(),
  )
  await office.getByText('No hay fallos de impresión').waitFor()
  // Counted after both screens report that nothing is left to print. A second copy from the other
  // screen would make it two.
  expect(await ticketsWith('Lubina')).toHaveLength(1)
})

test('a new station gets its dishes on open screens and on its printer; once deleted, others do', async () => {
  await setKitchenPrinter()
  // which prints what waiters send
  await openTill(browser, service, id)
  const cook = await openKitchenPage(browser, service, id)
  const [{ category }] = await sql<{ category: string }>(
    `insert into categorias (local_id, nombre) values ($1::text::uuid, 'Postres') returning id as category`,
    id,
  )
  await office.goto(`${service.url}/admin-panel/index#kds-config`)
  // The goto changes just the part after #, which does not load the page again. The reload does,
  // and with it the form knows the category that was inserted by SQL.
  await office.reload()
  await office.getByRole('button', { name: 'Añadir Estación' }).click()
  await office.getByLabel('Nombre de la Estación').fill('Dulces')
  await office.getByRole('checkbox', { name: 'Postres' }).check({ force: true })
  await office.getByLabel('Activar Impresora').check()
  await office.getByLabel('IP / Nombre de Impresora').fill('/impresora/dulces')
  await office.getByLabel('Modo ePOS Directo').check()
  await office.getByRole('button', { name: 'Guardar Estación' }).click()
  await card(office, 'Dulces').getByText('Categorías (1)').waitFor()

  // The kitchen page was opened before the station existed, so the button has to appear there
  // without a reload.
  await cook.getByRole('button', { name: 'Dulces' }).tap()
  // With no station on the line, the dish can reach Dulces through its category alone.
  const dessert = dish('Flan', { estacion_id: null, categoria_id: category })
  await sendOrder(service, '3', [dessert, dish('Chuletón')])
  await cook.getByText('Flan').waitFor()
  expect(await cook.getByText('Chuletón').count()).toBe(0)
  // The dish comes out on the kitchen's general printer as well as on that of its station. Which
  // ticket arrives first is not fixed, so the names are sorted.
  await expect
    .poll(async () => (await ticketsWith('Flan')).map(({ printer }) => printer).sort())
    .toEqual(['cocina', 'dulces'])

  const [{ station }] = await sql<{ station: string }>(
    `select id as station from kds_stations where nombre = 'Dulces'`,
  )
  // This line names the station itself, not a category. After the deletion it points to a station
  // that no longer exists, and the dish must still show up somewhere.
  await sendOrder(service, '4', [dish('Tarta', { estacion_id: station })])
  await cook.getByText('Tarta').waitFor()
  await office.getByRole('button', { name: 'Eliminar: Dulces' }).click()
  // Without exact, the name would also match the «Eliminar: …» buttons of the cards.
  await office.getByRole('button', { name: 'Eliminar', exact: true }).click()
  // the screen says so and shows everything; the other stations take what nobody else does
  await cook.getByText('Se ha eliminado la estación «Dulces»').waitFor()
  // The filter on Dulces hid this dish. Seeing it again shows that the screen has dropped the
  // filter along with the station.
  await cook.getByText('Chuletón').waitFor()
  await cook.getByRole('button', { name: 'Fríos' }).tap()
  // Fríos takes the orphaned Tarta but not the Chuletón, so the fallback covers dishes without a
  // station of their own and nothing more.
  await cook.getByText('Chuletón').waitFor({ state: 'detached' })
  await cook.getByText('Tarta').waitFor()
})

test('tills are added once by name, and an open one prints on the printer that it is given here', async () => {
  const till = await openTill(browser, service, id)
  await office.goto(`${service.url}/admin-panel/index#printers/cajas`)
  const first = card(office, 'Caja 1')
  await first.getByText('Ultimo acceso: ahora').waitFor()
  await office.getByRole('button', { name: 'Nueva Caja' }).click()
  // Spaces around the name must not make it a new one: « Caja 1 » is refused as a duplicate of
  // «Caja 1».
  await office.getByRole('textbox', { name: 'Nombre de la nueva caja' }).fill(' Caja 1 ')
  await office.getByRole('button', { name: 'Aceptar' }).click()
  await office.getByText('Ya existe una caja con ese nombre').waitFor()

  await first.getByLabel('IP Impresora de Tickets').fill('/impresora/mostrador')
  await first.getByRole('button', { name: 'Guardar' }).click()
  await office.getByText('Caja actualizada correctamente').waitFor()
  // Nothing on the till is awaited to tell that it knows its new printer, so each round prints
  // once more until a ticket comes out there. Earlier rounds may have printed elsewhere, hence
  // toContain and no count.
  await expect
    .poll(async () => {
      await till.evaluate(() => {
        const { printTicket } = globalThis as unknown as { printTicket: (receipt: object) => void }
        printTicket({ title: 'PROFORMA', lines: [{ nombre: 'Paella', precio_unitario: 12.5 }] })
      })
      return (await ticketsWith('Paella')).map(({ printer }) => printer)
    })
    .toContain('mostrador')
})

test('the design shows on the sample, and its name and data are the restaurant’s', async () => {
  // with the master PIN the tax id is only read
  await office.getByText('Solo lo cambia el dueño, con su cuenta.').waitFor()
  // The field may be editable for a moment while the page loads, so the test waits until it is
  // locked.
  await expect.poll(() => office.getByLabel('CIF / NIF').isEditable()).toBe(false)
  const owners = await openAsOwner({ service, browser }, '#printers', { id })
  await owners.getByLabel('CIF / NIF').fill('B7')
  await owners.getByLabel('Nombre Comercial').fill('Casa Paca & Hijas')
  // The sample prints the name in capitals, while the database below must hold it as typed.
  await owners.getByText('CASA PACA & HIJAS').waitFor()
  await owners.getByText('CIF: B7').waitFor()
  await owners.getByRole('button', { name: 'Guardar Diseno' }).click()
  await owners.getByText('¡DISEÑO GUARDADO!').waitFor()
  expect(await sql(`select nombre, datos_fiscales ->> 'nif' as nif from locales`)).toEqual([
    { nombre: 'Casa Paca & Hijas', nif: 'B7' },
  ])
})
