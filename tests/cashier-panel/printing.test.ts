/** Three tills are open: the kitchen gets one ticket of each order, and everybody hears of one that does not come. */
import type { Page } from 'playwright-core'
import { beforeAll, expect, onTestFinished, test } from 'vitest'
import { dish, sendOrder } from '../support/kitchen.ts'
import { setPaper, ticketsOf } from '../support/paper.ts'
import { browser, service, sql, startSite } from '../support/site.ts'
import { openTill, switchOn } from '../support/till.ts'
import { deleteDish, openRestaurant, openWaiterPage } from '../support/waiter.ts'

startSite()

let restaurant: string
let tills: Page[]
beforeAll(async () => {
  restaurant = await openRestaurant(service, 7)
  // came while no till was open
  await sendOrder(service, '1', [dish('Gazpacho')])
  // The tills are opened one after the other and keep their order: tests pick them by position,
  // and the name 'Caja 1' of the first is checked later on.
  tills = []
  for (const name of ['Caja 1', 'Caja 2', 'Caja 3'])
    tills.push(await openTill(browser, service, restaurant, name))
})

/**
 * The newest ticket comes first, on which the tests rely when they take the head of the list. It
 * is not emptied between tests, so most of them have a dish of their own to count by.
 */
const ticketsWith = async (words: string) =>
  (await ticketsOf(service)).filter(({ text }) => text.includes(words))

/**
 * Tells what is stored with the order, not what lies in the printer. The tests wait for it before
 * they count, as a ticket counted earlier might still get a twin.
 */
const isPrinted = async (order: string) => {
  const [{ impresa }] = await sql<{ impresa: boolean }>(
    'select impresa from comandas where id = $1::text::uuid',
    order,
  )
  return impresa
}

test('an order is printed once, also one that came while no till was open', async () => {
  await expect.poll(() => ticketsWith('Gazpacho')).toHaveLength(1)
  const order = await sendOrder(service, '2', [dish('Croquetas', { cantidad: 2, pase: 1 })])
  await expect.poll(() => isPrinted(order)).toBe(true)
  const [ticket, ...others] = await ticketsWith('Croquetas')
  // Three tills heard of the same order, and one of them printed it.
  expect(others).toEqual([])
  expect(ticket.text).toMatch(/NUEVA COMANDA.*MESA 2.*2x Croquetas/s)
})

test('a dish that comes to an order on paper is printed alone, also after guests have eaten', async () => {
  const order = await sendOrder(service, '2', [dish('Cochinillo')])
  await expect.poll(() => isPrinted(order)).toBe(true)
  // The order is made an hour old, ready, and its first dish served. The inner quotes are needed,
  // as `jsonb_set` takes a JSON value, here a string.
  await sql(
    `update comandas set estado = 'listo', creado_el = now() - interval '1 hour',
       items = jsonb_set(items, '{0,estado_item}', '"servido"') where id = $1::text::uuid`,
    order,
  )
  // Joining a JSON array and an object appends the object, so the Filloas become the second dish
  // of the same order.
  await sql(
    `update comandas set items = items || $2::text::jsonb where id = $1::text::uuid`,
    order,
    JSON.stringify(dish('Filloas', { anadido: 1 })),
  )
  await expect.poll(() => ticketsWith('Filloas')).toHaveLength(1)
  await expect.poll(() => isPrinted(order)).toBe(true)
  const [{ text }] = await ticketsWith('Filloas')
  expect(text).toMatch(/AÑADIDO.*MESA 2.*1x Filloas/s)
  // The first dish is on paper and eaten. Printed again, it would be cooked a second time.
  expect(text).not.toContain('Cochinillo')
})

test('without paper every till says so, until one of them has printed the order', async () => {
  await setPaper(service, false)
  await sendOrder(service, '3', [dish('Lubina')])
  // The alarm has to be on each till, not just on the one that tried to print.
  for (const till of tills) await till.getByText('Mesa 3 · Comanda sin imprimir').waitFor()
  await setPaper(service, true)
  // The retry comes from the second till, whichever of them had failed before. When it succeeds
  // the alarm must vanish on the others as well.
  await tills[1].getByRole('button', { name: 'Reintentar' }).tap()
  for (const till of tills) await till.getByText('IMPRESIÓN FALLIDA').waitFor({ state: 'hidden' })
  expect(await ticketsWith('Lubina')).toHaveLength(1)
})

test('a till that dies leaves its order to the others, whose ticket says that it may be the second', async () => {
  const order = await sendOrder(service, '4', [dish('Rodaballo')])
  await expect.poll(() => isPrinted(order)).toBe(true)
  // it had no time to say that the ticket is out
  await sql(
    `update comandas set items = $2::text::jsonb, device_imprimiendo = 'gone', lock_expires_at = now() + interval '1 second'
       where id = $1::text::uuid`,
    order,
    JSON.stringify([dish('Rodaballo', { en_impresora: { dice: 'en_cocina' } })]),
  )
  // The dead till holds the order for one more second. Until that has run out nobody else may take
  // it, so this wait is longer than the usual one, and the test has 30 seconds.
  await expect.poll(() => isPrinted(order), { timeout: 20_000 }).toBe(true)
  // The newest ticket is at the head: the second carries the warning. Whether the first came out
  // was unknown to the till that printed it.
  const [second, ...first] = await ticketsWith('Rodaballo')
  expect(second.text).toContain('POSIBLE DUPLICADO')
  expect(first).toHaveLength(1)
}, 30_000)

