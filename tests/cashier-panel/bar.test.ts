/** A bar takes the money first: at two tills customers come faster than their coffee. */
import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { sendOrder } from '../support/kitchen.ts'
import { browser, service, sql, startSite } from '../support/site.ts'
import { openTill, switchOn } from '../support/till.ts'
import { openRestaurant } from '../support/waiter.ts'

startSite()

let one: Page
let two: Page
// Category and product are written in one statement, so that the product can take the id of the
// category just made. The price of 2 € is what the total further down relies on.
beforeAll(async () => {
  const restaurant = await openRestaurant(service)
  await sql(
    `with menu as (insert into categorias (local_id, nombre) values ($1::text::uuid, 'Barra') returning id, local_id)
     insert into productos (local_id, categoria_id, nombre, precio_base) select local_id, id, 'Café', 2 from menu`,
    restaurant,
  )
  one = await openTill(browser, service, restaurant)
  two = await openTill(browser, service, restaurant, 'Caja 2')
})

/**
 * A string must match the whole name, a pattern any part of it. first() settles it where several
 * buttons match.
 */
const press = (till: Page, name: string | RegExp) =>
  till
    .getByRole('button', { name, exact: typeof name === 'string' })
    .first()
    .click()

/** The number that the next customer gets. */
async function numberAt(till: Page) {
  await press(till, 'Mesa Virtual')
  return till.getByRole('heading', { name: /^Mesa B/ }).innerText()
}

/**
 * Expects the table to be open already, as numberAt leaves it. The dialog has to show its guests
 * before the table is opened.
 */
async function addAt(till: Page) {
  await press(till, 'Añadir productos')
  await till.getByRole('dialog').getByText('Invitados').waitFor()
  await press(till, 'ABRIR MESA')
}

async function pay(till: Page) {
  await press(till, 'CONFIRMAR Y AÑADIR')
  await press(till, 'Tarjeta')
  await press(till, /^Cobrar/)
  await press(till, 'No, gracias')
}

/**
 * Takes one customer from number to payment. The number is read first, while its heading is on the
 * screen.
 */
async function serve(till: Page) {
  const number = await numberAt(till)
  await addAt(till)
  await press(till, /^Café/)
  await pay(till)
  return number
}

test('each customer has a number of his own, and nothing of those before', async () => {
  // The awaits inside the list run one after the other, so the customers come in turn: first till,
  // second till, first till.
  const numbers = [await serve(one), await serve(two), await serve(one)]
  const next = await numberAt(one)
  // Three numbers were served and a fourth is offered; a set of four means that none was given
  // twice.
  expect(new Set([...numbers, next]).size).toBe(4)
  // One row for all orders together: each was stored with a single guest.
  const diners = await sql(`select distinct datos_cliente -> 'comensales' as diners from comandas`)
  expect(diners).toEqual([{ diners: 1 }])

  // the page is lost with an order that was not sent
  await addAt(one)
  await press(one, /^Café/)
  await one.reload()
  // The number was offered but nothing was paid on it, so the same till gets it again, and with it
  // the coffee that was chosen before the reload.
  expect(await numberAt(one)).toBe(next)
  await addAt(one)
  await one.getByText('Total a añadir 2.00€').waitFor()
  await one.reload()

  // this time the customer has gone, and others get the number later
  const anHourLater = () =>
    sql(
      `update mesas set barra_ofrecida_el = now() - interval '1 hour' where 'Mesa ' || numero_mesa = $1`,
      next,
    )
  await anHourLater()
  // With the offer an hour old, the number is free for the other till, which serves a whole
  // customer on it.
  expect(await serve(two)).toBe(next)
  await anHourLater()
  expect(await numberAt(one)).toBe(next)
  // The first till had left an unsent coffee under this very number. Neither that nor the bill of
  // the second till's customer may turn up for the new one.
  expect(await one.getByText('De la cuenta anterior').count()).toBe(0)
  await addAt(one)
  await one.getByText('Selecciona platos de la carta').waitFor()
})

test('a table that has paid still gets what was ordered lately; where nobody marks dishes, the rest was served', async () => {
  // Sends an order, then marks it paid now but created some minutes ago, and frees the table. Only
  // the age of the order differs between the two calls below.
  const paid = async (table: string, dish: string, minutesAgo: number) => {
    const order = await sendOrder(service, table, [{ nombre: dish, estado_item: 'en_cocina' }])
    await sql(
      `update comandas set estado = 'pagada', pagado = true, pagado_el = now(),
        creado_el = now() - $2::text::integer * interval '1 minute' where id = $1::text::uuid`,
      order,
      String(minutesAgo),
    )
    await sql(`update mesas set estado = 'libre' where numero_mesa = $1`, table)
  }
  await switchOn(two)
  await paid('1', 'Paella', 40)
  await paid('2', 'Flan', 10)
  await press(two, /^Mesa 2, libre/)
  await two.getByText('1x Flan (en cocina)').waitFor()
  // Table 2 is shown first on purpose: once its Flan has gone, the panel has changed to table 1,
  // and the count that follows, which does not wait, reads the right table.
  await press(two, /^Mesa 1, libre/)
  await two.getByText('1x Flan').waitFor({ state: 'detached' })
  expect(await two.getByText('De la cuenta anterior').count()).toBe(0)

  // in this house the kitchen does mark them
  const soup = await sendOrder(service, '3', [{ nombre: 'Sopa', estado_item: 'en_cocina' }])
  // One dish moved on to 'en_pase' shows that this kitchen marks dishes. The Paella of 40 minutes
  // ago on table 1, still open at the till, then counts as not served.
  await sql(
    `update comandas set items = jsonb_set(items, '{0,estado_item}', '"en_pase"') where id = $1::text::uuid`,
    soup,
  )
  await two.getByText('1x Paella (en cocina)').waitFor()
})
