/** The ways into the staff apps, in a real browser. */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { BackendClient } from '../apps/shared/backend/index.ts'
import { sizes } from './support/browser.ts'
import { browser, service, sql, startSite } from './support/site.ts'

// Without this setting the login does not speak of Google, as the test of the first page shows.
// Several tests here wait for `Continuar con Google` and one goes through it.
startSite({ settings: { GOOGLE_STAND_IN: '1' } })

/**
 * Shared by all accounts made through `newAccount`, and what `signIn` types unless told otherwise.
 */
const password = 'croquetas'

/** A browser of its own, with the login page open. */
async function openLogin(size: keyof typeof sizes = 'till', search = '') {
  const context = await browser.newContext({ viewport: sizes[size], hasTouch: size === 'handset' })
  context.setDefaultTimeout(20_000)
  const page = await context.newPage()
  await page.goto(`${service.url}/admin-panel/login${search}`)
  return page
}

/**
 * The exact name matters: `Cerrar sesión` must not also find `← Cerrar sesión`, or Playwright
 * would refuse to choose between the two.
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()
const see = (page: Page, text: string) => page.getByText(text).first().waitFor()

/** An account without a restaurant makes its first one. */
async function makeRestaurant(page: Page, email: string, restaurant: string, country: string) {
  await newAccount(email)
  await signIn(page, email)
  await press(page, 'Crear mi restaurante →')
  await page.getByLabel('Nombre del Restaurante').fill(restaurant)
  await page.getByLabel('Dirección del local').fill('Calle Mayor 3')
  await page.getByLabel('Ciudad').fill('Cádiz')
  await page.getByLabel('País').selectOption(country)
  await press(page, 'Continuar')
}

/** The master PIN that the page shows once; then into the restaurant. */
async function enterNew(page: Page, restaurant: string) {
  await see(page, `${restaurant} ya está en marcha`)
  // Finds the element whose whole text is four digits, with space around them allowed. `innerText`
  // fails if two elements match, so no other such number may be on the page.
  const pin = (await page.getByText(/^\s*\d{4}\s*$/).innerText()).trim()
  await press(page, 'Entrar')
  return pin
}

/**
 * The status is not looked at: a refused call answers with its own body, and the fields that a
 * caller expects are then undefined. Without a token the header holds the bare word `Bearer`.
 */
async function post(path: string, body: object, token = '') {
  const headers = { 'content-type': 'application/json', authorization: `Bearer ${token}` }
  const reply = await fetch(service.url + path, { method: 'POST', headers, body: JSON.stringify(body) })
  return reply.json()
}

/** The sign-in of a new account. */
const newAccount = (email: string) => post('/auth/sign-up', { email, password })

/** An owner with a restaurant, made without the page. */
async function newOwner(email: string, nombre: string): Promise<{ id: string; pin_maestro: string }> {
  const { access_token } = await newAccount(email)
  return post('/functions/create-free-restaurant', { nombre }, access_token)
}

async function signIn(page: Page, email: string, secret = password) {
  await page.getByLabel('Email').fill(email)
  await page.getByLabel('Contraseña').fill(secret)
  await press(page, 'Iniciar sesión')
}

/**
 * Waits for the pad before the first digit, then presses the keys in order, each awaited before
 * the next.
 */
async function typePin(page: Page, pin: string, how: 'click' | 'tap' = 'click') {
  await see(page, 'Introduce tu PIN de empleado')
  for (const digit of pin) await page.getByRole('button', { name: digit, exact: true })[how]()
}

const sessionOf = (page: Page) =>
  page.evaluate(() => JSON.parse(sessionStorage.getItem('zv_session') ?? 'null'))

/**
 * Mails are read as files whose names hold the address and the subject. Nothing waits here, so
 * callers first await the page's word that the request is done. Without a match the name `none`
 * makes the reading throw.
 */
function mailTo(email: string, subject: string) {
  const folder = join(service.ground.settings.dataDir, 'mail')
  const name = readdirSync(folder).find(file => file.includes(email) && file.includes(subject))
  return readFileSync(join(folder, name ?? 'none'), 'utf8')
}

