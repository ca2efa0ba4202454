/** A waiter takes orders: courses, options, weighed and special dishes; lost answers and other waiters do no harm. */
import type { Page } from 'playwright-core'
import { beforeAll, beforeEach, expect, test } from 'vitest'
import type { OrderLine } from '../../domain/orders/order-line.ts'
import { browser, service, sql, startSite } from '../support/site.ts'
import {
  agreeTo,
  cutLine,
  deleteDish,
  loseNextAnswer,
  openRestaurant,
  openWaiterPage,
} from '../support/waiter.ts'

// Drives the waiters' page in a browser against a running site, then reads the stored orders
// straight from the database, so a test sees both what the waiter is told and what was saved. One
// restaurant and one page serve all the tests, and nothing is emptied in between: a test uses
// tables that others leave alone or looks at the newest order. Bad networks are played with routes
// that hold or abort requests. Where a second waiter or tab takes part, the order in which the
// pages act is the point of the test.
startSite()

let restaurant: string
let page: Page
beforeAll(async () => {
  restaurant = await openRestaurant(service, 12)
  // One statement makes the option group, the category and the dishes, because the dishes need the
  // ids that the first two inserts return. Solomillo alone gets the options. Dorada has a base
  // price of 0 and costs 42 a kilo, so its price depends on the weight typed in.
  await sql(
    `with choice as (
       insert into modificadores (local_id, nombre, tipo, opciones)
       values ($1::text::uuid, 'Punto', 'radio', '[{"nombre":"Poco hecho"},{"nombre":"Al punto","precio":1.5}]') returning id
     ), menu as (
       insert into categorias (local_id, nombre) values ($1::text::uuid, 'Platos') returning id
     )
     insert into productos (local_id, categoria_id, nombre, precio_base, precio_tipo, precio_por_kg, modificadores_ids)
     select $1::text::uuid, menu.id, dish.*, case dish.column1 when 'Solomillo' then array[choice.id] else '{}' end
     from choice, menu, (values ('Croquetas', 9.5, 'fijo', null), ('Flan', 5, 'fijo', null), ('Solomillo', 24, 'fijo', null), ('Dorada', 0, 'peso', 42)) dish`,
    restaurant,
  )
  page = await openWaiterPage(browser, service, restaurant)
})
// each test begins on the map
beforeEach(async () => {
  // Routes outlive a reload, so what the last test left on the shared page goes first; a request
  // still held or aborted by it would spoil the next test.
  await page.unrouteAll()
  await page.reload()
})

interface Stored {
  items: OrderLine[]
  total: number
  urgente: boolean
  datos_cliente: object
}

/**
 * Rows without dishes are left out, and the oldest comes first, so index 1 is a table's second
 * order. The table is found by its number alone: if two restaurants had that number, the subquery
 * would fail.
 */
const ordersAt = (table: string) =>
  sql<Stored>(
    `select items, total::float, urgente, datos_cliente from comandas
     where items <> '[]' and mesa_id = (select id from mesas where numero_mesa = $1) order by creado_el`,
    table,
  )

/** Guests at a table have ordered. */
const order = (table: string, ...dishes: Partial<OrderLine>[]) =>
  sql(
    `insert into comandas (local_id, mesa_id, items)
     select local_id, id, $2::text::jsonb from mesas where numero_mesa = $1`,
    table,
    JSON.stringify(dishes),
  )
const paella = { nombre: 'Paella', precio_unitario: 30 }

/**
 * A string must match the whole name: 'Añadir' would otherwise find 'Añadir Croquetas' too, and
 * Playwright refuses to click when several buttons match.
 */
const press = (name: string | RegExp, on = page) =>
  on.getByRole('button', { name, exact: typeof name === 'string' }).click()

/**
 * Works for free and occupied tables alike, but the page must show the map. The blank after the
 * number keeps '1' from matching '10' or '12'.
 */
