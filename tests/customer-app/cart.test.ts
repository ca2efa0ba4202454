/** Guests at one table fill a cart from their phones: each the own lines, whatever network and fingers do to them. */
import type { Page } from 'playwright-core'
import { beforeAll, expect, onTestFinished, test } from 'vitest'
import type { OrderLine } from '../../domain/orders/order-line.ts'
import { callFunction } from '../support/callers.ts'
import { openDiner, sendCartAt, tableOf } from '../support/diner.ts'
import { browser, service, sql, startSite } from '../support/site.ts'
import { loseNextAnswer, openRestaurant } from '../support/waiter.ts'

startSite()

beforeAll(async () => {
  const restaurant = await openRestaurant(service)
  // One menu serves all tests. Those that change a dish for good use Vino and Tarta, which no
  // other test orders.
  await sql(
    `with menu as (insert into categorias (local_id, nombre) values ($1::text::uuid, 'Platos') returning id)
     insert into productos (local_id, categoria_id, nombre, precio_base)
     select $1::text::uuid, menu.id, dish.* from menu, (values ('Croquetas', 9.5), ('Flan', 4.25), ('Caña', 2), ('Vino', 3), ('Tarta', 5)) dish`,
    restaurant,
  )
})

const add = (phone: Page, dish: string) => phone.getByRole('button', { name: `Añadir ${dish}` }).click()
const openCart = async (phone: Page) => {
  await phone.getByRole('button', { name: 'Mi Pedido' }).click()
  return phone.getByRole('dialog', { name: 'Tu Pedido' })
}

/**
 * The rows come in the order in which they were put in, so the tests can compare them as a list.
 * Each row is one line of the cart, with its diner, its quantity and what was chosen.
 */
const cartAt = (table: string) =>
  sql<{ diner: string; cantidad: number; lineas: OrderLine[] }>(
    `select d.nombre as diner, c.cantidad, c.lineas from carrito_compartido c join comensales d on d.id = c.comensal_id
     where mesa_id = (select id from mesas where numero_mesa = $1) order by created_at`,
    table,
  )

test('two phones fill one cart, and its total is what the bill says', async () => {
  // The discount is set before anybody orders, so cart and bill both have to take it into account.
  await sql(
    `update mesas set descuento_aplicado = true, valor_descuento_actual = '-15%' where numero_mesa = '1'`,
  )
  const [ana, luis] = await Promise.all([
    openDiner(browser, service, '1', 'Ana'),
    openDiner(browser, service, '1', 'Luis'),
  ])
  await add(ana, 'Croquetas')
  // Ana's line must be stored before Luis adds his, or the order of the rows compared below would
  // be left to chance.
  await expect.poll(() => cartAt('1')).toHaveLength(1)
  await add(luis, 'Croquetas')
  const cart = await openCart(ana)
  // Each diner's lines stand in a section under their name. Looking within a section keeps Ana's
  // Croquetas apart from those of Luis.
  const [mine, his] = ['Ana', 'Luis'].map(name =>
    cart.locator('section', { has: ana.getByRole('heading', { name: `${name} ha añadido:` }) }),
  )
  await his.getByText('9.50€').waitFor()
  // Ana sees the line of Luis, but without a button to change it.
  expect(await his.getByRole('button').count()).toBe(0)

  // With two of the dish in one line the note has to say that it counts for both.
  await mine.getByRole('button', { name: 'Más Croquetas' }).click()
  await mine.getByRole('button', { name: 'Añadir nota especial' }).click()
  await ana.getByText('Vale para los 2').waitFor()
  await ana.getByLabel('Nota para cocina').fill('sin gluten')
  await ana.getByRole('button', { name: 'Guardar' }).click()
  await mine.getByText('sin gluten').waitFor()
  await cart.getByRole('button', { name: 'Añadir más platos' }).click()
  // without the note it is another line
  await add(ana, 'Croquetas')
  await openCart(luis)
  // Four Croquetas at 9.50 make 38.00, and less 15% that is 32.30. Luis's phone shows the sum of
  // the whole table, not that of his own line.
  await luis.getByText('32.30€').waitFor()

  // Ana's last one has not joined her first line, since the note differs. Otherwise there would be
  // two rows, with 3 and 1.
  expect((await cartAt('1')).map(row => [row.diner, row.cantidad, row.lineas[0].notas])).toEqual([
    ['Ana', 2, 'sin gluten'],
    ['Luis', 1, ''],
    ['Ana', 1, ''],
  ])
  // Only what has been sent counts for the bill, so the cart goes to the kitchen before the two
  // sums are compared.
  await sendCartAt(service, '1')
  const { caller, id } = await tableOf(service, '1')
  const bill = await callFunction(service.ground.db, caller, 'rpc_cuenta_mesa', { p_mesa_id: id })
  expect(bill).toMatchObject({ pendiente: 32.3 })
  await luis.getByRole('button', { name: 'La Cuenta' }).waitFor()
  // The cart is empty after sending. With a new dish in it, it shows what was ordered before as
  // well, under the name of who ordered it.
  await add(luis, 'Flan')
  await openCart(luis)
  await luis.getByText('Ya pedido por Ana').first().waitFor()
})

