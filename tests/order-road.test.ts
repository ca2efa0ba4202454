/** The road of an order: from the waiter's handset to the kitchen, over the pass back to the waiter, until all is served. */
import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { listen, openKitchen, openKitchenPage } from './support/kitchen.ts'
import { browser, service, sql, startSite } from './support/site.ts'
import { openWaiterPage } from './support/waiter.ts'

startSite()

let waiter: Page
let kitchen: Page
beforeAll(async () => {
  const restaurant = await openKitchen(service)
  // The category and its dishes go in with one statement, because the dishes need the id that the
  // first insert returns. The unnest gives a row for each name, so both cost 12.
  await sql(
    `with menu as (insert into categorias (local_id, nombre) values ($1::text::uuid, 'Platos') returning id)
     insert into productos (local_id, categoria_id, nombre, precio_base)
     select $1::text::uuid, id, dish, 12 from menu, unnest(array['Croquetas', 'Solomillo']) dish`,
    restaurant,
  )
  kitchen = await openKitchenPage(browser, service, restaurant)
  waiter = await openWaiterPage(browser, service, restaurant)
})

/**
 * A plain string has to match the whole name of the button, while a pattern may match a part of
 * it.
 */
const press = (name: string | RegExp) =>
  waiter.getByRole('button', { name, exact: typeof name === 'string' }).click()

/**
 * Locators search again at each use, so they follow a card that is drawn anew and can wait until
 * it is gone.
 */
const card = () => kitchen.getByRole('article', { name: 'Comanda 1' })
const dish = (name: string) => card().getByRole('button', { name })

test('a waiter sends two courses, the kitchen cooks them one after the other, and both serve them', async () => {
  const heard = await listen(kitchen)
  await press(/^1 /)
  await press('ABRIR MESA')
  await press('Añadir Croquetas')
  await waiter.getByRole('tab', { name: '2º Plato' }).click()
  await press('Añadir Solomillo')
  await press(/Pulsa para revisar pedido/)
  await press('PASES')
  await press('ENVIAR COMANDA')
  // The clock starts once the click is done, so the second allowed covers the way to the kitchen
  // and the drawing of the card.
  const sent = Date.now()
  await card().waitFor()
  expect(Date.now() - sent).toBeLessThan(1000)
  const bells = await heard()
  expect(bells).toBeGreaterThan(0)
  await dish('SOLOMILLO').getByText('ESPERA').waitFor()

  await dish('CROQUETAS').click()
  await press('Platos en el pase: 1')
  await press('Servido: Croquetas')
  await dish('CROQUETAS').waitFor({ state: 'detached' })

  await press(/^1 /)
  await press(/Pulsa para revisar pedido/)
  await press('Marchar Pase 2º')
  await card().getByText('MARCHAR SEGUNDOS').waitFor()
  // The count from the first sending is the baseline: calling the second course has to ring again.
  await expect.poll(heard).toBeGreaterThan(bells)

  await dish('SOLOMILLO').click()
  // The first press puts the dish on the pass, the second one serves it. Without this wait the
  // second could come before the first has taken effect.
  await dish('SOLOMILLO').getByText('EN PASE').waitFor()
  await dish('SOLOMILLO').click()
  await card().waitFor({ state: 'detached' })
  await expect
    .poll(() => sql(`select estado from comandas where items <> '[]'`))
    .toEqual([{ estado: 'listo' }])
})
