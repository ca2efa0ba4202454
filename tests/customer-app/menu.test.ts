/** A guest reads the menu on the own phone: in which language, what a dish is and costs, what a search finds, the assistant. */
import { beforeAll, expect, onTestFinished, test } from 'vitest'
import { callFunction } from '../support/callers.ts'
import { openDiner, tableOf } from '../support/diner.ts'
import { sendOrder } from '../support/kitchen.ts'
import { browser, service, sql, startSite } from '../support/site.ts'

// The tests share one restaurant, its menu and table 5, and run from top to bottom. What they do
// to a dish stays for those that follow, as with the dearer Brava or the new price of the
// Calamares; settings of the restaurant go through `change`, which puts them back.
startSite({ demo: true })

beforeAll(async () => {
  // The two unnest calls advance together and give the pairs Salsa/radio and Extras/checkbox, both
  // with the same two options. The same Alioli can therefore be the one sauce or an addition,
  // which the totals of the first test tell apart.
  await sql(`with choice as (
      insert into modificadores (local_id, nombre, tipo, opciones)
      select id, unnest(array['Salsa', 'Extras']), unnest(array['radio', 'checkbox']),
        '[{"nombre":"Alioli","precio":1.5},{"nombre":"Brava","precio":0.5}]' from locales returning id
    ) update productos set precio_base = 10, modificadores_ids = array(select id from choice) where nombre = 'Croquetas de jamón'`)
})

/** Of the restaurant, until the test is over. */
async function change(what: string, back: string) {
  await sql(`update locales set ${what}`)
  // The hook also runs when the test fails, so later tests find the settings they count on.
  // Nothing remembers the old values: `back` has to name the same columns as `what`.
  onTestFinished(async () => {
    await sql(`update locales set ${back}`)
  })
}

test('options and quantity make the total, and go into the cart of the table', async () => {
  const page = await openDiner(browser, service, '5', 'Ana')
  const add = page.getByRole('button', { name: 'Añadir Croquetas de jamón' })
  // The list shows 10 plus 1.50, because a dish with a compulsory choice is priced with its first
  // option, the Alioli.
  await page.locator('li', { has: add }).getByText('11.50€').waitFor()
  await add.click()
  const sheet = page.getByRole('dialog', { name: 'Croquetas de jamón' })
  const sauce = sheet.getByRole('group', { name: 'Salsa' })
  const total = () => sheet.getByRole('status').last().textContent()
  await expect.poll(total).toBe('11.50€')
  await sauce.getByLabel('Brava').check()
  await sheet.getByRole('group', { name: 'Extras' }).getByLabel('Alioli').check()
  await sheet.getByRole('button', { name: 'Uno más' }).click({ clickCount: 2 })
  // Brava has replaced Alioli as the sauce, and Alioli was added as an extra: 10 + 0.50 + 1.50 =
  // 12, times three.
  await expect.poll(total).toBe('36.00€')
  // one of them there is in any case
  await sauce.getByLabel('Brava').click()
  await sheet.getByRole('group', { name: 'Extras' }).getByLabel('Alioli').uncheck()
  // A second tap on the chosen sauce does not take it away: (10 + 0.50) × 3 = 31.50, where no
  // sauce at all would give 30.
  await expect.poll(total).toBe('31.50€')
  // the sauce becomes dearer while its diner looks at it
  await sql(`update modificadores set opciones = '[{"nombre":"Alioli","precio":1.5},{"nombre":"Brava","precio":1}]'
    where nombre = 'Salsa'`)
  // The open sheet follows the new price without being opened again: (10 + 1) × 3.
  await expect.poll(total).toBe('33.00€')
  await sheet.getByRole('button', { name: 'Añadir al Carrito' }).click()
  await sheet.waitFor({ state: 'hidden' })
  // The cart keeps the price of one piece, options included, next to the quantity. The query reads
  // the carts of all tables, so it relies on no earlier test having left something in one.
  await expect
    .poll(() =>
      sql("select cantidad, (item_data -> 'precio_unitario')::float as price from carrito_compartido"),
    )
    .toEqual([{ cantidad: 3, price: 11 }])
  await page.context().close()
})