/**
 * Written straight into the table, without the app. `rol` is one text and may list several roles,
 * parted by commas.
 */
const hire = (restaurant: string, nombre: string, rol: string, pin: string) =>
  sql(
    'insert into employees (local_id, nombre, rol, pin) values ($1::text::uuid, $2, $3, $4)',
    restaurant,
    nombre,
    rol,
    pin,
  )

test('an owner makes a restaurant, and comes back with the master PIN: after logging out, and on another device', async () => {
  const page = await openLogin()
  await makeRestaurant(page, 'ana@casa.es', 'Casa Ana', 'Colombia')
  // the service of the tests has no mail server
  await see(page, 'Anótalo ahora: no te lo hemos enviado por correo')
  const pin = await enterNew(page, 'Casa Ana')
  await page.waitForURL('**/admin-panel/index')
  // Choosing Colombia must give these values: with 0 decimals, prices there have no cents. Fields
  // of the session that are not named here are ignored.
  expect(await sessionOf(page)).toMatchObject({
    restaurant: 'Casa Ana',
    roles: ['Manager'],
    moneda_simbolo: '$',
    moneda_decimales: 0,
    impuesto_pct: 19,
  })
  expect(mailTo('ana@casa.es', 'PIN')).toContain(pin)

  // The pattern minds capitals, so it means the button that writes these words in small letters;
  // the exact name after it confirms. Logging out leaves the restaurant known, and the PIN alone
  // leads back in.
  await page.getByRole('button', { name: /cerrar sesión/ }).click()
  await press(page, 'Cerrar sesión')
  await typePin(page, pin)
  await page.waitForURL('**/admin-panel/index')

  // A second context knows nothing of the first, so the password is needed before the PIN. The
  // same PIN leads a handset to the waiter's app and a till to the admin panel.
  const phone = await openLogin('handset')
  await signIn(phone, 'ana@casa.es', 'otra cosa')
  await see(phone, 'Email o contraseña incorrectos.')
  await signIn(phone, 'ana@casa.es')
  await typePin(phone, pin)
  await phone.waitForURL('**/waiter-panel/index')

  // the sign-up page leaves its sign-in to the whole browser; whoever leaves must not be back with the next page
  await phone.goto(`${service.url}/admin-panel/login`)
  // Each tab keeps its sign-in under a key that ends in its `zv_tab_id`. Copying it to the common
  // key recreates what sign-up leaves behind; if logging out cleared just the tab's own key, the
  // next login page would find the copy and be signed in again.
  await phone.evaluate(() => {
    const tab = localStorage.getItem(`zantivo-auth-${sessionStorage.getItem('zv_tab_id')}`)
    localStorage.setItem('zantivo-auth-token', tab as string)
  })
  await press(phone, '← Cerrar sesión')
  await press(phone, 'Cerrar sesión')
  await phone.waitForURL(`${service.url}/`)
  await phone.goto(`${service.url}/admin-panel/login`)
  await see(phone, 'Continuar con Google')
})

