/** A cashier adds products to a table: options, a weight, notes; neither lost answers nor new guests do harm. */
import type { Page } from 'playwright-core'
import { beforeAll, beforeEach, expect, test } from 'vitest'
import type { OrderLine } from '../../domain/orders/order-line.ts'
import { browser, service, sql, startSite } from '../support/site.ts'
import { openTill, switchOn } from '../support/till.ts'
import { cutLine, openRestaurant } from '../support/waiter.ts'

startSite()

/**
 * One till page serves the whole file, so what a test leaves open or stored is still there for the
 * next one. The tests stay independent only because each uses its own table numbers.
 */
let page: Page
beforeAll(async () => {
  const restaurant = await openRestaurant(service, 8)
  // The bare values list names its columns column1 to column4, and dish.* hands them over in the
  // order of the insert. Only Solomillo gets the radio group. Dorada is sold by weight, so its
  // base price is 0 and the 42 per kilo counts.
  await sql(
    `with choice as (
       insert into modificadores (local_id, nombre, tipo, opciones)
       values ($1::text::uuid, 'Punto', 'radio', '[{"nombre":"Poco hecho"},{"nombre":"Al punto","precio":1.5}]') returning id
     ), menu as (
       insert into categorias (local_id, nombre) values ($1::text::uuid, 'Platos') returning id
     )
     insert into productos (local_id, categoria_id, nombre, precio_base, precio_tipo, precio_por_kg, modificadores_ids)
     select $1::text::uuid, menu.id, dish.*, case dish.column1 when 'Solomillo' then array[choice.id] else '{}' end
     from choice, menu, (values ('Croquetas', 9.5, 'fijo', null), ('Solomillo', 24, 'fijo', null), ('Dorada', 0, 'peso', 42)) dish`,
    restaurant,
  )
  page = await openTill(browser, service, restaurant)
})
beforeEach(() => switchOn(page))

/**
 * Orders without lines are left out, so a length counts only orders that hold something, oldest
 * first. The subselect must find a single table; two with the same number would make the query
 * fail.
 */
const ordersAt = (table: string) =>
  sql<{ items: OrderLine[]; total: number; urgente: boolean; datos_cliente: object }>(
    `select items, total::float, urgente, datos_cliente from comandas
     where items <> '[]' and mesa_id = (select id from mesas where numero_mesa = $1) order by creado_el`,
    table,
  )

/**
 * A string must be the whole name in the same case, while a pattern may match a part. The ^ in
 * /^Croquetas/ therefore keeps 'Nota para Croquetas' from matching as well, which would make the
 * click fail.
 */
const press = (name: string | RegExp) =>
  page.getByRole('button', { name, exact: typeof name === 'string' }).click()
const picker = () => page.getByRole('dialog', { name: 'Añadir Productos' })

/** Opens the products for a table; at a free one two guests sit down. */
async function addAt(number: string) {
  // The comma ends the number, so that table 1 would not also match a table 10.
  await press(new RegExp(`^Mesa ${number},`))
  const panel = page.getByRole('complementary', { name: `Mesa ${number}` })
  await panel.getByRole('button', { name: 'Añadir productos' }).first().click()
  const opening = page.getByRole('button', { name: 'ABRIR MESA' })
  // Either the opening form or the picker may come up. isVisible() below answers at once without
  // waiting, so one of the two has to be there before it is asked.
  await opening.or(picker()).first().waitFor()
  if (await opening.isVisible()) {
    await press('2 comensales')
    await opening.click()
  }
  await picker().waitFor()
}

const send = () => press('CONFIRMAR Y AÑADIR')
const isClosed = () => picker().waitFor({ state: 'detached' })

