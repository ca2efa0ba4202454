/** The kitchen's board follows what happens in the dining room. */
import type { Page } from 'playwright-core'
import { beforeAll, beforeEach, expect, onTestFinished, test } from 'vitest'
import { sizes } from '../support/browser.ts'
import { emptyBoards, listen, openKitchen, openKitchenPage, sendOrder, stations } from '../support/kitchen.ts'
import { browser, service, sql, startSite } from '../support/site.ts'

startSite()

let page: Page
beforeAll(async () => {
  // Table 7 has to exist here, because a later test gives it a longer number.
  page = await openKitchenPage(browser, service, await openKitchen(service, 7))
})
// All tests share one page, and layout and letter size outlast emptying the board. The button
// "Compacto" is there while the board is in columns, so pressing it then leads back to the compact
// layout.
beforeEach(async () => {
  await page.setViewportSize(sizes.till)
  await emptyBoards(service, page)
  if (await button('Compacto').isVisible()) await press('Compacto')
  await press('M')
})

const card = (table: string) => page.getByRole('article', { name: `Comanda ${table}`, exact: true })
/**
 * Names must match whole: "M" as part of a name would fit many other buttons.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true })
const press = (name: string) => button(name).click()

const steak = { nombre: 'Solomillo', estacion_id: stations.grill }
const salad = { nombre: 'Ensaladilla', estacion_id: stations.cold }

test('an order stands on the board as soon as it is sent, with its sound and the dishes of the station', async () => {
  const heard = await listen(page)
  await press('Fríos')
  // nothing can be read meanwhile: the order comes with the message that tells of it
  await page.route('**/rest/comandas?*', route => route.abort())
  await sendOrder(service, '1', [steak])
  await sendOrder(service, '2', [steak, salad])
  await card('2').getByText('ENSALADILLA').waitFor()
  // The sound may come a little after the card, hence a poll instead of one look.
  await expect.poll(heard).toBeGreaterThan(0)
  expect(await page.getByText('SOLOMILLO').count()).toBe(0)
  await page.unroute('**/rest/comandas?*')
  await press('TODOS')
  await card('1').getByText('SOLOMILLO').waitFor()
})

test('a cancelled order becomes a red card until the kitchen has taken note', async () => {
  const order = await sendOrder(service, '3', [{ nombre: 'Menú', isMenuHeader: true, subItems: [salad] }])
  // This order is archived before it is cancelled: the kitchen is done with it and must not be
  // told.
  const eaten = await sendOrder(service, '4', [salad])
  await card('3').waitFor()
  await sql('update comandas set kds_archivada = true where id = $1::text::uuid', eaten)
  await card('4').waitFor({ state: 'detached' })
  // The archived order is cancelled first. Once the red card of the other is there, the board has
  // had its chance to show one for this order too.
  for (const id of [eaten, order])
    await sql(`update comandas set estado = 'cancelada' where id = $1::text::uuid`, id)
  await page.getByRole('alert').filter({ hasText: 'MESA 3 — ANULADA' }).getByText('1x ENSALADILLA').waitFor()
  await expect.poll(() => card('3').count()).toBe(0)
  expect(await page.getByText('MESA 4 — ANULADA').count()).toBe(0)
  await press('ENTENDIDO')
  await page.getByText('MESA 3 — ANULADA').waitFor({ state: 'detached' })
})