test('a waiter enters with a PIN on a handset of the restaurant; three wrong ones lock the pad', async () => {
  const { id } = await newOwner('luis@casa.es', 'Casa Luis')
  await hire(id, 'Eva', 'Cocina, Camarero', '2468')
  const page = await openLogin('handset', `?local=${id}`)
  // The page's clock is taken over before the lock begins, so that `fastForward` can later pass
  // the 30 seconds at once.
  await page.clock.install()
  await press(page, '🏷️ Acceso de empleados (PIN)')
  // The restaurant has been taken from the address and kept; the address no longer shows it.
  expect(page.url()).not.toContain('local=')
  // also on a phone held sideways
  await page.setViewportSize({ width: 640, height: 300 })
  for (const key of await page.getByRole('button').all()) {
    const box = await key.boundingBox()
    // The screen is 300 high, so each key's lower edge must lie at or above that. A key that is
    // not shown has no box and counts as 0.
    expect((box?.y ?? 0) + (box?.height ?? 0)).toBeLessThanOrEqual(300)
  }

  const told = [
    'PIN incorrecto. 2 intentos restantes.',
    'PIN incorrecto. 1 intento restante.',
    'Bloqueado por 30 segundos',
  ]
  for (const words of told) {
    await typePin(page, '0000', 'tap')
    await see(page, words)
    // The pad empties itself after a wrong PIN. Digits pressed before that would join the old
    // entry, so the next round waits for zero digits.
    await page.getByLabel('0 de 4 cifras').waitFor()
  }
  // The right PIN, but during the lock: the count stays at 0 of 4, so the presses are not taken in
  // at all.
  await typePin(page, '2468')
  expect(await page.getByLabel('0 de 4 cifras').count()).toBe(1)

  await page.clock.fastForward(31_000)
  await page.getByText('Bloqueado').waitFor({ state: 'detached' })
  // The keyboard works as well as the keys. `2469` loses its last digit to Backspace and becomes
  // `246`, then `2468`: a full entry can still be corrected in the moment before it is judged.
  await page.keyboard.type('2469')
  await page.keyboard.press('Backspace')
  await page.keyboard.type('8')
  await page.waitForURL('**/waiter-panel/index')
  // The one text `Cocina, Camarero` has become two roles, without the space after the comma.
  expect(await sessionOf(page)).toMatchObject({ nombre: 'Eva', roles: ['Cocina', 'Camarero'] })
})

test('an owner without the PIN makes another with the password; the old one and strangers stay out', async () => {
  const { id, pin_maestro } = await newOwner('eva@casa.es', 'Casa Eva')
  await newOwner('other@casa.es', 'Casa Otra')
  const page = await openLogin('handset')
  await signIn(page, 'eva@casa.es')
  await press(page, '¿Has perdido el PIN maestro?')
  // Fills in the same form for all three tries, which works because a refusal leaves it open.
  const ask = async (email: string, secret: string) => {
    await page.getByLabel('Email').fill(email)
    await page.getByLabel('Contraseña').fill(secret)
    await press(page, 'Crear otro PIN')
  }
  await ask('eva@casa.es', 'adivina')
  await see(page, 'Email o contraseña incorrectos.')
  // This password is right for its account, yet the account owns another restaurant. So it is
  // ownership of this one that is asked for, not just a valid sign-in.
  await ask('other@casa.es', password)
  await see(page, 'Solo quien es dueño del restaurante')
  await ask('eva@casa.es', password)
  await see(page, 'Ya tienes otro PIN')
  const pin = (await page.getByText(/^\s*\d{4}\s*$/).innerText()).trim()
  await press(page, 'Entrar')
  await page.waitForURL('**/waiter-panel/index')

  // On a fresh device the replaced PIN must fail and the new one work, which shows that the change
  // was made in the service and not merely on the first device.
  const device = await openLogin('handset', `?local=${id}`)
  await press(device, '🏷️ Acceso de empleados (PIN)')
  await typePin(device, pin_maestro)
  await see(device, 'PIN incorrecto.')
  await device.getByLabel('0 de 4 cifras').waitFor()
  await typePin(device, pin)
  await device.waitForURL('**/waiter-panel/index')
})