async function openTable(number: string, on = page) {
  await press(new RegExp(`^${number} `), on)
  const opening = on.getByRole('button', { name: 'ABRIR MESA' })
  // Either sign ends the wait: the button of a free table or the text of an opened one. The check
  // below does not wait by itself, so without this it could say no before the button is drawn, and
  // the table would stay closed.
  await opening
    .or(on.getByText(`Mesa ${number}`))
    .first()
    .waitFor()
  if (await opening.isVisible()) await opening.click()
  await on.getByText('Pax: ').waitFor()
}

const review = (on = page) => press(/Pulsa para revisar pedido/, on)

test('an order in two courses: options, a dish by weight, a special one; the second course waits until it is released', async () => {
  await openTable('1')
  await press('Añadir Croquetas')
  await press('Añadir Croquetas')
  await press('Añadir Dorada')
  // no quarter of a kilo, and no gram either
  await page.getByLabel('Peso en gramos').fill('0,250')
  await press('Confirmar')
  await page.getByText('Escribe los gramos').waitFor()
  // Grams this time: at 42 a kilo, 250 g cost 42 × 0.25 = 10.5, the price expected in the stored
  // line.
  await page.getByLabel('Peso en gramos').fill('250')
  await press('Confirmar')
  await page.getByRole('tab', { name: '2º Plato' }).click()
  await press('Añadir Solomillo')
  await page.getByText('Al punto').click()
  await press('Añadir')
  await press('Añadir plato especial')
  await page.getByLabel('Nombre del plato').fill('Tataki')
  await page.getByLabel('Precio').fill('14,50')
  await press('Añadir')

  await review()
  await press('PASES')
  await page.getByTitle('Añadir nota').first().click()
  // The keyboard types into whatever has the focus, so letters sent before the field has it would
  // be lost.
  await page.locator('input:focus').waitFor()
  await page.keyboard.type('sin gluten')
  await press('Igual para los 2')
  await press('ENVIAR COMANDA')
  await page.getByText('Pedido enviado a cocina').waitFor()

  const [order] = await ordersAt('1')
  // Solomillo costs 24 + 1.5 for the option, and it waits because it was picked under the second
  // course. Tataki was added under the same tab, yet is expected in the kitchen at once.
  expect(
    order.items.map(line => [line.nombre, line.cantidad, line.precio_unitario, line.notas, line.estado_item]),
  ).toEqual([
    ['Croquetas', 2, 9.5, 'sin gluten', 'en_cocina'],
    ['Dorada', 1, 10.5, '250g', 'en_cocina'],
    ['Solomillo', 1, 25.5, 'Al punto', 'en_espera'],
    ['Tataki', 1, 14.5, '⭐ Plato especial', 'en_cocina'],
  ])
  // 2 × 9.5 + 10.5 + 25.5 + 14.5 = 69.5: the dish that still waits is charged as well.
  expect(order).toMatchObject({ total: 69.5, datos_cliente: { comensales: 1, creado_por: 'Eva' } })

  await openTable('1')
  await review()
  await press('Marchar Pase 2º')
  const states = async () => (await ordersAt('1'))[0].items.map(line => line.estado_item)
  await expect.poll(states).toEqual(Array(4).fill('en_cocina'))
  await press('Cerrar')

  // nobody takes for sent what waits for the waiter
  await page.getByRole('tab', { name: 'Postres' }).click()
  await press('Añadir Flan')
  await review()
  await press('ENVIAR COMANDA')
  await page.getByText('En espera: cocina lo empieza cuando marches el pase 5º').waitFor()
  expect((await ordersAt('1'))[1].items[0].estado_item).toBe('en_espera')
})