test('only what the kitchen still had to do is cancelled for it; a card says what, and whose', async () => {
  // `as const` keeps the state as its literal, which the type of an order's line asks for.
  const served = { ...salad, estado_item: 'servido' as const }
  const table = await sendOrder(service, '3', [served, salad, steak])
  const away = await sendOrder(service, '4', [steak, salad])
  // Turns the order into a takeaway without a table, so its card has to go by the customer's name.
  await sql(
    `update comandas set mesa_id = null, tipo = 'Para Llevar', datos_cliente = '{"nombre": "Luisa"}'
     where id = $1::text::uuid`,
    away,
  )
  await page.getByText('Luisa').first().waitFor()
  const heard = await listen(page)
  // Counted from here on, so that sounds of the two orders just sent do not disturb the
  // comparison.
  const before = await heard()
  // Removes the line at this place of the JSON array, and the later ones move up. For table 3,
  // place 0 is first the served salad and, on the second call, the salad still to be made.
  const deleteLine = (order: string, place: number) =>
    sql(`update comandas set items = items - ${place} where id = $1::text::uuid`, order)
  await deleteLine(table, 0)
  // once the board has heard what came later, it has heard this too
  await sql(`update comandas set datos_cliente = '{"nombre": "Marta"}' where id = $1::text::uuid`, away)
  await page.getByText('Marta').first().waitFor()
  // Taking away a dish that was already served neither sounds nor shows a card.
  expect([await heard(), await page.getByRole('alert').count()]).toEqual([before, 0])

  // a drawer hides no cancellation
  await press('Resumen')
  await deleteLine(table, 0)
  // Place 0 of the takeaway is the steak, so its card names the customer and 1x SOLOMILLO.
  await deleteLine(away, 0)
  const cards = page.getByRole('alert')
  await cards.filter({ hasText: 'MESA 3 — PLATO ANULADO' }).getByText('1x ENSALADILLA').waitFor()
  await cards
    .filter({ hasText: /MARTA #.... — PLATO ANULADO/ })
    .getByText('1x SOLOMILLO')
    .waitFor()
  // There are two cards, each with its own button; once the first is gone, the second becomes the
  // first.
  await page.getByText('ENTENDIDO').first().click()
  await page.getByText('ENTENDIDO').first().click()
  await cards.first().waitFor({ state: 'detached' })
  await press('Cerrar')
})

test('what a lost message would have told is found by the poll', async () => {
  // Works as a switch: while it is true, change messages are swallowed between service and page,
  // and everything else still passes. The connection thus looks healthy, and the page has no
  // reason to suspect a loss.
  let areLost = false
  await page.routeWebSocket('**/live', feed => {
    feed.connectToServer().onMessage(message => {
      if (!areLost || !String(message).includes('"type":"change"')) feed.send(message)
    })
  })
  // A socket that is already open is not routed, so the page has to connect anew.
  await page.reload()
  const order = await sendOrder(service, '3', [salad])
  await card('3').getByText('ENSALADILLA').waitFor()
  areLost = true
  await sendOrder(service, '4', [steak])
  await sql('delete from comandas where id = $1::text::uuid', order)
  await card('4').waitFor()
  await page.getByText('MESA 3 — ANULADA').waitFor()
  areLost = false
  await press('ENTENDIDO')
})

test('the board keeps its place while orders come and go before what is in sight', async () => {
  // Thirty orders, 5 and 6 in turn, so that the last card is far down and has to be scrolled to.
  for (const table of '56'.repeat(15)) await sendOrder(service, table, [steak, salad])
  const last = card('6').last()
  await last.scrollIntoViewIfNeeded()
  const before = await last.boundingBox()
  await sendOrder(service, '4', [salad], true)
  await page.getByText('URGENTE / REPETICIÓN').waitFor({ state: 'attached' })
  // Position within the window, not within the board: the urgent card above must not push this one
  // away.
  expect(await last.boundingBox()).toEqual(before)
  await sql(`update comandas set kds_archivada = true where urgente`)
  await page.getByText('URGENTE / REPETICIÓN').waitFor({ state: 'detached' })
  expect(await last.boundingBox()).toEqual(before)
})

test('an order that makes no sense leaves the others on the board, and says at which table it is', async () => {
  // By table: no line at all, a text for a line, a line without a name, and a state that does not
  // exist. Table 5 has no entry and stays sound.
  const damage = {
    '1': [null],
    '2': ['Sopa'],
    '3': [{ cantidad: 1 }],
    '4': [{ ...steak, estado_item: 'perdido' }],
  }
  const tables = await sql<{ id: string; numero_mesa: keyof typeof damage }>(
    'select id, numero_mesa from mesas',
  )
  // Orders carry the table's id, not its number, so the damage is filed under the id. Table 5 gets
  // undefined here, and the route below then falls back on the order's own lines.
  const damaged = new Map(tables.map(({ id, numero_mesa }) => [id, damage[numero_mesa]]))
  for (const table of ['1', '2', '3', '4', '5']) await sendOrder(service, table, [steak])
  // The damage is done to the answer on its way to the page; what the database holds stays intact.
  await page.route('**/rest/comandas?*', async route => {
    const answer = await route.fetch()
    const orders: { mesa_id: string; items: unknown[] }[] = await answer.json()
    await route.fulfill({
      response: answer,
      json: orders.map(order => ({ ...order, items: damaged.get(order.mesa_id) ?? order.items })),
    })
  })
  await page.reload()
  await card('5').first().getByText('SOLOMILLO').waitFor()
  for (const table of ['1', '2', '4'])
    await card(table).first().getByText(`La comanda de la mesa ${table} no se puede mostrar`).waitFor()
  // Waits for handlers that are still running, so that none of them works on into the next test.
  await page.unrouteAll({ behavior: 'wait' })
})

test('a start without a connection says so, and goes on when there is one', async () => {
  await sendOrder(service, '1', [steak])
  await page.route('**/rest/**', route => route.abort())
  await page.reload()
  await page.getByText('Sin conexión: no se han podido leer los pedidos').waitFor()
  await page.unrouteAll({ behavior: 'wait' })
  // No reload in between: the page has to try again by itself.
  await card('1').getByText('SOLOMILLO').waitFor()
})

test('a screen whose own clock is days ahead shows the same board', async () => {
  await sendOrder(service, '1', [steak])
  // Registered before the clock is moved, so the shared page gets its time back even when a check
  // fails.
  onTestFinished(async () => {
    await page.clock.setSystemTime(Date.now())
    await page.reload()
  })
  await page.clock.setSystemTime(Date.now() + 3 * 86_400_000)
  await page.reload()
  await card('1').getByText('SOLOMILLO').waitFor()
  await card('1').getByText('0m').waitFor()
})

test('dishes and notes can be read from two metres, and the width is used for orders', async () => {
  await page.setViewportSize({ width: 1920, height: 1080 })
  const burger = { nombre: 'Hamburguesa', notas: 'Alergia: frutos secos' }
  // Tables and contents go round at different lengths, six and three. Order 7, for instance, goes
  // to table 2 with salad and steak.
  for (let order = 0; order < 40; order++)
    await sendOrder(
      service,
      String((order % 6) + 1),
      [[burger], [salad, steak], [steak, salad, burger]][order % 3],
    )
  await expect.poll(() => page.getByRole('article').count()).toBe(40)

  /** Of a 24-inch screen: 531 millimetres wide. */
  const millimetres = async (text: string) => {
    const letters = page.getByText(text).first()
    // Measures the height of a capital H in the very font of the element, since letters are
    // smaller than the font size says.
    const pixels = await letters.evaluate(element => {
      const { fontWeight, fontSize, fontFamily } = getComputedStyle(element)
      const canvas = document.createElement('canvas').getContext('2d') as CanvasRenderingContext2D
      canvas.font = `${fontWeight} ${fontSize} ${fontFamily}`
      return canvas.measureText('H').actualBoundingBoxAscent
    })
    // The screen's 1920 pixels span 531 millimetres, so 29 pixels are about 8.02 millimetres, just
    // enough for the limit below.
    return (pixels * 531) / 1920
  }
  const sizes = async () => [await millimetres('HAMBURGUESA'), await millimetres('ALERGIA')]
  /** Where each order begins: by column, then from top to bottom. */
  const begins = () =>
    page
      .getByRole('article')
      .evaluateAll(cards => cards.map(each => each.getClientRects()[0]).map(({ x, y }) => [x, y]))
  // Cards that begin at 1900 pixels or further right are beyond the edge, or too close to it to be
  // read.
  const inSight = async () => (await begins()).filter(([x]) => x < 1900).length

  for (const millimetre of await sizes()) expect(millimetre).toBeGreaterThanOrEqual(8)
  const places = await begins()
  // The order in the document must be the order of reading: down one column, then on to the next.
  // Sorting by x, then y, must therefore change nothing.
  expect(places).toEqual(places.toSorted(([x, y], [otherX, otherY]) => x - otherX || y - otherY))
  const usual = await inSight()
  expect(usual).toBeGreaterThan(12)
  await press('Columnas')
  // The columns have to bring at least three more orders into sight, and the letters must not
  // shrink for it.
  await expect.poll(inSight).toBeGreaterThan(usual + 2)
  for (const millimetre of await sizes()) expect(millimetre).toBeGreaterThanOrEqual(8)
  await press('L')
  await expect.poll(async () => Math.min(...(await sizes()))).toBeGreaterThanOrEqual(10)
})

test('a note stands over the first dish of its order, wherever a column ends', async () => {
  await press('Columnas')
  await press('L')
  await sendOrder(service, '1', [steak, salad])
  const noted = await sendOrder(service, '2', [steak, salad])
  await sql(`update comandas set notas_pedido = 'Alergia al marisco' where id = $1::text::uuid`, noted)
  const note = card('2').getByText('Alergia al marisco')
  await note.waitFor()
  await note.getByText('NUEVO').waitFor()
  const dish = card('2').getByText('SOLOMILLO')
  const left = async (aim: typeof note) => (await aim.boundingBox())?.x ?? 0
  // The sideways distance between note and dish. Were they parted by the end of a column, the note
  // would stand a whole column away, beyond the 200 pixels allowed.
  const apart = async () => Math.abs((await left(note)) - (await left(dish)))
  // Eleven window heights from 500 to 900, so that the columns end at different places of the
  // cards.
  for (let height = 500; height <= 900; height += 40) {
    await page.setViewportSize({ width: 1920, height })
    await expect.poll(apart, { message: `${height} high` }).toBeLessThan(200)
  }
})

test('the longest note that a waiter can write is there to its end, in letters of every size', async () => {
  const words = 'Sin sal, poco hecho, la salsa aparte y las patatas muy crujientes. '.repeat(5)
  // 284 characters and the 16 of the warning make 300. The warning comes last, where a note that
  // is cut off would lose it.
  await sendOrder(service, '4', [salad, { ...steak, notas: `${words.slice(0, 284)}ALERGIA A NUECES` }])
  const note = card('4').getByText('NUECES')
  await note.waitFor()
  /** How far the note reaches below the board, in pixels. */
  const hidden = () =>
    note.evaluate(element => {
      // A range measures the text itself; the element's box could end earlier than text that runs
      // over it.
      const text = document.createRange()
      text.selectNodeContents(element)
      const board = document.querySelector('.board-window') as Element
      return text.getBoundingClientRect().bottom - board.getBoundingClientRect().bottom
    })
  // A button bears the name of the layout it leads to. The first round therefore measures the
  // compact board, then presses "Columnas"; the second measures the columns and leads back.
  for (const layout of ['Columnas', 'Compacto']) {
    for (const size of ['S', 'M', 'L']) {
      await press(size)
      await expect.poll(hidden, { message: `${layout} ${size}` }).toBeLessThanOrEqual(0)
    }
    await press(layout)
  }
})

test('in narrow columns the number of a table stays whole', async () => {
  await press('Columnas')
  await sql(`update mesas set numero_mesa = '123' where numero_mesa = '7'`)
  await sendOrder(service, '123', [steak])
  await page.setViewportSize({ width: 1024, height: 768 })
  const number = card('123').getByRole('heading', { name: '123' })
  // Height in units of the font size. With letters of 40 pixels, one line of 48 gives 1.2 and two
  // lines give 2.4, so anything under 1.5 is a single line.
  const lines = () =>
    number.evaluate(element => element.clientHeight / Number.parseFloat(getComputedStyle(element).fontSize))
  for (const size of ['S', 'M', 'L']) {
    await press(size)
    await expect.poll(lines).toBeLessThan(1.5)
  }
})

test('a card stays where it was dragged, and nothing changes places under a hand that rests', async () => {
  await press('Columnas')
  for (const table of ['1', '2', '4', '5']) await sendOrder(service, table, [steak, salad, steak])
  const tables = () => page.getByRole('article').getByRole('heading', { level: 2 }).allInnerTexts()
  await expect.poll(tables).toEqual(['1', '2', '4', '5'])
  // Both places are taken before the drag, as cards may move once it begins.
  const [from, to] = [await card('1').boundingBox(), await card('4').boundingBox()]
  if (!from || !to) throw new Error('The cards are not in sight')
  await page.mouse.move(from.x + 70, from.y + 20)
  await page.mouse.down()
  // Ten small moves instead of one jump, as a hand would make them, so that the page sees the drag
  // pass by.
  await page.mouse.move(to.x + 70, to.y + 30, { steps: 10 })
  // The hand rests for a second while still holding the card. If the cards kept making way for
  // each other, the order would differ in the end.
  await page.waitForTimeout(1000)
  await page.mouse.up()
  // Card 1 was let go on card 4 and now stands behind it; the others keep their sequence.
  await expect.poll(tables).toEqual(['2', '4', '1', '5'])
})