test('tabs of one browser stay signed in through renewals, each as its own account', async () => {
  // Runs inside the tab with the app's own client. The query has no filter, so the names that come
  // back are those the tab's sign-in may read, and they tell whose it is.
  const renewAndRead = (tab: Page) =>
    tab.evaluate(async () => {
      const { backendClient } = window as unknown as { backendClient: BackendClient }
      await backendClient.auth.renew()
      const { data } = await backendClient.from('locales').select('nombre')
      return data?.map(row => row.nombre)
    })

  const enter = async (tab: Page, email: string, { pin_maestro }: { pin_maestro: string }) => {
    await signIn(tab, email)
    await typePin(tab, pin_maestro)
    await tab.waitForURL('**/admin-panel/index')
  }

  const first = await openLogin()
  await enter(first, 'pau@casa.es', await newOwner('pau@casa.es', 'Casa Pau'))
  // The wait for the new page starts before it is opened, or its event could be missed. A window
  // opened by script starts with a copy of its opener's session storage, so `copy` begins as the
  // same signed-in tab. `void` keeps the window itself from being handed back to the test.
  const [copy] = await Promise.all([
    first.context().waitForEvent('page'),
    first.evaluate(() => void window.open('/cashier-panel/index')),
  ])
  const other = await first.context().newPage()
  // This tab shares local storage with the first, where a restaurant is remembered; `force_reauth`
  // makes the login ask for an account anyway.
  await other.goto(`${service.url}/admin-panel/login?force_reauth=1`)
  await enter(other, 'rosa@casa.es', await newOwner('rosa@casa.es', 'Casa Rosa'))
  await Promise.all([first, copy, other].map(tab => see(tab, 'Manager')))

  // Three rounds with all tabs renewing at the same time. Two of them hold the same account and
  // the third another, so a renewal that overwrote a neighbour's tokens would show as a wrong name
  // or none.
  for (let round = 0; round < 3; round++)
    expect(await Promise.all([first, copy, other].map(renewAndRead))).toEqual([
      ['Casa Pau'],
      ['Casa Pau'],
      ['Casa Rosa'],
    ])
  // After a reload nothing is left in the page's memory, so the renewed sign-in must have been
  // stored too.
  await first.reload()
  await see(first, 'Manager')
  expect(await renewAndRead(first)).toEqual(['Casa Pau'])
})

test('a forgotten password is replaced through the mailed link, which works once', async () => {
  await newOwner('olga@casa.es', 'Casa Olga')
  const page = await openLogin('handset')
  await press(page, '¿Olvidaste tu contraseña?')
  await page.getByLabel('Email del restaurante').fill('olga@casa.es')
  await press(page, 'Enviar enlace de recuperación')
  await see(page, 'Este servicio todavía no envía correos')
  // The link is cut out of the mail up to the next space. Without a match `link` is undefined and
  // the `goto` below fails.
  const [link] = mailTo('olga@casa.es', 'contraseña').match(/http\S+reset-password\S+/) ?? []

  const save = async (one: string, again: string) => {
    await page.getByLabel('Nueva contraseña', { exact: true }).fill(one)
    await page.getByLabel('Confirmar contraseña').fill(again)
    await press(page, 'Guardar nueva contraseña')
  }
  await page.goto(link as string)
  // Both rules are broken here, as the two differ and have 5 letters; the length is what the page
  // complains of first.
  await save('corta', 'larga')
  await see(page, 'La contraseña debe tener al menos 8 caracteres.')
  // 11 and 8 letters are both long enough, so only the difference is left to complain of. The
  // refused tries do not use up the link, for the next one succeeds with it.
  await save('ensaladilla', 'ensalada')
  await see(page, 'Las contraseñas no coinciden.')
  await save('ensaladilla', 'ensaladilla')
  await page.getByRole('link', { name: 'Ir al login' }).click()
  await signIn(page, 'olga@casa.es', 'ensaladilla')
  await see(page, 'Casa Olga')

  // The used link is opened in another browser, so the refusal cannot come from anything that the
  // first one remembered.
  const late = await openLogin()
  await late.goto(link as string)
  await see(late, 'Enlace inválido o expirado. Solicita uno nuevo.')
  expect(await late.getByRole('button', { name: 'Guardar nueva contraseña' }).isDisabled()).toBe(true)
})

