/** The restaurants in the operators' console, and the way into their back offices and out again. */
import type { Page } from 'playwright-core'
import { beforeEach, expect, test } from 'vitest'
import { aRestaurant } from '../support/callers.ts'
import { openConsole, operator } from '../support/console.ts'
import { browser, db, service, sql, startSite } from '../support/site.ts'

const prices = JSON.stringify([
  { nombre: 'Gratis', precio: 0 },
  { nombre: 'Básico', precio: 39 },
  { nombre: 'Cadena', precio: null },
])
startSite({ settings: { OPERATORS: operator, PRICE_LIST: prices } })
// the console shows all there are
beforeEach(() => sql('delete from locales'))

/**
 * A click needs exactly one button of this name on the page, so the tests below narrow the list to
 * one restaurant before they use it.
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()
/**
 * The button is found by its id, whatever the question calls it.
 */
const agree = (page: Page) => page.locator('#zv-confirm-ok').click()
const told = (page: Page, words: string) => page.getByRole('status').filter({ hasText: words }).waitFor()

test('an operator enters a restaurant’s back office, is left alone there, and leaves it', async () => {
  await aRestaurant(db, 'ana@casa.es')
  // The notice gives the back office something to ask for; the test is that it does not ask.
  await sql(`insert into notificaciones (titulo, mensaje) values ('Aviso', 'Para el restaurante')`)
  const page = await openConsole({ service, browser }, 'restaurantes')
  await press(page, 'Entrar')
  await page.getByText('con tus permisos de Superadministrador').waitFor()
  // The wait for the new page has to be running before the click that opens it.
  const [office] = await Promise.all([page.context().waitForEvent('page'), agree(page)])
  const unread = { asked: false }
  office.on('request', request => {
    // Once true it stays true, however many other requests follow.
    unread.asked ||= request.url().includes('get_unread_notifications')
  })
  await office.getByText('[SUPERADMIN] Casa Paca').waitFor()
  // what only owners see
  await office.getByRole('link', { name: 'Configuración', exact: true }).waitFor()
  // That something does not happen cannot be waited for, so the page gets a fixed second and a
  // half after it has loaded.
  await office.waitForTimeout(1500)
  expect(unread.asked).toBe(false)
  // a further one would be the operator's own
  await press(office, 'Gestionar Sedes')
  // count() does not wait. Without this line it could look into a dialog not yet filled and find 0
  // for the wrong reason.
  await office.getByRole('dialog').getByText('Propietario').waitFor()
  expect(await office.getByText('Añadir nueva sede').count()).toBe(0)
  await office.keyboard.press('Escape')

  await press(office, 'Cerrar Sesión')
  // Signing out here closes the tab of the back office, while the console stays signed in, as its
  // reload shows.
  await Promise.all([office.waitForEvent('close'), agree(office)])
  await page.reload()
  await page.getByText('Cobertura comercial: 0/1 (0%)').waitFor()
})