// Three portions become 1 with the note and 2 without. Taking one away leaves 1 + 1, adding one
// gives 1 + 2 again. Table 1 still has the orders of the test before, hence the look at the last
// order alone.
test('a note is for one dish of several, unless it is said to be for all', async () => {
  await openTable('1')
  for (let more = 0; more < 3; more++) await press('Añadir Croquetas')
  await review()
  await page.getByTitle('Añadir nota').first().click()
  await page.locator('input:focus').waitFor()
  await page.keyboard.type('SIN QUESO')
  await press('Cerrar')
  // one less is a plain one, and one more as well
  await press('Quitar Croquetas')
  await press('Añadir Croquetas')
  await press('Añadir Flan')
  await press('Añadir Flan')
  await review()
  // Counted from 0, this is the third line: Croquetas with the note, plain Croquetas, Flan.
  await page.getByTitle('Añadir nota').nth(2).click()
  await page.locator('input:focus').fill('con nata')
  await press('Igual para los 2')
  // corrected from the first letter on, it is still for both
  await page.getByLabel('Nota para Flan').fill('')
  await page.getByLabel('Nota para Flan').fill('sin nata')
  await send()
  const dishes = async () =>
    (await ordersAt('1')).at(-1)?.items.map(({ cantidad, nombre, notas }) => `${cantidad} ${nombre} ${notas}`)
  await expect.poll(dishes).toEqual(['1 Croquetas SIN QUESO', '2 Croquetas ', '2 Flan sin nata'])
})

/**
 * The test above may use this constant although it stands below, because tests run after the whole
 * module has been evaluated.
 */
const send = (on = page) => press('ENVIAR COMANDA', on)

test('an order whose answer was lost is stored once and shown once, also when the line stays cut', async () => {
  await openTable('2')
  await press('Añadir Croquetas')
  await review()
  await loseNextAnswer(page, '**/rest/comandas*')
  await send()
  await expect.poll(() => ordersAt('2')).toHaveLength(1)

  await openTable('2')
  await press('Añadir Croquetas')
  await review()
  const urgent = page.getByTitle('Marcar la próxima comanda como urgente')
  await urgent.click()
  const mend = await cutLine(page, '/rest/comandas')
  // agreeTo gives back the messages that came up during the press. Comparing the whole list also
  // proves that there was just one.
  expect(await agreeTo(page, () => send())).toEqual([
    expect.stringContaining('Error al insertar sub-comanda'),
  ])
  // The mark stays while the page cannot know whether the order arrived, and goes out once it does
  // know.
  await expect.poll(() => urgent.getAttribute('aria-pressed')).toBe('true')
  await mend()
  await page.getByText('Mesa 2: ✅ El pedido sí llegó a cocina').waitFor()
  await page.getByRole('dialog', { name: 'Comanda' }).getByText('Total Comanda ya enviado 19.00€').waitFor()
  await expect.poll(() => urgent.getAttribute('aria-pressed')).toBe('false')
  expect((await ordersAt('2')).map(({ total, urgente }) => [total, urgente])).toEqual([
    [9.5, false],
    [9.5, true],
  ])
})

test('where the network hardly reaches, the waiter hears that the order is still on its way', async () => {
  await openTable('7')
  await press('Añadir Flan')
  await review()
  // The promise runs its callback at once, so the real function is in place before anyone calls
  // this one.
  let reach = () => {}
  const reached = new Promise<void>(resolve => {
    reach = resolve
  })
  await page.route('**/rest/comandas*', async route => {
    // Reading goes on as usual; the order alone is held back, so the notice must appear while it
    // is still under way.
    if (route.request().method() === 'POST') await reached
    await route.fallback()
  })
  await send()
  const notice = page.getByText('Mesa 7: poca cobertura, el pedido se sigue enviando')
  await notice.waitFor()
  reach()
  await page.getByText('Pedido enviado a cocina').waitFor()
  expect(await notice.isVisible()).toBe(false)
})