test('an owner comes back from Google, also on a device of another restaurant', async () => {
  const { id } = await newOwner('marta@casa.es', 'Casa Marta')
  const { id: other } = await newOwner('noa@casa.es', 'Casa Noa')
  // The device starts out tied to the other restaurant. Coming back as an owner must replace that
  // with the owner's own, as the check of `admin_local_id` shows.
  const page = await openLogin('handset', `?local=${other}`)
  await press(page, 'Continuar con Google')
  // The capital letter is deliberate: the account was made with a small one and has to be found
  // all the same.
  await page.getByLabel('Correo').fill('Marta@casa.es')
  await page.getByLabel('Nombre').fill('Marta')
  await press(page, 'Continuar')
  await see(page, 'Casa Marta')
  // The address is compared whole, so nothing of the sign-in, such as a code, may be left in it.
  expect(page.url()).toBe(`${service.url}/admin-panel/login`)
  expect(await page.evaluate(() => localStorage.getItem('admin_local_id'))).toBe(id)
})

test('no address signs anybody in as somebody else', async () => {
  const { access_token, refresh_token } = await newAccount('mallory@casa.es')
  // The sign-in is begun outside any browser, with a proof that no page opened below has stored.
  const leaving = {
    return_to: `${service.url}/admin-panel/login`,
    proof: 'only in the browser of Mallory herself',
  }
  const { url } = await post('/auth/google', leaving)
  // `fetch` follows the redirects, so `back.url` is the final address, with the code that the
  // login would receive.
  const back = await fetch(`${url}&email=mallory@casa.es&name=Mallory`)
  // Two ways to hand over somebody's sign-in: finished tokens in the fragment, and a code in the
  // query.
  const crafted = [`#access_token=${access_token}&refresh_token=${refresh_token}`, new URL(back.url).search]
  // Makes sure that a code was really issued; otherwise the loop would open a plain login and pass
  // without testing anything.
  expect(crafted[1]).toContain('?code=')
  for (const address of crafted) {
    const page = await openLogin('till', address)
    await see(page, 'Continuar con Google')
    // One key is set aside because the login page writes it in a browser that is not signed in.
    // Nothing else may have been kept, so neither address left a sign-in behind.
    const { zv_device_word: _, ...kept } = await page.evaluate(() => ({ ...localStorage }))
    expect(kept).toEqual({})
  }
})

test('a restaurant that waits for its owner is made when the page opens, at the second try if need be', async () => {
  const signedIn = await newAccount('sara@casa.es')
  const page = await openLogin()
  // Leaves the browser as after signing up: the account under the common key, the restaurant still
  // waiting, and no tab storage. `expires_at` counts seconds, here an hour ahead, while
  // `timestamp` counts milliseconds.
  await page.evaluate(
    ([account, waiting]) => {
      localStorage.setItem('zantivo-auth-token', account)
      localStorage.setItem('pendingOnboardingData', waiting)
      sessionStorage.clear()
    },
    [
      JSON.stringify({ ...signedIn, expires_at: Date.now() / 1000 + 3600 }),
      JSON.stringify({ nombre: 'Casa Sara', timestamp: Date.now(), geo_city: 'Jerez' }),
    ],
  )
  // `times: 1` breaks just the first call to a function; the press on `Reintentar` then reaches
  // the service.
  await page.route('**/functions/*', route => route.abort(), { times: 1 })
  await page.reload()
  await see(page, 'No se pudo crear tu restaurante')
  await press(page, 'Reintentar')
  await enterNew(page, 'Casa Sara')
  await page.waitForURL('**/admin-panel/index')
  // The waiting entry has to go once the restaurant is made, or the next opening could make it
  // again.
  expect(await page.evaluate(() => localStorage.getItem('pendingOnboardingData'))).toBeNull()

  // the tab has its session, but the device has forgotten the restaurant
  await page.evaluate(() => localStorage.removeItem('admin_local_id'))
  await page.goto(`${service.url}/admin-panel/login`)
  await page.waitForURL('**/admin-panel/index')
})