test('what is picked with an option, a weight, a note and in a hurry is what the kitchen gets', async () => {
  await addAt('1')
  await press(/^Croquetas/)
  // Two taps make two portions. The note given next belongs to one of them only, which is why two
  // separate lines of one portion each are expected below.
  await press(/^Croquetas/)
  await press('Nota para Croquetas')
  await page.getByLabel('Nota', { exact: true }).fill('sin gluten')
  await press('Guardar')
  await press(/^Dorada/)
  // 250 g at 42 per kilo is 10.50. The line still counts as one piece, and the weight ends up in
  // its notes as '250g'.
  await page.getByLabel('Peso en gramos').fill('250')
  await press('Confirmar')
  // The course applies to what is tapped afterwards: Solomillo gets course 2, and the dishes
  // already in the cart stay in course 1.
  await picker().getByRole('button', { name: '2º' }).first().click()
  await press(/^Solomillo/)
  await page.getByText('Al punto').click()
  await page.getByLabel('Nota para el plato').fill('sin sal')
  await press('Añadir')
  // 9.50 + 9.50 + 10.50 + 25.50 = 55.00, where the steak is 24 plus 1.50 for 'Al punto'.
  await picker().getByText('Total a añadir 55.00€').waitFor()
  await picker().getByRole('button', { name: 'Urgente' }).click()
  await send()
  await isClosed()

  const [order] = await ordersAt('1')
  expect(
    order.items.map(line => [line.nombre, line.cantidad, line.precio_unitario, line.pase, line.notas]),
  ).toEqual([
    ['Croquetas', 1, 9.5, 1, ''],
    ['Croquetas', 1, 9.5, 1, 'sin gluten'],
    ['Dorada', 1, 10.5, 1, '250g'],
    ['Solomillo', 1, 25.5, 2, 'Al punto | sin sal'],
  ])
  expect(order).toMatchObject({
    total: 55,
    urgente: true,
    datos_cliente: { comensales: 2, creado_por: 'Caja' },
  })
})

test('an order whose answer was lost is stored once, though the cashier presses again', async () => {
  await addAt('2')
  await press(/^Croquetas/)
  // The request still reaches the database and only its answer is cut off: the page reports an
  // error while one order is already stored. The function returned here ends the cut.
  const mend = await cutLine(page, '/rest/comandas')
  await send()
  await page.getByText('❌ Error al añadir').waitFor()
  expect(await ordersAt('2')).toHaveLength(1)
  // the cashier is quicker than the news
  await page.route(/comandas.*(estado|idempotency_key)=in/, route => route.abort())
  await mend()
  // Lookups of orders by state or by idempotency key are still aborted at this point, so the page
  // cannot learn from them that the first attempt arrived. The repeat itself has to be recognised
  // as the same order.
  await page.getByRole('button', { name: 'CONFIRMAR Y AÑADIR' }).press('Enter')
  await isClosed()
  expect(await ordersAt('2')).toHaveLength(1)
  // The page is shared, so a route left in place would go on aborting requests in the tests that
  // follow.
  await page.unrouteAll()
})

test('a wrong tap does not lose the cart, and the next guests do not get it unasked', async () => {
  await addAt('6')
  await press(/^Croquetas/)
  await send()
  await isClosed()
  // The first order makes the table an occupied one. The second cart is thus picked for guests who
  // are already known.
  await addAt('6')
  await press(/^Croquetas/)
  await press('Cerrar')
  // Closing with something in the cart asks first, and cancelling that question returns to the
  // picker with the cart kept.
  await press('Cancelar')
  // a colleague frees the table meanwhile
  await sql(`update mesas set estado = 'libre' where numero_mesa = '6'`)
  await send()
  await page.getByText('ya no están en la mesa 6').waitFor()
  await press('Cancelar')
  // Declining to send keeps the cart as well: the 9.50 is still there, and the database holds just
  // the first order.
  await picker().getByText('Total a añadir 9.50€').waitFor()
  expect(await ordersAt('6')).toHaveLength(1)

  await press('Cerrar')
  await press('Descartar')
  await isClosed()
  await addAt('6')
  await picker().getByText('Selecciona platos de la carta').waitFor()
})