test('a tab that holds a cart which another has sent sends only what is new in it', async () => {
  await order('8', paella)
  await openTable('8')
  await press('Añadir Flan')
  const other = await page.context().newPage()
  // Each tab has its own sessionStorage, so the second tab gets a copy. The event comes first, so
  // that whatever the page stores on being left is in that copy. It is taken before sending: Flan
  // is still in the cart.
  const session = await page.evaluate(() => {
    dispatchEvent(new Event('pagehide'))
    return JSON.stringify(sessionStorage)
  })
  await other.addInitScript(kept => Object.assign(sessionStorage, JSON.parse(kept)), session)
  await review()
  await send()
  await expect.poll(() => ordersAt('8')).toHaveLength(2)
  // charged since: the other tab does not see it among the live orders
  await sql(`update comandas set estado = 'pagada', pagado = true where items -> 0 ->> 'nombre' = 'Flan'
    and mesa_id = (select id from mesas where numero_mesa = '8')`)

  await other.goto(page.url())
  await openTable('8', other)
  await press('Añadir Croquetas', other)
  await review(other)
  // The copied cart holds Flan, already sent and paid, and the new Croquetas. The message names
  // what is missing in the kitchen, and it takes a second press to send it.
  expect(await agreeTo(other, () => send(other))).toEqual([
    expect.stringContaining('1x Croquetas: no está en cocina'),
  ])
  await send(other)
  await expect.poll(() => ordersAt('8')).toHaveLength(3)
  expect((await ordersAt('8'))[2].items).toMatchObject([{ nombre: 'Croquetas', cantidad: 1 }])
  await other.close()
})

test('what has changed between a lost answer and the next press is told, and neither lost nor cooked twice', async () => {
  await openTable('6')
  await press('Añadir Croquetas')
  await press('Añadir Flan')
  await review()
  const mend = await cutLine(page, '/rest/comandas')
  await agreeTo(page, () => send())
  await page.getByTitle('Añadir nota').first().click()
  await page.locator('input:focus').fill('ALERGIA gluten')
  // Subtracting 1 from a JSON array removes the element at index 1, here Flan. That there is a row
  // to change shows that the order was stored though its answer never came.
  await sql(
    `update comandas set items = items - 1 where mesa_id = (select id from mesas where numero_mesa = '6')`,
  )
  // the waiter presses before the page has read anything
  await page.route('**/rest/comandas*estado=in*', route => route.abort())
  await mend()
  await page.getByTitle('Marcar la próxima comanda como urgente').click()
  expect(await agreeTo(page, () => send())).toEqual([
    expect.stringMatching(
      /Croquetas con «ALERGIA gluten»: en cocina está sin nota.*Flan: no está en cocina/s,
    ),
  ])
  // Still a single order: the press passed on the urgent mark but sent no dishes, since the waiter
  // had to hear of the differences first.
  expect(await ordersAt('6')).toMatchObject([{ urgente: true }])
  await page.unrouteAll()
  await send()
  const names = async () =>
    (await ordersAt('6')).map(({ items }) => items.map(({ nombre, notas }) => nombre + notas))
  // The old order keeps its Croquetas without a note. The second press adds a new one with what
  // the kitchen lacks: the portion with the allergy note, and Flan.
  await expect.poll(names).toEqual([['Croquetas'], ['CroquetasALERGIA gluten', 'Flan']])
})

test('two waiters change one order at once, and neither undoes the other', async () => {
  await order('3', paella, { nombre: 'Flan', precio_unitario: 5 })
  const other = await openWaiterPage(browser, service, restaurant)
  for (const on of [page, other]) {
    await openTable('3', on)
    await review(on)
  }
  // this waiter's step reaches the backend after the other's
  let goOn = () => {}
  const deleted = new Promise<void>(resolve => {
    goOn = resolve
  })
  // Holds this waiter's step once, until the colleague's cancellation is through. The step thus
  // comes from a page that opened the order while Paella was still in it.
  await page.route(
    '**/functions/take-step',
    async route => {
      await deleted
      await route.continue()
    },
    { times: 1 },
  )
  await press('Sale Ya: Flan')
  await deleteDish(other, 'Paella')
  await other.getByText('Cancelado: Paella').waitFor()
  goOn()
  await page.getByText('Item marcado como Sale Ya').waitFor()
  // The cancelled dish keeps its place in the list but no longer counts: 30 + 5 becomes 5.
  const [{ items, total }] = await ordersAt('3')
  expect(items).toMatchObject([{ estado_item: 'cancelado' }, { nombre: 'Flan', urgente: true }])
  expect(total).toBe(5)
})