test('the page opens where the device was left', async () => {
  const { id: ines } = await newOwner('ines@casa.es', 'Casa Inés')
  const { id: juan } = await newOwner('juan@casa.es', 'Casa Juan')
  const remembered = { admin_local_id: ines, zv_device_local_id: ines }
  // `left` is what local storage holds and `tab` what session storage holds. `keeps`, where given,
  // is the whole of local storage afterwards. An address with `local` wins over the remembered
  // restaurant, a forced sign-in or a logout forgets it, and a waiting entry from millisecond 1 is
  // out of date and removed. `global` is not taken for a restaurant, so `current_local_id` is
  // asked next.
  const cases = [
    { left: remembered, shows: 'Casa Inés', keeps: remembered },
    { left: { admin_local_id: ines }, search: `?local=${juan}`, shows: 'Casa Juan' },
    { left: remembered, search: '?force_reauth=1', shows: 'Continuar con Google', keeps: {} },
    { left: remembered, tab: { zv_logout: '1' }, shows: 'Continuar con Google', keeps: {} },
    {
      left: { pendingOnboardingData: '{"nombre":"Tarde","timestamp":1}' },
      shows: 'Continuar con Google',
      keeps: {},
    },
    {
      left: { pendingOnboardingData: '{"nombre":"A medias"}' },
      search: `?local=${juan}`,
      shows: 'Acceso de empleados',
    },
    { left: { pendingOnboardingData: '{no' }, shows: 'Continuar con Google', keeps: {} },
    {
      left: { pendingOnboardingData: '{"nombre":"A medias"}', admin_local_id: ines },
      shows: 'Continuar con Google',
    },
    { left: { admin_local_id: 'global' }, shows: 'Continuar con Google' },
    { left: { admin_local_id: 'global', current_local_id: ines }, shows: 'Casa Inés' },
  ]
  const page = await openLogin()
  for (const { left, tab = {}, search = '', shows, keeps } of cases) {
    // Storage can be reached only from a page of the same site, so the login opened before serves
    // to prepare each case. Both stores are emptied first, or one case would leak into the next.
    await page.evaluate(
      ([device, session]) => {
        localStorage.clear()
        sessionStorage.clear()
        Object.assign(localStorage, device)
        Object.assign(sessionStorage, session)
      },
      [left, tab],
    )
    await page.goto(`${service.url}/admin-panel/login${search}`)
    await see(page, shows)
    // Whatever the query said, the address ends up without it.
    expect(page.url()).toBe(`${service.url}/admin-panel/login`)
    // An empty object counts as given, so `keeps: {}` demands that nothing is left; a case without
    // `keeps` leaves the storage unchecked.
    if (keeps) expect(await page.evaluate(() => ({ ...localStorage }))).toEqual(keeps)
  }
})

test('an owner whose restaurant was closed by the operator is told so, and one without a restaurant may make one', async () => {
  await newOwner('raul@casa.es', 'Casa Raúl')
  // The row stays and is merely marked, so the service can tell a closed restaurant from none.
  // Deleting it further down brings the other answer for the same account.
  await sql(`update locales set eliminado_el = now() where nombre = 'Casa Raúl'`)
  const page = await openLogin()
  await signIn(page, 'raul@casa.es')
  await see(page, 'Tu cuenta ha sido suspendida por el administrador.')

  await sql(`delete from locales where nombre = 'Casa Raúl'`)
  await signIn(page, 'raul@casa.es')
  await see(page, 'Aún no tienes una cuenta')
  await press(page, 'Crear mi restaurante →')
  await page.getByLabel('Nombre del Restaurante').waitFor()
})

test('a browser that keeps nothing says so, whichever app is opened in it', async () => {
  const context = await browser.newContext({ viewport: sizes.till })
  // Reading either property throws, as it does in a browser that blocks storage. This is set
  // before the page's own scripts run, so an app that touches storage unguarded while starting
  // would break before it could say anything.
  await context.addInitScript(() => {
    for (const memory of ['localStorage', 'sessionStorage'])
      Object.defineProperty(window, memory, {
        get: () => {
          throw new DOMException('Access is denied for this document.', 'SecurityError')
        },
      })
  })
  const page = await context.newPage()
  for (const app of ['admin-panel/login', 'cashier-panel/', 'waiter-panel/', 'kitchen-panel/']) {
    await page.goto(`${service.url}/${app}`)
    await see(page, 'Este navegador no guarda nada')
  }
  await context.close()
})