test('a request that gets lost at the start leaves out neither the restaurant nor the sauces', async () => {
  const page = await openDiner(browser, service, '5')
  // Each of the three requests is dropped once and let through after that, so the page has to ask
  // again by itself. The routes must be in place before the reload, which sends the requests anew.
  for (const lost of ['rpc/rpc_carta_mesa', 'productos?*', 'modificadores?*'])
    await page.route(`**/rest/${lost}`, route => route.abort(), { times: 1 })
  await page.reload()
  await page.getByText('Sin conexión. Seguimos intentándolo').waitFor()
  await page.getByRole('button', { name: 'VER LA CARTA' }).click()
  await page.getByRole('button', { name: 'Ahora no' }).click()
  await page.getByRole('button', { name: 'Añadir Croquetas de jamón' }).click()
  // The group can appear only if the options were read again after their first request was lost.
  await page.getByRole('group', { name: 'Salsa' }).waitFor()
  await page.context().close()
})

test('a dish that sells out stays in its place, and comes back', async () => {
  const page = await openDiner(browser, service, '5')
  const add = page.getByRole('button', { name: 'Añadir Calamares a la andaluza' })
  await add.click()
  const sheet = page.getByRole('dialog', { name: 'Calamares a la andaluza' })
  // Buttons with an aria-label are left out, so that the texts are the names of the dishes and an
  // index in them is a place on the menu. A dish that had vanished would give -1.
  const dishes = page.locator('#products-list li button:not([aria-label])')
  const place = async () => (await dishes.allTextContents()).indexOf('Calamares a la andaluza')
  const before = await place()
  await sql("update productos set activo = false where nombre = 'Calamares a la andaluza'")
  await sheet.getByText('Agotado').waitFor()
  await sheet.getByRole('button', { name: 'Cerrar' }).click()
  // What goes is the button to add the dish; its name stays in the list, at the same index as
  // before.
  await add.waitFor({ state: 'detached' })
  await expect.poll(place).toBe(before)
  // also when the phone reads the menu again after a dead spot
  await page.context().setOffline(true)
  // Listening for the answer starts before the network is back, otherwise a quick answer could be
  // missed.
  await Promise.all([page.waitForResponse(/rest\/productos/), page.context().setOffline(false)])
  // The answer has arrived but may not be drawn yet. The place is then read once, after this
  // pause, to see where the dish stands when the new menu is in.
  await page.waitForTimeout(500)
  expect(await place()).toBe(before)
  await sql("update productos set activo = true, precio_base = 14 where nombre = 'Calamares a la andaluza'")
  await add.waitFor()
  // The price was changed in the same update as the return, so the dish must not come back with
  // what the phone knew of it before.
  await page.locator('li', { has: add }).getByText('14.00€').waitFor()
  await page.context().close()
})

test('a dish that moves into a new category is found there, with its new options', async () => {
  const page = await openDiner(browser, service, '5')
  // A single statement creates the category and its option group and moves the dish, handing the
  // new ids from one part to the next. The phone thus never finds the dish pointing at something
  // that does not exist yet.
  await sql(`with added as (
      insert into categorias (local_id, nombre) select id, 'Frituras' from locales returning id, local_id
    ), choice as (
      insert into modificadores (local_id, nombre, tipo, opciones)
      select local_id, 'Punto', 'radio', '[{"nombre":"Muy hecho","precio":0}]' from added returning id
    )
    update productos set categoria_id = added.id, modificadores_ids = array[choice.id] from added, choice
    where nombre = 'Boquerones fritos'`)
  // the phone may not have listened yet, and reads up to two seconds after a change
  const isThere = async () => {
    // Setting a name to itself alters nothing, but it is an update all the same and gives the
    // phone another change to hear of. Every attempt repeats it, in case the earlier ones came
    // before the phone was listening.
    await sql(`update categorias set nombre = nombre where nombre = 'Frituras'`)
    await sql(`update productos set nombre = nombre where nombre = 'Boquerones fritos'`)
    await page.waitForTimeout(2500)
    return page.getByRole('heading', { name: 'Frituras' }).isVisible()
  }
  await expect.poll(isThere).toBe(true)
  await page.getByRole('button', { name: 'Añadir Boquerones fritos' }).click()
  await page.getByLabel('Muy hecho').waitFor()
  await page.context().close()
})

