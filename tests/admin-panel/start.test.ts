/** Which restaurant the back office manages, for whom, and how a new one finds its way to the first order. */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { BackendClient } from '../../apps/shared/backend/index.ts'
import { sizes } from '../support/browser.ts'
import { newAccount, newRestaurant, openAsOwner, openOffice, password } from '../support/office.ts'
import { enterPin } from '../support/pin.ts'
import { browser, service, sql, startSite } from '../support/site.ts'
import { loseNextAnswer } from '../support/waiter.ts'

startSite()

const ownedBy = async (email: string, nombre: string, more = '{}') => {
  const id = await newRestaurant(service, nombre)
  await sql(
    `update locales set owner_email = $2, config_fiscal = $3::text::jsonb where id = $1::text::uuid`,
    id,
    email,
    more,
  )
  return id
}

/**
 * Each call gets a browser context of its own, like a new device: no session, no remembered
 * restaurant. Tabs that should share these are opened from page.context() instead.
 */
async function open(address: string, size: keyof typeof sizes = 'office') {
  const context = await browser.newContext({ viewport: sizes[size] })
  context.setDefaultTimeout(20_000)
  const page = await context.newPage()
  await page.goto(service.url + address)
  return page
}

/**
 * Only sends the form and does not wait for what follows, since that differs: the owners here go
 * on to the PIN pad, the managers go straight in.
 */
async function signIn(page: Page, email: string) {
  await page.getByLabel('Email').fill(email)
  await page.getByLabel('Contraseña').fill(password)
  await press(page, 'Iniciar sesión')
}

/**
 * Waits for the pad, then presses one button for each digit. No confirming press is needed after
 * the last.
 */
async function typePin(page: Page, pin = '9999') {
  await page.getByText('Introduce tu PIN de empleado').waitFor()
  for (const digit of pin) await press(page, digit)
}

/**
 * A string must be the whole name, a pattern may match part of it. That serves the button
 * beginning with 'Gestionando', of which only the start is given. Of several matches the first is
 * pressed.
 */
const press = (page: Page, name: string | RegExp) =>
  page
    .getByRole('button', { name, exact: typeof name === 'string' })
    .first()
    .click()
const see = (page: Page, text: string | RegExp) => page.getByText(text).first().waitFor()
const menu = (page: Page) => page.getByRole('navigation', { name: 'Secciones' }).getByRole('link')
const managed = (page: Page) => page.locator('#current-local-name')
/**
 * Without a session this gives an empty object, so a missing field fails its expectation instead
 * of raising an error.
 */
const sessionOf = (page: Page) =>
  page.evaluate(() => JSON.parse(sessionStorage.getItem('zv_session') ?? '{}'))