test('what was picked for a table outlives the page, and waits while others are served', async () => {
  await addAt('3')
  await press(/^Croquetas/)
  await page.reload()
  await addAt('4')
  await picker().getByText('Selecciona platos de la carta').waitFor()
  await picker().getByRole('button', { name: 'Urgente' }).click()
  await press('Cerrar')
  await addAt('3')
  await picker().getByText('Total a añadir 9.50€').waitFor()
  // The urgency switched on at table 4 must not show up here; it belongs to one cart, not to the
  // page.
  await picker().getByRole('button', { name: 'Urgente', pressed: false }).waitFor()
})

/** A colleague moves the guests. */
const move = (from: string, to: string) =>
  page.evaluate(
    async numbers => {
      // This callback runs in the browser and uses the client that the page has as a global. The
      // import is a type only and loads nothing.
      const { backendClient } = globalThis as unknown as typeof import('../../apps/shared/backend/index.ts')
      const { data } = await backendClient.from('mesas').select('id, numero_mesa').in('numero_mesa', numbers)
      // The query may return the two tables in either order, so the ids are put back into the
      // order of the arguments: origin first, then destination.
      const [p_mesa_origen, p_mesa_destino] = numbers.map(
        number => data?.find(({ numero_mesa }) => numero_mesa === number)?.id ?? '',
      )
      await backendClient.rpc('rpc_cambiar_mesa', { p_mesa_origen, p_mesa_destino, p_juntar: false })
    },
    [from, to],
  )

test('guests whom a colleague has moved get what was picked for them at their new table', async () => {
  await addAt('7')
  await press(/^Croquetas/)
  await send()
  await isClosed()
  await addAt('7')
  await press(/^Croquetas/)
  await move('7', '8')
  await send()
  await page.getByText('¿Enviar el pedido allí?').waitFor()
  await press('Enviar')
  await isClosed()
  // One order moved along with the guests, and the second was sent to table 8 after the question
  // was answered.
  expect(await ordersAt('8')).toHaveLength(2)

  // the cashier finds it there, too
  await addAt('8')
  await press(/^Croquetas/)
  await page.reload()
  // The reloaded page must show the guests at table 8 before they move; otherwise it could load
  // the finished move and would not witness the change.
  await page.getByRole('button', { name: /^Mesa 8, ocupada/ }).waitFor()
  await move('8', '7')
  await page.getByRole('button', { name: /^Mesa 7, ocupada/ }).waitFor()
  await addAt('7')
  await picker().getByText('Total a añadir 9.50€').waitFor()
  await send()
  await isClosed()
  expect(await ordersAt('7')).toHaveLength(3)
})

test('what was picked for a free table is not put on the bill of others who were seated there meanwhile', async () => {
  await addAt('5')
  await press(/^Croquetas/)
  await sql(
    `insert into comandas (local_id, mesa_id, items)
     select local_id, id, '[{"nombre":"Paella","precio_unitario":30}]' from mesas where numero_mesa = '5'`,
  )
  // The open picker hides the tables from the accessibility tree, hence includeHidden and
  // 'attached'. Waiting here makes sure that the page knows of the 30.00 order before the cashier
  // sends.
  await page
    .getByRole('button', { name: 'Mesa 5, ocupada, 30.00€', includeHidden: true })
    .waitFor({ state: 'attached' })
  await send()
  await page.getByText('En la mesa 5 ya hay clientes que han pedido').waitFor()
  await press('Cancelar')
  expect(await ordersAt('5')).toHaveLength(1)
  // Cancelling did not settle the matter: the next attempt asks again, and only 'Añadir' lets the
  // order through.
  await send()
  await press('Añadir')
  await isClosed()
  expect(await ordersAt('5')).toMatchObject([{ total: 30 }, { total: 9.5 }])
})