test('a till whose answer got lost prints at once all the same, and once', async () => {
  // `fetch` lets the server do its work before `abort` hides the answer, so the order is already
  // given to a till that does not know it. With `times: 1` the next request goes through as usual.
  for (const till of tills)
    await till.route(
      '**/functions/take-printing',
      async route => {
        await route.fetch()
        await route.abort()
      },
      { times: 1 },
    )
  const order = await sendOrder(service, '5', [dish('Merluza')])
  // Eight seconds is what "at once" means here; a longer limit would also let a till pass that
  // just waits for its turn to lapse.
  await expect.poll(() => isPrinted(order), { timeout: 8000 }).toBe(true)
  expect(await ticketsWith('Merluza')).toHaveLength(1)
  // A till that never asked would still have its trap set and spring it in the next test.
  for (const till of tills) await till.unrouteAll()
})

test('what is cancelled while its printer is out of reach does not come out when that is back', async () => {
  const printer = '**/impresora/cocina/**'
  for (const till of tills) await till.route(printer, route => route.abort())
  // Listening starts before the order is sent. One failure on any till is enough; those that see
  // none run into their timeout later, which `Promise.any` swallows once one has succeeded.
  const tried = Promise.any(tills.map(till => till.waitForEvent('requestfailed')))
  const order = await sendOrder(service, '6', [dish('Callos')])
  await tried
  await sql(`update comandas set estado = 'cancelada' where id = $1::text::uuid`, order)
  // That nothing is printed can be checked only when a till has said that it is done with the
  // order. Its answer is awaited from before the printer is back, so that it cannot be missed.
  const givenUp = Promise.any(tills.map(till => till.waitForResponse('**/functions/note-printing')))
  for (const till of tills) await till.unroute(printer)
  await givenUp
  expect(await ticketsWith('Callos')).toEqual([])
})

test('what a waiter takes away comes out once as well', async () => {
  const order = await sendOrder(service, '7', [dish('Almejas', { cantidad: 2 })])
  // The order must be on paper first: there is nothing to take back from a kitchen that has not
  // heard of the dish.
  await expect.poll(() => isPrinted(order)).toBe(true)
  const waiter = await openWaiterPage(browser, service, restaurant)
  await waiter.getByRole('button', { name: /^7 / }).tap()
  await waiter.getByRole('button', { name: /Pulsa para revisar pedido/ }).tap()
  await deleteDish(waiter, 'Almejas')
  // The first ticket is waited for, then the list is read again, and a second one from another
  // till would show in `others`.
  await expect.poll(() => ticketsWith('NO PREPARAR')).not.toEqual([])
  const [{ text }, ...others] = await ticketsWith('NO PREPARAR')
  expect(others).toEqual([])
  expect(text).toMatch(/MESA 7.*X 2x ALMEJAS/s)
})

/** None is set up until the test is over. */
async function removePrinters() {
  const [{ printers }] = await sql<{ printers: object }>('select config_impresoras as printers from locales')
  // The undoing is registered before the printers are removed, so it runs even when the test
  // fails. It also deletes stations that a test has added. Vitest accepts it during a running test
  // alone, so this cannot be called from `beforeAll`.
  onTestFinished(async () => {
    await sql('delete from kds_stations')
    await sql('update locales set config_impresoras = $1::text::jsonb', JSON.stringify(printers))
    await switchOn(...tills)
  })
  await sql(`update locales set config_impresoras = '{}'`)
}

/** The pro-forma of a bill of 12.50, as the table's panel asks for it. */
const printBill = (till: Page) =>
  till.evaluate(() => {
    // The function is run inside the page and sees nothing of this module. The cast is for the
    // compiler and finds nothing that the page has not defined.
    const { printTicket } = globalThis as unknown as { printTicket: (receipt: object) => void }
    printTicket({ title: 'PROFORMA', table: '5', lines: [{ nombre: 'Paella', precio_unitario: 12.5 }] })
  })