test('a restaurant gets a rep, loses it, is taken away, and comes back by hand', async () => {
  const id = await aRestaurant(db, 'ana@casa.es')
  // This restaurant is suspended and has no owner. It makes the total two, and it is the one that
  // filters must leave or drop below.
  await sql(`insert into locales (nombre, suspendido) values ('Bar <b>Luz</b>', true)`)
  // Bruno has left, so the list of reps to choose from must not offer him, even when the search
  // matches his name.
  await sql(
    `insert into comerciales (nombre, email, activo, fecha_baja) values ('Berta', 'berta@zantivo.test', true, null),
       ('Bruno', 'bruno@zantivo.test', false, now())`,
  )
  const page = await openConsole({ service, browser }, 'restaurantes', { size: 'handset' })
  const row = (name: string) => page.getByRole('row').filter({ hasText: name })
  await row('Casa Paca').getByRole('button', { name: '📋 Ficha' }).click()
  await page.getByText('Sin tickets de soporte aún').waitFor()
  // with the phone's own way back
  await page.goBack()
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  await row('Casa Paca').getByRole('button', { name: '+ Asignar' }).click()
  await press(page, 'Asignar')
  await page.getByText('Selecciona un comercial de la lista').waitFor()
  // "BR" fits Bruno alone, who has left, so nothing is found.
  await page.getByPlaceholder('Buscar comercial').fill(' BR')
  await page.getByText('Sin resultados').waitFor()
  // The @ occurs in the address and not in the name, so the search looks at both.
  await page.getByPlaceholder('Buscar comercial').fill('berta@')
  await page.getByRole('button', { name: /Berta.*Bronce · 10%/s }).click()
  // other scripts do the same
  const call = (name: string, ...given: string[]) =>
    page.evaluate(([handler, ...all]) => Reflect.get(globalThis, handler)(...all), [name, ...given])
  // Clearing takes back the choice of Berta just made; the search and the choice are then repeated
  // through the page's global functions.
  await call('clearAssignComercial')
  await call('filterAssignComerciales', 'bru')
  await page.getByText('Sin resultados').waitFor()
  const [{ berta }] = await sql<{ berta: string }>(
    `select id::text as berta from comerciales where nombre = 'Berta'`,
  )
  await call('selectAssignComercial', berta)
  // "Cadena" has no price in the list, so the first attempt is refused until one is agreed.
  await page.getByLabel('Plan vendido').selectOption('Cadena')
  await press(page, 'Asignar')
  await page.getByText('Indica el precio mensual acordado').waitFor()
  await page.getByLabel('Precio mensual acordado').fill('180')
  await call('confirmAssignComercial')
  await told(page, 'Asignado a Berta ✓')
  // One of the two restaurants has a rep now, which makes 50%.
  await page.getByText('Cobertura comercial: 1/2 (50%)').waitFor()
  // The cast lets the price compare as the number 180, whatever form the column has.
  expect(await sql('select plan_vendido, precio_mensual::float as price from comercial_ventas')).toEqual([
    { plan_vendido: 'Cadena', price: 180 },
  ])

  // Casa Paca has just got a rep and drops out of this filter, while the bar stays.
  await page.getByLabel('Comercial', { exact: true }).selectOption('Sin asignar')
  await row('Casa Paca').waitFor({ state: 'detached' })
  await row('Bar <b>Luz</b>').getByRole('button', { name: '▶ Activar' }).click()
  await row('Bar <b>Luz</b>').getByRole('button', { name: '🗑 Eliminar' }).waitFor()
  // With Berta chosen, Casa Paca is the one row left, and so there is one button "✕ Quitar" to
  // press.
  await page.getByLabel('Comercial', { exact: true }).selectOption('Berta')
  await press(page, '✕ Quitar')
  // a colleague gives it to another one while the question is open
  const give = `update comercial_ventas set comercial_id = (select id from comerciales where nombre = $1)`
  // The question was asked about Berta, but the sale is Bruno's by the time it is answered. The
  // removal has to be refused, or it would undo the colleague's work unseen.
  await sql(give, 'Bruno')
  await agree(page)
  await told(page, 'Alguien acaba de cambiar su comercial')
  // The sale goes back to Berta, and after a reload the same removal succeeds because nothing
  // changed in between.
  await sql(give, 'Berta')
  await page.reload()
  await page.getByLabel('Comercial', { exact: true }).selectOption('Berta')
  await press(page, '✕ Quitar')
  await agree(page)
  await told(page, '"Casa Paca" ya no tiene comercial asignado')

  // Casa Paca has no rep any more, so the filter on Berta would hide it.
  await page.getByLabel('Comercial', { exact: true }).selectOption('Todos los comerciales')
  // The search also finds a restaurant by its owner's address, without regard to capitals.
  await page.getByPlaceholder('Buscar restaurante').fill('ANA@casa')
  await row('Bar').waitFor({ state: 'detached' })
  await press(page, '🗑 Eliminar')
  await agree(page)
  await told(page, 'eliminado del listado')
  await page.reload()
  // The total falls from two to one: a restaurant taken away no longer counts.
  await page.getByText('Cobertura comercial: 0/1 (0%)').waitFor()
  // The id taken at the start still works, so the removal keeps the restaurant's data and can be
  // reversed.
  await sql('select private.restore_restaurant($1::text::uuid)', id)
  await page.reload()
  await row('Casa Paca').waitFor()
})
