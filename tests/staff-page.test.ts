/** What all staff pages share, in a real browser. */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { sizes } from './support/browser.ts'
import { enterPin } from './support/pin.ts'
import { browser, service, sql, startSite } from './support/site.ts'

// Checks the behaviour that the staff panels have in common: brand, access, lost connection, tabs,
// confirmations, taps, updates and the way back. Most tests start with signInEva, which stores a
// restaurant with one employee and returns the page after the PIN, together with the restaurant's
// id. They then change rows, routes, the clock or the browser itself, and often reload, because
// much is decided when a page starts. The button found by `pill` carries the person's name, and
// tells both that the page has started and who is signed in.
startSite({ settings: { COMPANY_EMAIL: 'hola@servicio.test' } })

/** A restaurant with one waiter, Eva, and the page on which she has just signed in. */
async function signInEva(restaurant: string, { rol = 'Camarero', logo = '' } = {}) {
  // nullif turns the empty default into null, which is how a restaurant without a logo is stored.
  const [{ id }] = await sql<{ id: string }>(
    `insert into locales (nombre, logo_url, color_primario) values ($1, nullif($2, ''), '#8b1a1a') returning id`,
    restaurant,
    logo,
  )
  await sql(
    `insert into employees (local_id, nombre, rol, pin) values ($1::text::uuid, 'Eva', $2, '2468')`,
    id,
    rol,
  )
  // Each call makes a new context, so no session or device setting passes from one test to the
  // next.
  const page = await (await browser.newContext({ viewport: sizes.till })).newPage()
  page.setDefaultTimeout(20_000)
  await enterPin(page, `${service.url}/admin-panel/login?local=${id}`, '2468')
  // The role decides which panel opens, so the pattern accepts any of them.
  await page.waitForURL('**/*-panel/index')
  return { page, id }
}

const open = (page: Page, path: string) => page.goto(service.url + path)
const pill = (page: Page, name: string) => page.getByRole('button', { name: `${name}: cambiar de panel` })

test('a page shows the brand of a restaurant with a logo, and its own look for the others', async () => {
  // The query makes this address differ from the plain path, so the comparison shows that the
  // restaurant's own value is used.
  const logo = '/shared/logo.svg?casa'
  const { page, id } = await signInEva('Casa Ana', { rol: 'Cajero', logo })
  await page.waitForFunction(() => document.title === 'Casa Ana — POS - Gestión Inteligente')
  const look = () =>
    page.evaluate(() => ({
      logo: document.querySelector('img')?.getAttribute('src'),
      name: document.querySelector('[data-brand-name]')?.textContent,
      colour: document.documentElement.style.getPropertyValue('--color-primary'),
    }))
  // The brand may reach the page in several steps, so the three values are polled until they agree
  // together.
  await expect.poll(look).toEqual({ logo, name: 'Casa Ana', colour: '#8b1a1a' })

  await sql('update locales set logo_url = null where id = $1::text::uuid', id)
  await page.reload()
  await page.waitForFunction(() => document.title === 'Zantivo POS - Gestión Inteligente')
  // An empty colour means that no value is set on the root element, so the one from the style
  // sheet applies.
  await expect.poll(look).toMatchObject({ name: 'Zantivo', colour: '' })
})

test('whoever has no session, no post at the back office, or has left the team is sent where they belong', async () => {
  const { page, id } = await signInEva('Casa Luis', { rol: 'Cajero' })
  // A cashier has no post at the back office and is led back to the till, not to the login.
  await open(page, '/admin-panel/index')
  await page.waitForURL('**/cashier-panel/index')

  // A fresh context has neither session nor device, unlike the cashier's page above.
  const stranger = await (await browser.newContext()).newPage()
  await open(stranger, '/cashier-panel/index')
  await stranger.waitForURL('**/admin-panel/login')

  // The session is still in the tab. The reload must notice that its person has left, and say why
  // the PIN is asked for.
  await sql(`update employees set estado = 'baja' where local_id = $1::text::uuid`, id)
  await page.reload()
  await page.getByText('Introduce tu PIN').waitFor()
  await page.getByText('Tu sesión ha terminado').waitFor()
})

test('staff whose restaurant is closed by those who run the service are told so, and whom to write to', async () => {
  const { page, id } = await signInEva('Casa Blas')
  // The page has to be running before the restaurant is closed, because the notice must reach it
  // without a reload.
  await pill(page, 'Eva').waitFor()
  await sql('update locales set eliminado_el = now() where id = $1::text::uuid', id)
  const notice = page.getByRole('dialog', { name: 'Este restaurante está cerrado' })
  await notice.getByText('hola@servicio.test').waitFor()
  // Without a session the reload takes another road, that of somebody who has yet to sign in, and
  // must give the same news.
  await page.evaluate(() => sessionStorage.clear())
  await page.reload()
  await page.getByText(/ya no está en Zantivo.*hola@servicio.test/).waitFor()
})

