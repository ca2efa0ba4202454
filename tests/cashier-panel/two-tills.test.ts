/** Two tills on one evening: one closes in the middle of the service, the other one goes on until the last guests have gone. */
import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { dish, openKitchen, openKitchenPage, sendOrder } from '../support/kitchen.ts'
import { browser, service, sql, startSite } from '../support/site.ts'
import { openTill } from '../support/till.ts'

startSite()

let kitchen: Page
let early: Page
let late: Page
beforeAll(async () => {
  const restaurant = await openKitchen(service)
  kitchen = await openKitchenPage(browser, service, restaurant)
  early = await openTill(browser, service, restaurant)
  late = await openTill(browser, service, restaurant, 'Caja 2')
  await sql(
    `insert into comandas (local_id, tipo, items, datos_cliente)
     values ($1::text::uuid, 'Para Llevar', $2::text::jsonb, '{"nombre": "Marta"}')`,
    ...[restaurant, JSON.stringify([dish('Croquetas', { precio_unitario: 9.5 })])],
  )
  await sendOrder(service, '3', [dish('Dorada', { precio_unitario: 14 })])
  await sendOrder(service, '5', [dish('Solomillo', { precio_unitario: 24 })])
})

const press = (on: Page, name: string | RegExp) =>
  on
    .getByRole('button', { name, exact: typeof name === 'string' })
    .first()
    .click()

/** The second of two taps at one spot is taken back when it comes at once. */
async function next(on: Page, name: string) {
  await on.waitForTimeout(350)
  await press(on, name)
}

async function closeTill(on: Page) {
  await on.getByText('Paso 1').waitFor()
  for (const step of ['Confirmar Conteo', 'Siguiente', 'Continuar', 'Guardar, Imprimir y Enviar'])
    await next(on, step)
  await on.getByText(/^Cierre de caja —/).waitFor()
}

const cooks = (name: string) => kitchen.locator('[id^=item-]', { hasText: name }).waitFor()

test('the first one closes at once, and kitchen and guests do not notice; the last one waits for what is unpaid', async () => {
  await press(early, 'Caja')
  await closeTill(early)
  for (const name of ['CROQUETAS', 'DORADA', 'SOLOMILLO']) await cooks(name)

  await press(late, /^Mesa 3,/)
  await press(late, 'Tarjeta')
  await next(late, 'Cobrar')
  await press(late, 'No, gracias')
  await late.getByRole('button', { name: /^Mesa 3, libre/ }).waitFor()
  // its guests have paid before they had everything
  await cooks('DORADA')

  // what is unpaid is named, and no guests are cancelled who have just ordered
  await press(late, 'Caja')
  const dialog = late.getByRole('dialog', { name: 'No se puede cerrar caja' })
  await dialog.getByText('1 mesa y 1 pedido sin cobrar').waitFor()
  for (const row of [/Mesa 5\s+24\.00€/, /Para Llevar · Marta #\w+\s+9\.50€/])
    await dialog.getByRole('listitem').filter({ hasText: row }).waitFor()
  await sendOrder(service, '6', [dish('Flan', { precio_unitario: 5 })])
  await press(late, 'Cancelar fantasmas y cerrar caja')
  await late.locator('#zv-confirm-ok').click()
  await dialog.getByText('1 mesa sin cobrar').waitFor()
  await dialog
    .getByRole('listitem')
    .filter({ hasText: /Mesa 6\s+5\.00€/ })
    .waitFor()
  await cooks('FLAN')
  expect(await sql(`select from comandas where estado = 'cancelada'`)).toHaveLength(2)

  await next(late, 'Cancelar fantasmas y cerrar caja')
  await late.locator('#zv-confirm-ok').click()
  await closeTill(late)
  expect(await sql('select from comandas where por_servir and not kds_archivada')).toEqual([])
})