test('what is sold by weight is ordered from the waiter, also in its sheet', async () => {
  // The dish is picked by how it is priced, not by name. A menu without one sold by weight would
  // make this line throw.
  const [{ nombre }] = await sql<{ nombre: string }>(
    "select nombre from productos where precio_tipo = 'peso' and not solo_menus limit 1",
  )
  const page = await openDiner(browser, service, '5')
  await page.getByRole('button', { name: nombre, exact: true }).last().click()
  const sheet = page.getByRole('dialog', { name: nombre })
  await sheet.getByText('Pídelo al camarero').waitFor()
  // With one button in the sheet there is no room for a quantity and an order as well. The
  // full-list check after it covers the same dish outside the sheet.
  expect(await sheet.getByRole('button').allTextContents()).toHaveLength(1)
  expect(await page.getByRole('button', { name: `Añadir ${nombre}` }).count()).toBe(0)
  await page.context().close()
})

test('the menu follows the scrolling, and a search leaves what it finds', async () => {
  const page = await openDiner(browser, service, '5')
  const bar = page.getByRole('navigation', { name: 'Categorías' })
  const current = () => bar.locator('[aria-current]').textContent()
  await bar.getByRole('button', { name: 'Postres' }).click()
  await expect.poll(current).toBe('Postres')
  const heading = page.getByRole('heading', { name: 'Postres' })
  // The bar could mark the category without the page moving, so the position counts too: the
  // heading has to end up less than 100 pixels from the top of the window.
  await expect.poll(async () => Math.round((await heading.boundingBox())?.y ?? 0)).toBeLessThan(100)
  // right after the tap the scrolling does not count yet
  const scrollTo = (name: string) => page.getByRole('heading', { name }).evaluate(it => it.scrollIntoView())
  await expect
    .poll(async () => {
      // Each attempt goes back to the desserts first. Scrolling to a heading that is in place
      // already moves nothing, and the page would have no scrolling to follow.
      await scrollTo('Postres')
      await scrollTo('Carnes')
      return current()
    })
    .toBe('Carnes')

  await bar.getByRole('button', { name: 'Buscar platos' }).click()
  // Typing goes to whatever has the focus, so the search field must have it before the first key.
  await page.locator('input:focus').waitFor()
  // Capitals and a missing accent must still find “Croquetas de jamón”, and nothing else.
  await page.keyboard.type('CROQUETAS DE JAMON')
  // Counts visible entries, so a dish that the search merely hides is not taken for a hit.
  const dishes = page.locator('#products-list li:visible')
  await expect.poll(() => dishes.count()).toBe(1)
  await page.keyboard.press('Escape')
  await expect.poll(() => dishes.count()).toBeGreaterThan(30)
  await page.context().close()
})

test('a call for the waiter ends when the staff have seen it', async () => {
  const page = await openDiner(browser, service, '5')
  await page.getByRole('button', { name: 'Llamar' }).click()
  await page.getByRole('button', { name: 'Viene' }).waitFor()
  // Asks whether table 5 is among the tables that call, since others might be calling too.
  expect(await sql('select numero_mesa from mesas where llamada_camarero')).toContainEqual({
    numero_mesa: '5',
  })
  // Stands for the staff answering the call: once the mark is cleared in the database, the phone
  // offers the call again by itself.
  await sql('update mesas set llamada_camarero = false')
  await page.getByRole('button', { name: 'Llamar' }).waitFor()
  await page.context().close()
})