test.each(['Camarero', 'Cajero'])(
  'a start without an answer says so to a %s, and goes on when there is one',
  async rol => {
    const { page } = await signInEva(`Casa ${rol}`, { rol })
    await page.route('**/rest/**', route => route.abort())
    // Installed before the reload, so that the timers of the starting page obey the test and
    // eleven seconds pass at once.
    await page.clock.install()
    await page.reload()
    await page.clock.runFor(11_000)
    const notice = page.getByText('Sin conexión: no se han podido leer las mesas')
    await notice.waitFor()
    // Waits for handlers that are still running, so that no late abort spoils the attempt after
    // it.
    await page.unrouteAll({ behavior: 'wait' })
    // The page is not loaded again: it must try by itself within these seconds and take the notice
    // away.
    await page.clock.runFor(11_000)
    await notice.waitFor({ state: 'detached' })
  },
)

test('a second tab stays with its person when somebody else enters in the first, and asks when it is loaded again', async () => {
  const { page: first, id } = await signInEva('Casa Mar')
  await sql(
    `insert into employees (local_id, nombre, rol, pin) values ($1::text::uuid, 'Leo', 'Camarero', '1357')`,
    id,
  )
  // The listener for the new page has to be in place before the window opens, so both run
  // together. `void` keeps the window object from being handed back to the test.
  const [second] = await Promise.all([
    first.context().waitForEvent('page'),
    first.evaluate(() => void window.open('/waiter-panel/index')),
  ])
  await pill(second, 'Eva').waitFor()

  await pill(first, 'Eva').click()
  await first.getByRole('button', { name: 'Cerrar sesión', exact: true }).click()
  await first.getByText('Introduce tu PIN').waitFor()
  await first.keyboard.type('1357')
  await pill(first, 'Leo').waitFor()
  // Asks the backend client inside the second tab, since a name on the screen alone would not show
  // on whose behalf it sends its requests.
  const who = await second.evaluate(async () => {
    const { backendClient } = globalThis as unknown as {
      backendClient: import('../apps/shared/backend/index.ts').BackendClient
    }
    const { data } = await backendClient.auth.getUser()
    return data?.id
  })
  const [eva] = await sql<{ id: string }>(
    `select id from employees where local_id = $1::text::uuid and nombre = 'Eva'`,
    id,
  )
  expect(who).toBe(eva.id)
  await second.reload()
  // The first tab now belongs to Leo, so on loading, the second may take neither person for
  // granted and asks for the PIN.
  await second.getByText('Introduce tu PIN').waitFor()
})

test('only an operator of the service opens a restaurant by its address', async () => {
  // The restaurant has a currency sign of its own, which will show that its settings were read and
  // not just its id taken from the address.
  const [{ id }] = await sql<{ id: string }>(
    `insert into locales (nombre, config_fiscal) values ('Casa Rosa', '{"moneda_simbolo":"$"}') returning id`,
  )
  const { page } = await signInEva('Casa Pau')
  const address = `/waiter-panel/index?impersonate_local_id=${id}&impersonate_local_name=Rosa`
  const sessionHere = () => page.evaluate(() => JSON.parse(sessionStorage.getItem('zv_session') ?? 'null'))
  await open(page, address)
  await pill(page, 'Eva').waitFor()
  // For a waiter the two parameters change nothing: restaurant and person stay those of her
  // session.
  expect(await sessionHere()).toMatchObject({ restaurant: 'Casa Pau', nombre: 'Eva' })

  await page.evaluate(async () => {
    const { backendClient } = globalThis as unknown as {
      backendClient: import('../apps/shared/backend/index.ts').BackendClient
    }
    await backendClient.auth.signUp({ email: 'operadora@zantivo.es', password: 'croquetas' })
  })
  // Confirms the account directly in the database, in place of the message that would ask for it.
  // Together with the row in `superadmins`, it makes this account an operator.
  await sql(`update private.accounts set confirmed_at = now()`)
  await sql(`insert into superadmins (email, nombre) values ('operadora@zantivo.es', 'Operadora')`)
  await open(page, address)
  await pill(page, 'Superadmin').waitFor()
  // The name Rosa comes from the address, for the stored one is Casa Rosa; the currency sign comes
  // from the stored row.
  expect(await sessionHere()).toMatchObject({
    restaurant: 'Rosa',
    local_id: id,
    moneda_simbolo: '$',
    impersonating: true,
  })
})