test('a phone changes no line of another one', async () => {
  const luis = await openDiner(browser, service, '2', 'Luis')
  await add(luis, 'Flan')
  // Eva's page is not needed, only her phone's entry at the table, in whose name the calls below
  // are made.
  await openDiner(browser, service, '2', 'Eva')
  await expect.poll(() => cartAt('2')).toHaveLength(1)
  const { caller } = await tableOf(service, '2')
  // The join goes by the visit, not by the diner, and so pairs Eva's phone with the one line in
  // the cart, which is Luis's.
  const [{ device, row }] = await sql<{ device: string; row: string }>(
    `select d.device_id as device, c.id::text as row
     from carrito_compartido c join comensales d on d.sesion_id = c.sesion_id where d.nombre = 'Eva'`,
  )
  // The calls go to the database directly, past the page that shows no buttons for the lines of
  // others. The refusal must come from there.
  for (const [name, given] of [
    ['rpc_cantidad_en_carrito', { p_cantidad: 0 }],
    ['rpc_anotar_en_carrito', { p_nota: 'quemado' }],
  ] as const)
    await expect(
      callFunction(service.ground.db, caller, name, { p_device_id: device, p_id: row, ...given }),
    ).rejects.toThrow('Solo puedes editar tus platos.')
})

test('neither a trembling finger nor lost answers make two of one dish', async () => {
  const ana = await openDiner(browser, service, '3', 'Ana')
  await loseNextAnswer(ana, '**/functions/add-to-cart')
  const button = ana.getByRole('button', { name: 'Añadir Croquetas' })
  const { x, y } = (await button.boundingBox()) as { x: number; y: number }
  // The wait begins before the taps, so that no answer can arrive unseen.
  const answered = ana.waitForResponse('**/functions/add-to-cart')
  // the welcome has just left this place
  await ana.waitForTimeout(600)
  // Bare touches at one spot, both at once. A click would first wait until the button is ready and
  // so could hide the second tap.
  await Promise.all([1, 2].map(() => ana.touchscreen.tap(x + 20, y + 20)))
  await ana.getByRole('button', { name: 'Mi Pedido' }).getByText('1', { exact: true }).waitFor()
  await answered
  // The number on the phone is not enough: the table's cart, too, must hold the dish once.
  expect((await cartAt('3')).map(({ cantidad }) => cantidad)).toEqual([1])

  // the kitchen has it before the phone hears that it was in the cart
  await ana.route(
    '**/functions/add-to-cart',
    async route => {
      // The order matters here: the server takes the dish into the cart, the cart goes to the
      // kitchen, and only then does the phone's request fail.
      await route.fetch()
      await sendCartAt(service, '3')
      await route.abort()
    },
    { times: 1 },
  )
  // The aborted request yields no response, so this waits for the answer to the phone's second
  // try.
  await Promise.all([ana.waitForResponse('**/functions/add-to-cart'), add(ana, 'Caña')])
  await ana.getByRole('button', { name: 'La Cuenta' }).waitFor()
  // The second try must not put the dish in again, although the cart in which it was is already
  // empty.
  expect(await cartAt('3')).toEqual([])
})

test('what is sold out is refused by its name; what has a new price says so', async () => {
  const ana = await openDiner(browser, service, '4', 'Ana')
  /** The phone's question is on its way already. */
  const meanwhile = (change: string) =>
    ana.route(
      '**/functions/add-to-cart',
      async route => {
        // The request is held while the change is made, so it leaves with the old menu and arrives
        // at the new one.
        await sql(change)
        await route.continue()
      },
      { times: 1 },
    )
  await meanwhile(`update productos set precio_base = 2.5 where nombre = 'Vino'`)
  await add(ana, 'Vino')
  await ana.getByText('«Vino» cuesta ahora 2.50€.').waitFor()
  // The dish is taken at the new price of 2.50 rather than refused, and the guest is told.
  expect((await cartAt('4')).map(({ lineas }) => lineas[0].precio_unitario)).toEqual([2.5])

  await meanwhile(`update productos set activo = false where nombre = 'Tarta'`)
  await add(ana, 'Tarta')
  await ana.getByText('«Tarta» se ha agotado.').waitFor()
  // A dish that is sold out also leaves the menu without a reload.
  await ana.getByRole('button', { name: 'Añadir Tarta' }).waitFor({ state: 'hidden' })
})

test('where prices have no decimals, a dish taken again is one line and costs what its sheet said', async () => {
  await sql(`update locales set config_fiscal = config_fiscal || '{"moneda_decimales": 0}'`)
  // Registered before the first step that can fail, so the prices get their decimals back even
  // when the test breaks off.
  onTestFinished(async () => {
    await sql(`update locales set config_fiscal = config_fiscal - 'moneda_decimales'`)
  })
  const ana = await openDiner(browser, service, '5', 'Ana')
  await add(ana, 'Croquetas')
  await expect.poll(() => cartAt('5')).toHaveLength(1)
  await ana.getByRole('button', { name: 'Croquetas', exact: true }).click()
  const sheet = ana.getByRole('dialog', { name: 'Croquetas' })
  await sheet.getByRole('button', { name: 'Uno más' }).click()
  // Without decimals 9.50 is shown as 10, and two of them cost 20€, not the 19€ that rounding the
  // sum would give.
  await sheet.getByText('20€').waitFor()
  await sheet.getByRole('button', { name: 'Añadir al Carrito' }).click()
  // One from the menu and two from the sheet make one line of 3, so both ways must describe the
  // dish alike.
  await expect.poll(async () => (await cartAt('5')).map(({ cantidad }) => cantidad)).toEqual([3])
  // The rounding must not pass for a change of price, as stored and shown price differ here from
  // the start.
  expect(await ana.getByText('cuesta ahora').count()).toBe(0)
})