test('a restaurant that takes no more calls has none, also from phones that are at a table already', async () => {
  const page = await openDiner(browser, service, '5')
  const call = page.getByRole('button', { name: 'Llamar' })
  await call.waitFor()
  // The phone is at the table, with its button showing, before the setting changes; opened later,
  // it would prove nothing about guests already seated.
  await change(
    'waiter_call_active = false, bot_active = false',
    'waiter_call_active = true, bot_active = true',
  )
  await sql('update mesas set llamada_camarero = false')
  await call.waitFor({ state: 'detached' })
  expect(await page.getByRole('button', { name: 'Chef AI' }).count()).toBe(0)
  const { caller } = await tableOf(service, '5')
  // Hiding the button is not enough, so the function is called directly, as this table's guest,
  // and has to refuse as well.
  await expect(
    callFunction(service.ground.db, caller, 'rpc_llamar_camarero', { p_llamar: true }),
  ).rejects.toThrow('Avisa a tu camarero')
  await page.context().close()
})

test('no assistant is offered that has no key', async () => {
  await change('es_demo = false', 'es_demo = true')
  const page = await openDiner(browser, service, '5')
  // Counting does not wait. Once this button is there the page has been drawn, and the missing
  // assistant is really missing.
  await page.getByRole('button', { name: 'Club' }).waitFor()
  expect(await page.getByRole('button', { name: 'Chef AI' }).count()).toBe(0)
  await page.context().close()
})

test('the assistant names dishes that open, and is told of the menu in the language of the diner', async () => {
  // The restaurant gets a second language, so that the start screen has a choice to offer.
  await change("idiomas_carta = '{es,en}'", "idiomas_carta = '{es}'")
  await sql(`update productos set traducciones = '{"en": {"nombre": "Ham croquettes", "descripcion": ""}}'
    where nombre = 'Croquetas de jamón'`)
  // The welcome is walked through by hand here, because English has to be chosen before the menu
  // is opened.
  const context = await browser.newContext({ viewport: { width: 360, height: 640 } })
  const page = await context.newPage()
  const { token } = await tableOf(service, '5')
  await page.goto(`${service.url}/customer-app/?token=${token}`)
  await page.getByRole('button', { name: 'English' }).click()
  await page.getByRole('button', { name: 'VER LA CARTA' }).click()
  await page.getByRole('button', { name: 'Ahora no' }).click()
  await page.getByRole('button', { name: 'Chef AI' }).click()
  const chat = page.getByRole('dialog', { name: 'TarvoBot AI' })
  const typing = chat.getByPlaceholder('Escribe tu duda...')
  // The text field may be tucked away behind a button, and looking whether it is visible does not
  // wait for it.
  if (!(await typing.isVisible())) await chat.getByRole('button', { name: 'Escribir' }).click()
  await typing.fill('croquettes <b>?')
  await typing.press('Enter')
  // The tag has to show as plain characters. Were the question inserted as markup, the browser
  // would swallow it and this text would not be found.
  await chat.getByText('croquettes <b>?').waitFor()
  // The answer names the dish in English as a button, and that button opens the sheet of the same
  // dish, here with its Spanish description.
  await chat.getByRole('button', { name: 'Ham croquettes' }).click()
  await page.getByRole('dialog', { name: 'Ham croquettes' }).getByText('Seis croquetas').waitFor()
  await context.close()
})

test('a page from before an update is opened anew when a part of it is gone, but not before a tap on that', async () => {
  const page = await openDiner(browser, service, '5', 'Ana')
  const gone = ['sheet', 'chat'].map(part =>
    page.route(`**/assets/${part}-*.js`, route => route.fulfill({ status: 404 })),
  )
  await Promise.all(gone)
  // Makes the page on the server look newer than the one that is open: “main.js?v=abc” becomes
  // “main.js?v=abc0”. The rest of the answer is passed on as it came.
  await page.route('**/customer-app/*', async route => {
    const answer = await route.fetch()
    await route.fulfill({ response: answer, body: (await answer.text()).replace(/main\.js\?v=\w+/, '$&0') })
  })
  // the bill comes with the first order
  const isAskedFor = page.waitForResponse(answer => answer.status() === 404)
  await sendOrder(service, '5', [{ nombre: 'Flan', precio_unitario: 4 }])
  await isAskedFor
  await page.waitForTimeout(500)
  // The load is awaited from the moment of the tap; one that happened during the pause would not
  // count. Waiting has to begin before the click, or a fast reload could slip by.
  await Promise.all([page.waitForEvent('load'), page.getByRole('button', { name: 'Chef AI' }).click()])
  await page.context().close()
})