test('an owner goes from one restaurant to the other, and adds a third once, though the answer is lost', async () => {
  await newAccount(service, 'ana@casa.es')
  await ownedBy('ana@casa.es', 'Casa Ana')
  const pesos = { moneda: 'COP', moneda_simbolo: '$', iva: 0, moneda_decimales: 0 }
  // The quotes, apostrophe and tag must come out as plain text. Inserted as HTML, the <b> would
  // vanish from innerText and the comparison below would fail.
  await ownedBy('ana@casa.es', `Bar "L'Ana" <b>`, JSON.stringify(pesos))

  // The section is in the address before anybody has signed in. It has to outlast password and
  // PIN, and later the change of restaurant.
  const page = await open('/admin-panel/index#delivery-config/zonas')
  await signIn(page, 'ana@casa.es')
  await typePin(page)
  await page.waitForURL('**/index#delivery-config/zonas')
  await press(page, /^Gestionando/)
  await press(page, /L'Ana/)
  await expect.poll(() => managed(page).innerText()).toBe(`Bar "L'Ana" <b>`)
  expect(page.url()).toContain('#delivery-config/zonas')
  // The session follows the restaurant just chosen. Its zeros are real values: taken for missing
  // ones, they would give way to a default tax and default decimals.
  expect(await sessionOf(page)).toMatchObject({
    restaurant: `Bar "L'Ana" <b>`,
    moneda_simbolo: '$',
    moneda_decimales: 0,
    impuesto_pct: 0,
  })

  await press(page, 'Gestionar Sedes')
  await press(page, 'Añadir nueva sede')
  await page.getByLabel('Introduce el nombre').fill('Casa Tres')
  // Only the next answer is lost. The page reports an error though the restaurant may exist by
  // then, so pressing again must lead to that one and not make a second; the count of rows below
  // checks it.
  await loseNextAnswer(page, '**/functions/create-further-restaurant')
  await press(page, 'Crear sede')
  await see(page, 'Ocurrió un error al crear la nueva sede')
  await press(page, 'Crear sede')
  await see(page, 'Sede "Casa Tres" creada correctamente.')
  // Finds the element whose whole text is four digits. This PIN is used further down on another
  // device.
  const pin = (await page.getByText(/^\s*\d{4}\s*$/).innerText()).trim()
  await press(page, 'Entrar')
  await expect.poll(() => managed(page).innerText()).toBe('Casa Tres')
  // The peso sign of the restaurant managed before must not carry over to the new one.
  expect((await sessionOf(page)).moneda_simbolo).toBe('€')
  const made = await sql<{ id: string }>(`select id from locales where nombre = 'Casa Tres'`)
  expect(made).toHaveLength(1)

  // A fresh context knows neither owner nor restaurant. The id in the link and the PIN just shown
  // have to be enough, without a password.
  const device = await (await browser.newContext({ viewport: sizes.office })).newPage()
  await enterPin(device, `${service.url}/admin-panel/login?local=${made[0].id}`, pin)
  await device.waitForURL('**/admin-panel/index')
})

test('a manager enters with a password, and finds and changes all but what is the owner’s', async () => {
  await newAccount(service, 'raul@casa.es')
  const id = await ownedBy('nora@casa.es', 'Casa Nora')
  await ownedBy('nora@casa.es', 'Casa Nora 2')
  await sql(
    `insert into locales_accesos (local_id, email_usuario) values ($1::text::uuid, 'raul@casa.es')`,
    id,
  )
  const page = await open('/admin-panel/index#settings/fiscal')
  await signIn(page, 'raul@casa.es')
  // No PIN is typed in between: for a manager the password is enough. Of Nora's two restaurants
  // the one with an access row is opened.
  await expect.poll(() => managed(page).innerText()).toBe('Casa Nora')
  // The entries are joined with commas, so 'Configuración,' stands for an entry ending there and
  // not for a longer one that begins with the same word.
  const entries = (await menu(page).allInnerTexts()).join()
  expect(entries).toContain('Empleados')
  expect(entries).not.toContain('Configuración,')

  // Sends the change through the page's own client, with the manager's rights, so it tests what
  // the backend permits and not just what the menu hides. The function runs in the browser and
  // cannot see the test's variables, hence the values passed as an argument.
  const change = (changes: object) =>
    page.evaluate(
      async ([id, changes]) => {
        const { backendClient } = window as unknown as { backendClient: BackendClient }
        const { error } = await backendClient
          .from('locales')
          .update(changes as object)
          .eq('id', id as string)
        return error?.message ?? 'stored'
      },
      [id, changes] as const,
    )
  expect(await change({ bot_active: false })).toBe('stored')
  expect(await change({ config_fiscal: { iva: 0 } })).toContain('Solo quien es dueño')

  await press(page, 'Gestionar Sedes')
  await see(page, 'Encargado')
  expect(await page.locator('#local-list').innerText()).not.toMatch(/Casa Nora 2|Añadir/)

  // a link in another tab: the device knows the restaurant, and the manager has no PIN
  const other = await page.context().newPage()
  // Tabs of one context share local storage but not session storage. The session is therefore
  // missing here, while the restaurant is still known.
  await other.goto(`${service.url}/admin-panel/index#employees`)
  await press(other, 'Entrar con mi contraseña')
  await signIn(other, 'raul@casa.es')
  await other.waitForURL('**/index#employees')

  // without the right there is nothing left to manage
  await sql('delete from locales_accesos where local_id = $1::text::uuid', id)
  // Access is checked anew on loading; a session begun while the right existed must not keep the
  // restaurant open.
  await other.reload()
  await see(other, 'No se encontraron sucursales')
})

test('a manager of two restaurants sees both together, but not what is their owners’, until the rights end', async () => {
  await newAccount(service, 'iris@casa.es')
  for (const name of ['Casa Sol', 'Casa Mar'])
    await sql(
      `insert into locales_accesos (local_id, email_usuario) values ($1::text::uuid, 'iris@casa.es')`,
      await ownedBy('nora@casa.es', name),
    )
  const page = await open('/admin-panel/index')
  await signIn(page, 'iris@casa.es')
  await press(page, /^Gestionando/)
  await press(page, /Vista Global/)
  await expect.poll(() => managed(page).innerText()).toBe('Vista Global (Multi-Sede)')
  const entries = (await menu(page).allInnerTexts()).join()
  expect(entries).not.toMatch(/Configuración,|Panel Multi-Sede/)

  // it would add a first room where there is none
  const asked: string[] = []
  // Listening starts before the section is opened, so no request is missed. The list is examined
  // only after the dashboard has appeared, which also catches a request sent late.
  page.on('request', request => asked.push(request.url()))
  await menu(page).filter({ hasText: 'Mesas y Plano' }).click()
  await see(page, 'Esta sección es individual por local.')
  await menu(page).filter({ hasText: 'Dashboard' }).click()
  await see(page, 'Dashboard General')
  expect(asked.filter(address => address.includes('/rest/salones'))).toEqual([])

  // the view that has just been opened asks for the rights too
  await page.waitForLoadState('networkidle')
  // The right ends between two sections, with no reload. Opening the next one has to notice it.
  await sql(`delete from locales_accesos where email_usuario = 'iris@casa.es'`)
  await menu(page).filter({ hasText: 'Empleados' }).click()
  await see(page, 'No se encontraron sucursales')
})

test('whoever is in with a PIN reads what several restaurants are for; signing in leaves the device its PIN pad', async () => {
  await newAccount(service, 'eva@casa.es')
  const id = await ownedBy('eva@casa.es', 'Casa Eva')
  await ownedBy('eva@casa.es', 'Casa Eva 2')
  const page = await openOffice({ service, browser }, '#multi-sede', { id })
  await see(page, 'Aquí comparas las ventas de todos tus restaurantes.')
  await press(page, /^Gestionando/)
  const dialog = page.getByRole('dialog')
  await dialog.getByText('que vale solo para Casa Eva').waitFor()
  await dialog.getByRole('link', { name: 'Iniciar sesión' }).click()
  await see(page, 'Acceso de empleados')

  // The sign-in form is open in the first tab, but this second tab of the same device must still
  // offer the PIN pad for Casa Eva. Asking for the password must not make the device forget its
  // restaurant.
  const till = await page.context().newPage()
  await till.goto(`${service.url}/admin-panel/login`)
  await see(till, 'Introduce tu PIN de empleado')
  await see(till, 'Casa Eva')

  await signIn(page, 'eva@casa.es')
  await typePin(page)
  await page.waitForURL('**/index#multi-sede')
  await see(page, 'Casa Eva 2')
})

test('a link to the settings leads the owner there, also where a manager was at work before', async () => {
  const id = await newRestaurant(service, 'Casa Link')
  const page = await openOffice({ service, browser }, '', { id, size: 'handset' })
  await page.evaluate(() => localStorage.setItem('zv_role', 'encargado'))
  await page.goto(`${service.url}/admin-panel/index#settings/cuenta`)
  // Going to an address that differs only after the # loads nothing anew. The reload makes the
  // page start with the role just planted in local storage.
  await page.reload()
  await see(page, 'Datos de tu cuenta')
  // whoever turns back from making another PIN has no need of the old one
  await page.getByRole('link', { name: 'Crear otro PIN maestro' }).click()
  await press(page, '← Volver')
  await see(page, 'Datos de tu cuenta')
})

test('only an operator of the service looks into the restaurants of others', async () => {
  const id = await ownedBy('otra@casa.es', 'Casa Otra')
  const address = `/admin-panel/index?impersonate_local_id=${id}&impersonate_local_name=Casa%20Otra`
  await newAccount(service, 'luis@casa.es')
  await ownedBy('luis@casa.es', 'Casa Luis')
  const page = await open('/admin-panel/login')
  await signIn(page, 'luis@casa.es')
  await typePin(page)
  await page.waitForURL('**/index')
  // For anyone else the id in the address is passed over without an error, and the own restaurant
  // opens. Below, the same address works after a reload, once the email is among the superadmins.
  await page.goto(service.url + address)
  await expect.poll(() => managed(page).innerText()).toBe('Casa Luis')

  await sql(`insert into superadmins (email) values ('luis@casa.es')`)
  await page.reload()
  await expect.poll(() => managed(page).innerText()).toBe('[SUPERADMIN] Casa Otra')
  await press(page, /^Gestionando/)
  await press(page, /^Casa Luis/)
  await expect.poll(() => managed(page).innerText()).toBe('Casa Luis')
})

test('the welcome ticks what the restaurant has, until all is done', async () => {
  const id = await newRestaurant(service)
  const page = await openOffice({ service, browser }, '', { id, size: 'handset' })
  const welcome = page.locator('#zv-onboarding')
  // Reloads before looking, because the rows are written straight to the database. The lines are
  // sought within the welcome, so the same words elsewhere on the page do not count.
  const shows = async (...lines: string[]) => {
    await page.reload()
    for (const line of lines) await welcome.getByText(line).waitFor()
  }
  await shows('0/6', 'Añade platos y categorías', 'Crea salones y mesas')
  // Half a step does not count: a category without dishes and an employee without a PIN leave it
  // at 0/6, but the hints now name what is missing. Dish, PIN and table then make it 3/6.
  await sql(`insert into categorias (local_id, nombre) values ($1::text::uuid, 'Tapas')`, id)
  await sql(`insert into employees (local_id, nombre, rol) values ($1::text::uuid, 'Eva', 'Camarero')`, id)
  await shows('0/6', 'faltan los platos', 'Falta el PIN')
  await sql(`insert into productos (local_id, nombre) values ($1::text::uuid, 'Pulpo')`, id)
  await sql(`update employees set pin = '2468' where local_id = $1::text::uuid`, id)
  await sql(`insert into mesas (local_id, numero_mesa) values ($1::text::uuid, '1')`, id)
  await shows('3/6')
  await welcome.getByRole('link', { name: 'Conectar impresora' }).click()
  await page.waitForURL('**#printers')
  await page.goBack()
  // with an address alone it prints nothing
  await sql(`update locales set config_impresoras = '{"kitchen":"10.0.0.5"}' where id = $1::text::uuid`, id)
  await shows('3/6', 'falta su modo ePOS')
  await welcome.getByRole('link', { name: 'Conectar impresora' }).click()
  // The address alone left the count at 3/6; switching on ePOS completes the step and makes it
  // 4/6.
  await page.getByRole('button', { name: 'Activar modo ePOS' }).click()
  await page.getByText('Impresora Cocina Gral.: modo ePOS activado').waitFor()
  await page.goBack()
  await shows('4/6')
  // This order is all that is added after 4/6, and it is enough for the welcome to go.
  await sql(`insert into comandas (local_id, tipo) values ($1::text::uuid, 'Mesa')`, id)
  await page.reload()
  // The heading is awaited first, since 'detached' is also true of a page that has not drawn the
  // welcome yet.
  await page.getByRole('heading', { name: 'Dashboard General' }).waitFor()
  await welcome.waitFor({ state: 'detached' })
})

test('the welcome of a food truck has no tables in it; its owner sets the tax data and opens the till before the first sale', async () => {
  const id = await newRestaurant(service, 'Casa Rodante')
  // Without a dining room the step for tables drops out, so the count is out of five.
  await sql(`update locales set config_servicio = '{"salon": false}' where id = $1::text::uuid`, id)
  const page = await openAsOwner({ service, browser }, '', { id })
  const welcome = page.locator('#zv-onboarding')
  await see(page, '0/5')
  // allTextContents does not wait, so '0/5' had to be on screen before. The comparison covers the
  // order of the steps too.
  expect(await welcome.locator('li b').allTextContents()).toEqual([
    'Crear tu carta',
    'Conectar impresora',
    'Poner tus datos fiscales',
    'Abrir la caja',
    'Hacer una venta',
  ])
  await welcome.getByRole('link', { name: 'Poner tus datos fiscales' }).click()
  await press(page, 'Configurar datos fiscales')
  // The last digit is a valid check digit: 2+4+6 is 12, the doubled others give 2+6+1+5, or 14,
  // and 26 needs 4 to reach 30.
  await page.getByRole('dialog').getByLabel('NIF / CIF').fill('B12345674')
  await press(page, 'Guardar datos')
  await page.getByRole('link', { name: 'Siguiente: Crear tu carta' }).waitFor()
  await sql(`insert into apertura_caja (local_id, fondo_caja) values ($1::text::uuid, 100)`, id)
  // Returning to the dashboard counts again without a reload: tax data and opened till make two of
  // five.
  await menu(page).filter({ hasText: 'Dashboard' }).click()
  await see(page, '2/5')
})

test('a page from before an update opens the next section in the new version', async () => {
  const id = await newRestaurant(service)
  const page = await openOffice({ service, browser }, '', { id })
  await see(page, 'Dashboard General')
  // Stands for the state of the server: while true, the old page's script for the menu section
  // answers 404, as it would after an update.
  let isGone = true
  await page.route('**/assets/menu-*.js', route =>
    isGone ? route.fulfill({ status: 404 }) : route.continue(),
  )
  await page.route('**/admin-panel/index*', async route => {
    const answer = await route.fetch()
    // Only a real navigation to the page brings the script back. A plain request for the same
    // address leaves it missing, so the section can open only after the page has been loaded anew.
    isGone = !route.request().isNavigationRequest()
    // Adds a 0 to the version of the main script, so v=abc becomes v=abc0 and the page served
    // differs from the one already open.
    await route.fulfill({ response: answer, body: (await answer.text()).replace(/main\.js\?v=\w+/, '$&0') })
  })
  // One click has to be enough: the page meets the missing script, loads itself anew and still
  // ends up in the section that was asked for.
  await menu(page).filter({ hasText: 'Carta' }).click()
  await see(page, 'Gestión de Productos')
})