test('the confirmation answers what was pressed and shows texts as they are', async () => {
  const { page } = await signInEva('Casa Olga')
  await pill(page, 'Eva').waitFor()
  // Gives back a handle to an object that holds the promise. A bare promise would be awaited by
  // Playwright, and the test could never press the button that settles it.
  const ask = (...texts: string[]) =>
    page.evaluateHandle(given => {
      const { confirmDelete } = globalThis as unknown as {
        confirmDelete: (...texts: string[]) => Promise<boolean>
      }
      return { answer: confirmDelete(...given) }
    }, texts)
  // Each way of answering with the result it must give; just the delete button means yes. The last
  // one clicks near the left edge, outside the dialog.
  const ways: [string, () => Promise<unknown>, boolean][] = [
    ['Eliminar', () => page.getByRole('button', { name: 'Eliminar' }).click(), true],
    ['Cancelar', () => page.getByRole('button', { name: 'Cancelar' }).click(), false],
    ['Escape', () => page.keyboard.press('Escape'), false],
    ['beside', () => page.mouse.click(5, 400), false],
  ]
  for (const [way, press, expected] of ways) {
    const asked = await ask('¿Borrar <b>Sopa</b>?')
    // Finds the text with its tags as written, and shows that a click inside the dialog does not
    // answer it.
    await page.getByText('¿Borrar <b>Sopa</b>?').click()
    await press()
    // The promise settles here, after the press; `way` names the case if the answer is wrong.
    expect(await asked.evaluate(({ answer }) => answer), way).toBe(expected)
  }
})

test('a nervous second tap does nothing: on the same button, or on what has come under the finger since', async () => {
  const { page } = await signInEva('Casa Nuria')
  await pill(page, 'Eva').waitFor()
  const taken = await page.evaluate(() => {
    // Leaves two bare buttons in the page, so that what happens to a tap depends on the page's
    // general listeners alone.
    document.body.innerHTML = '<button id="a"></button><button id="b"></button>'
    /** Whether the page lets a tap pass. */
    const tap = (id: string, clientX: number, at: number) => {
      const target = document.getElementById(id) as Element
      const changedTouches = [new Touch({ identifier: 0, target, clientX, clientY: 100 })]
      const end = new TouchEvent('touchend', { bubbles: true, cancelable: true, changedTouches })
      // The time of an event cannot be assigned, so a property of its own covers it. The test can
      // then set the gaps without waiting.
      Object.defineProperty(end, 'timeStamp', { value: at })
      // dispatchEvent returns false when a listener has prevented the default, which here means
      // that the tap was held back.
      return target.dispatchEvent(end)
    }
    // The order matters, as each tap is judged by those before it. The second comes 200 ms after
    // the first on the same button and is stopped. The one at 300 lies far away and passes. At
    // 1400 the finger is 2 pixels and 150 ms from that one, so it is stopped although the button
    // is another. At 1800, 400 ms later, it passes.
    return {
      first: tap('a', 100, 1000),
      sameButton: tap('a', 100, 1200),
      otherHand: tap('b', 300, 1250),
      cameUnderTheFinger: tap('a', 302, 1400),
      later: tap('a', 302, 1800),
    }
  })
  expect(taken).toEqual({
    first: true,
    sameButton: false,
    otherHand: true,
    cameUnderTheFinger: false,
    later: true,
  })
})

test('an open page tells once that a new version is out, and loads it', async () => {
  let isOut = false
  const { page } = await signInEva('Casa Inés')
  // Fetches the real page and changes its text only after `isOut` is set, so a new version can
  // come out while the page is open.
  await page.route('**/waiter-panel/index*', async route => {
    const answer = await route.fetch()
    const body = await answer.text()
    // `$&0` puts back what was found with a 0 behind it, so the version differs from the loaded
    // one.
    await route.fulfill({ response: answer, body: isOut ? body.replace(/main\.js\?v=\w+/, '$&0') : body })
  })
  await page.clock.install()
  await open(page, '/waiter-panel/index?mesa=3')
  const banner = page.getByText('Nueva versión disponible — toca para actualizar')
  // Lets the page look for a version while there is none, which must not bring up the banner.
  await page.clock.fastForward(31_000)
  expect(await banner.count()).toBe(0)
  isOut = true
  await page.clock.fastForward(60_000)
  await banner.waitFor()
  // Another minute gives the page time to look again; it must not add a second banner.
  await page.clock.fastForward(60_000)
  expect(await banner.count()).toBe(1)
  // nothing of the page lies under it, and the page still ends with the window
  const header = await page.locator('header').first().boundingBox()
  // Without a box the values fall back to 0. The header must begin at or below the lower edge of
  // the banner.
  const { y = 0, height = 0 } = (await banner.boundingBox()) ?? {}
  expect(header?.y).toBeGreaterThanOrEqual(y + height)
  await expect.poll(() => page.evaluate(() => document.documentElement.scrollHeight - innerHeight)).toBe(0)
  await banner.click()
  // The table in the address survives the update, and `_v` is added to it.
  await page.waitForURL(/index\?mesa=3&_v=\d+/)
})