test('a till prints its receipts at the bar until a printer is set up there, whatever was known of it', async () => {
  const [till] = tills
  await printBill(till)
  // Comparing with a list of one also checks that there is just one ticket.
  await expect.poll(() => ticketsWith('Paella')).toMatchObject([{ printer: 'barra' }])
  await till.getByRole('button', { name: 'Cajón' }).tap()
  await expect.poll(() => ticketsWith('Se abre el cajón')).toMatchObject([{ printer: 'barra' }])

  await till.evaluate(() => {
    ;(globalThis as unknown as { openTerminalSetupModal: () => void }).openTerminalSetupModal()
  })
  // The spaces around the address are typed on purpose: it is stored without them, as the next
  // check shows.
  await till.getByLabel('IP de la impresora de caja').fill(' /impresora/mostrador ')
  await till.getByRole('button', { name: 'Guardar configuración' }).tap()
  const printers = () => sql('select nombre, impresora_ip from terminales where impresora_ip is not null')
  await expect.poll(printers).toEqual([{ nombre: 'Caja 1', impresora_ip: '/impresora/mostrador' }])
  await printBill(till)
  // The newest ticket comes from the new printer. The empty object matches whatever the older one
  // holds and is there for the count of two.
  await expect.poll(() => ticketsWith('Paella')).toMatchObject([{ printer: 'mostrador' }, {}])
  await till.getByRole('button', { name: 'Cajón' }).tap()
  await expect.poll(() => ticketsWith('Se abre el cajón')).toMatchObject([{ printer: 'mostrador' }, {}])
})

test('an order that was paid without a ticket gets one, which can be taken back', async () => {
  // The order is written as already paid, so the till has had no occasion to issue its ticket. Its
  // id and dishes are handed into the page as they were stored.
  const [order] = await service.ground.db.withAllRights(async query => {
    await query(`update locales set nif_fiscal = 'B12345674'`)
    return query<{ id: string; items: object[] }>(
      `insert into comandas (local_id, estado, pagado, items)
       values ($1::text::uuid, 'pagada', true, '[{"nombre": "Pulpo", "precio_unitario": 11}]') returning id, items`,
      [restaurant],
    )
  })
  const issued = await tills[0].evaluate(async ({ id, items }) => {
    const { _emitirTicketFiscal, _emitirRectificativa, _formatTicketFiscalNumero } =
      globalThis as unknown as Record<string, (...given: unknown[]) => Promise<{ id: string; total: number }>>
    const ticket = await _emitirTicketFiscal({ items, comandasIds: [id] })
    const correction = await _emitirRectificativa(ticket.id)
    return [ticket.total, await _formatTicketFiscalNumero(ticket), correction.total]
  }, order)
  // The correction takes back the full amount, 11 against -11. The four digits after the hyphen
  // are left open, while 0001 holds just for the first ticket of its series: one issued by an
  // earlier test would shift it.
  expect(issued).toEqual([11, expect.stringMatching(/^001-\d{4}\/0001$/), -11])
})

test('a list that the printer refuses is printed again, or by the browser', async () => {
  // The second till is used because the first has had a counter printer of its own since an
  // earlier test. This one still prints at the bar, whose paper is taken away here.
  const [, till] = tills
  await setPaper(service, false, 'barra')
  await till.evaluate(() => {
    const { _printTakeawayChecklist: print } = globalThis as unknown as Record<string, (bag: object) => void>
    print({ tipo: 'Para Llevar', nombre: 'Ana', items: [{ nombre: 'Empanada' }], total: 9 })
  })
  await till.getByText('rechazó la impresión: no tiene papel').waitFor()
  // The paper has to be back before the retry. The Empanada was given without a quantity and comes
  // out as one.
  await setPaper(service, true, 'barra')
  await till.getByRole('button', { name: 'Reintentar' }).tap()
  await expect.poll(() => ticketsWith('[ ] 1x Empanada')).toHaveLength(1)
})

test('tills hear of other printers, and without any the browser prints', async () => {
  const [, till] = tills
  await removePrinters()
  // The till must have heard of the change, or it would still send the bill to the printer it
  // knew.
  await till.getByText('Configuración de impresoras actualizada').waitFor()
  // The window is listened for before printing, as it may open before the call returns.
  const opened = till.waitForEvent('popup')
  await printBill(till)
  const paper = await opened
  await paper.getByText(/^TOTAL +12.50 €/).waitFor()
  await paper.close()
})

test('without a printer for all of it, a dish that no station has comes out at the general one', async () => {
  await removePrinters()
  // The grill gets a category made up on the spot, the general station none. Arrays begin at 1 in
  // Postgres. Both rows are returned, and the first, that of the grill, is the one read.
  const [{ category }] = await sql<{ category: string }>(
    `insert into kds_stations (local_id, nombre, orden, categorias_asignadas, impresora_ip, impresora_epos)
       values ($1::text::uuid, 'Parrilla', 1, array[gen_random_uuid()], '/impresora/parrilla', true),
         ($1::text::uuid, 'General', 2, '{}', '/impresora/general', true)
       returning categorias_asignadas[1]::text as category`,
    restaurant,
  )
  // The reload lets each till start with the new stations before an order comes.
  for (const till of tills) await till.reload()
  // The category of the second dish is made up anew and belongs to no station, so the general
  // printer has to take it. Without that the dish would be cooked by nobody.
  await sendOrder(service, '4', [
    { nombre: 'Chuletón', categoria_id: category },
    { nombre: 'Queimada', categoria_id: crypto.randomUUID() },
  ])
  await expect.poll(() => ticketsWith('Queimada')).toMatchObject([{ printer: 'general' }])
  // A list of one again: the dish of the grill must not come out at the general printer too.
  await expect.poll(() => ticketsWith('Chuletón')).toMatchObject([{ printer: 'parrilla' }])
})