test('dishes picked for guests whom another waiter moves go with them, also while the handset is out of reach', async () => {
  const other = await openWaiterPage(browser, service, restaurant)
  await press(/^4 libre/, other)
  await press('4 comensales', other)
  await press('ABRIR MESA', other)
  await press('Añadir Croquetas', other)
  const moveTo = async (entry: string) => {
    await press('Cambiar de mesa')
    await page.getByLabel('Selecciona Mesa Libre').selectOption({ label: entry })
    await press('Mover a nueva mesa')
  }
  await press(/^4 ocupada/)
  await moveTo('Mesa 5 (libre)')

  await other.getByText('Los clientes ya no están en la mesa 4').waitFor()
  await review(other)
  const [asked] = await agreeTo(other, () => press('ENVIAR COMANDA', other))
  expect(asked).toContain('Los clientes están ahora en la mesa 5')
  await other.getByText('Mesa 5: ✅ Pedido enviado a cocina').waitFor()
  expect(await ordersAt('5')).toMatchObject([{ total: 9.5 }])
  expect(await ordersAt('4')).toEqual([])

  await order('11', paella)
  await openTable('11', other)
  await press('Añadir Croquetas', other)
  await press('Volver', other)
  await openTable('5', other)
  await press('Añadir Flan', other)
  await press('Volver', other)
  // Out of reach, this handset misses two moves: the guests of 5 join those of 12, then those of
  // 11 take table 5. Its two carts must follow the guests, not the numbers: Flan goes to 12,
  // Croquetas to 5.
  await other.context().setOffline(true)
  await order('12', paella)
  await press(/^5 ocupada/)
  await agreeTo(page, () => moveTo('Mesa 12 (ocupada — juntar)'))
  await page.getByText('Mesas juntadas').waitFor()
  // others take their place
  await press(/^11 ocupada/)
  await moveTo('Mesa 5 (libre)')
  await page.getByText('Comandas movidas').waitFor()
  await other.context().setOffline(false)
  await other.getByText('Los clientes de la mesa 5 están en la 12, con su pedido sin enviar').waitFor()
  await other
    .getByRole('button', { name: /^5 ocupada/ })
    .getByTitle('Pedido sin enviar')
    .waitFor()
  await openTable('12', other)
  await review(other)
  await press('ENVIAR COMANDA', other)
  // Oldest first: the Croquetas that came along from table 4 by way of 5, the Paella of table 12,
  // and the Flan just sent.
  await expect.poll(async () => (await ordersAt('12')).map(({ total }) => total)).toEqual([9.5, 30, 5])
})

test('what is urgent at one table is not at the next, also when its order fails while the waiter is there', async () => {
  const urgent = page.getByTitle('Marcar la próxima comanda como urgente')
  const isUrgent = async () => (await urgent.getAttribute('aria-pressed')) === 'true'
  for (const table of ['9', '10']) await order(table, paella)
  await openTable('9')
  await press('Añadir Flan')
  await review()
  await urgent.click()
  let fail = () => {}
  const hasLeft = new Promise<void>(resolve => {
    fail = resolve
  })
  await page.route('**/rest/comandas*', async route => {
    if (route.request().method() !== 'POST') return route.fallback()
    await hasLeft
    await route.abort()
  })
  await send()
  await press('Cerrar')
  await press('Volver')
  await openTable('10')
  await review()
  expect(await isUrgent()).toBe(false)
  // The request fails only now, with the waiter at table 10, so the message has to name table 9,
  // and the mark on the screen must not change.
  expect(await agreeTo(page, async () => fail())).toEqual([expect.stringContaining('Mesa 9: Error')])
  expect(await isUrgent()).toBe(false)
  await page.unrouteAll()
  await press('Cerrar')
  await press('Volver')

  await openTable('9')
  await review()
  await expect.poll(isUrgent).toBe(true)
})