test('a link opens the console on a device only where the service allows it', async () => {
  const { page } = await signInEva('Casa Alba')
  const asked = () => page.evaluate(() => localStorage.getItem('zv_debug'))
  await open(page, '/waiter-panel/index?debug=1')
  // Opening the link must not even leave the wish behind in storage while the service does not
  // allow it.
  await expect.poll(asked).toBeNull()
  // Changed in the running service, so the next load of the same link gets a different answer.
  service.ground.settings.debugConsole = true
  await open(page, '/waiter-panel/index?debug=1')
  await page.locator('#eruda').waitFor({ state: 'attached' })
  expect(await asked()).toBe('1')
})

test.each([
  ['till', 'Cajero'],
  ['kitchen display', 'Cocina'],
])('a hand at the edge of the %s does not lead to the PIN pad', async (_, rol) => {
  const { page } = await signInEva('Casa Sol', { rol })
  const address = page.url()
  // `within` marks the history entry that the page keeps for itself. Going back before it exists
  // would really leave the page.
  await page.waitForFunction(() => history.state?.within)
  for (let once = 0; once < 3; once++) {
    // Each step back uses up an entry, so the page must have put the mark in place again before
    // the next one.
    await page.goBack()
    await page.waitForFunction(() => history.state?.within)
  }
  expect(page.url()).toBe(address)
  await pill(page, 'Eva').waitFor()
})

test('a tablet with the time zone of its factory and a wrong clock shows the time of its restaurant', async () => {
  const { page, id } = await signInEva('Casa Mar', { rol: 'Cajero' })
  await sql(`update locales set zona_horaria = 'Asia/Tokyo' where id = $1::text::uuid`, id)
  // Runs before the page's own scripts at the reload, so they never see the right clock.
  await page.addInitScript(() => {
    // Keeps the original function; calling Date.now inside its own replacement would never end.
    const { now } = Date
    Date.now = () => now() - 3 * 3_600_000
  })
  await page.reload()
  // Worked out anew at each poll from the clock of the test, so a change of minute in between does
  // no harm.
  const inTokyo = () =>
    new Date().toLocaleTimeString('es-ES', { timeZone: 'Asia/Tokyo', hour: '2-digit', minute: '2-digit' })
  await expect
    .poll(async () => (await page.locator('header time').innerText()).startsWith(inTokyo()))
    .toBe(true)
})

test('an old iPad, which knows neither popovers nor the limit of a request, opens the menu and goes on after a message', async () => {
  const { page } = await signInEva('Casa Rita', { rol: 'Camarero' })
  // Takes the functions away before the page's scripts run, so they find what an older browser
  // would offer them.
  await page.addInitScript(() => {
    for (const name of ['popover', 'showPopover', 'hidePopover', 'togglePopover'])
      Reflect.deleteProperty(HTMLElement.prototype, name)
    for (const name of ['toSorted', 'toReversed', 'toSpliced', 'with'])
      Reflect.deleteProperty(Array.prototype, name)
    // A call to AbortSignal.timeout would now throw, so the page has to limit its requests in
    // another way to start at all.
    Reflect.deleteProperty(AbortSignal, 'timeout')
    // nor does this browser's own button open one now
    addEventListener('click', event => event.preventDefault(), true)
  })
  await page.reload()
  // what this browser hides by itself
  await page.addStyleTag({ content: '@layer popovers { [popover] { display: block } }' })
  // The sign-out button lies inside the menu, so its being visible tells whether the menu is open.
  const menu = page.getByRole('button', { name: 'Cerrar sesión', exact: true })
  await pill(page, 'Eva').click()
  await menu.waitFor()
  await page.getByRole('button', { name: 'Pantalla' }).first().click()
  // Choosing an entry must close the menu as well, without the browser's own way of hiding it.
  await menu.waitFor({ state: 'hidden' })
})
