/** The restaurant's profile, its brand, and the accounts that may manage it, in a real browser. */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { sizes } from '../support/browser.ts'
import { newRestaurant, openOffice, refuseChanges } from '../support/office.ts'
import { browser, service, sql, startSite } from '../support/site.ts'
import { loseNextAnswer } from '../support/waiter.ts'

startSite()

/**
 * The name must match in full, because "Invitar" and "Invitar Encargado" can stand on one page.
 * The click also waits until the button can be used.
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()
/**
 * A part of the text is enough, in any case of letters, and the first match counts. It waits for
 * the text to be visible, so it also serves to hold a test until the page has answered.
 */
const see = (page: Page, text: string) => page.getByText(text).first().waitFor()

/**
 * Reads the row straight from the database with all rights, so the checks see what is really
 * stored and not what a page claims. An unknown id gives undefined.
 */
const storedOf = async (id: string) => {
  const [row] = await service.ground.db.withAllRights(query =>
    query<Record<string, never>>('select * from locales where id = $1::text::uuid', [id]),
  )
  return row
}

// Both pages load the same profile before either saves. Eva stores a name and an Instagram account
// while Ana's form still holds the old name. Ana's save is first refused, then repeated without
// typing again, and must add her telephone to what Eva stored.
test('two people in the settings at once both keep theirs; what is refused stays typed', async () => {
  const id = await newRestaurant(service)
  // These are the Spanish keys. The page reads them into its fields but saves under address, phone
  // and social, and the check at the end expects both sets: telefono stays "956 1" while phone
  // becomes "956 2".
  const business = { direccion: 'Calle Mayor 3', telefono: '956 1', razon_social: 'Paca S.L.' }
  await sql(
    'update locales set datos_fiscales = $2::text::jsonb where id = $1::text::uuid',
    id,
    JSON.stringify(business),
  )
  const [ana, eva] = await Promise.all(
    [1, 2].map(() => openOffice({ service, browser }, '#settings', { id })),
  )
  // Ana's form must be filled from the stored data before she types, or the late data could
  // replace her "956 2".
  await expect.poll(() => ana.getByLabel('Dirección Comercial').inputValue()).toBe('Calle Mayor 3')
  await ana.getByLabel('Teléfono').fill('956 2')
  await eva.getByLabel('Nombre del Restaurante').fill('Casa Eva')
  await eva.getByLabel('Instagram').fill('@eva')
  await press(eva, 'Actualizar Ficha')
  await see(eva, 'Ficha actualizada ✓')
  await eva.locator('#current-local-name', { hasText: 'Casa Eva' }).waitFor()

  // From here Ana's changes fail until `reconnect` is called. Her second press comes without
  // another fill, so "956 2" reaches the database only if the form kept it.
  const reconnect = await refuseChanges(ana)
  await press(ana, 'Actualizar Ficha')
  await see(ana, 'Error al guardar')
  await see(ana, 'Hay cambios sin guardar.')
  await reconnect()
  await press(ana, 'Actualizar Ficha')
  await see(ana, 'Ficha actualizada ✓')
  // Ana never typed this name. It shows that her form took over Eva's change instead of writing
  // the old name back.
  await expect.poll(() => ana.getByLabel('Nombre del Restaurante').inputValue()).toBe('Casa Eva')
  expect(await storedOf(id)).toMatchObject({
    nombre: 'Casa Eva',
    datos_fiscales: { ...business, address: 'Calle Mayor 3', phone: '956 2', social: { ig: '@eva' } },
    config_impresoras: { ticket_design: { name: 'Casa Eva', address: 'Calle Mayor 3', phone: '956 2' } },
  })
})

/**
 * Draws the picture in the browser, since Node has no canvas of its own. Only a square of 50 by 50
 * pixels is painted, so the corner at 0,0 stays transparent, which `lookAt` checks after the
 * upload.
 */
async function clearPicture(page: Page) {
  const address = await page.evaluate(() => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 1024, height: 512 })
    canvas.getContext('2d')?.fillRect(500, 200, 50, 50)
    return canvas.toDataURL('image/png')
  })
  // A data address reads "data:image/png;base64,…", so the bytes are what follows the comma.
  return Buffer.from(address.split(',')[1], 'base64')
}

/** The picture's size, and how much of it covers what is behind its corner. */
async function lookAt(address: string) {
  const image = Object.assign(new Image(), { src: address })
  // Without waiting for the decoding, the drawing could come out empty, and an empty canvas has a
  // transparent corner too.
  await image.decode()
  const paper = document.createElement('canvas').getContext('2d') as CanvasRenderingContext2D
  paper.drawImage(image, 0, 0)
  // A pixel has four values: red, green, blue and opacity. The one at index 3 is 0 where the
  // picture is fully transparent and 255 where it hides what is behind it.
  return [image.naturalWidth, image.naturalHeight, paper.getImageData(0, 0, 1, 1).data[3]]
}

// Three files go through the same field: one too large, a drawing, and a picture that has to
// shrink. The colour needs no press of the save button, so it is checked apart, first accepted and
// then refused.
test('a logo dresses the page, and a colour does at once, unless it is refused', async () => {
  const id = await newRestaurant(service)
  const page = await openOffice({ service, browser }, '#settings', { id })
  const drawing = '<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"><circle r="9"/></svg>'
  const choose = (name: string, mimeType: string, buffer: Buffer) =>
    page.getByLabel('Elegir el logotipo').setInputFiles({ name, mimeType, buffer })
  // One byte more than 5 MB, 5,242,881 in all, so it is the smallest file that has to be turned
  // away.
  await choose('logo.png', 'image/png', Buffer.alloc(5 * 1024 * 1024 + 1))
  await see(page, 'La imagen es demasiado grande. Máximo 5MB.')
  // The file name has no ending, so the ".svg" of the stored address cannot have been taken from
  // it.
  await choose('logo', 'image/svg+xml', Buffer.from(drawing))
  await press(page, 'Actualizar Ficha')
  await see(page, 'Ficha actualizada ✓')
  const { logo_url } = await storedOf(id)
  expect(logo_url).toMatch(new RegExp(`^/files/regalos/logos/logo_${id}_\\d+\\.svg$`))
  await page.locator(`img[data-brand-logo][src="${logo_url}"]`).waitFor()

  // a picture becomes small, and what is clear in it stays so
  await choose('logo.png', 'image/png', await clearPicture(page))
  await press(page, 'Actualizar Ficha')
  // The message of the first save may still be on the page, so waiting for it would prove nothing.
  // The test waits for the stored address to change from ".svg" to ".png".
  await expect.poll(async () => (await storedOf(id)).logo_url).toMatch(/\.png$/)
  // 1024 by 512 becomes 512 by 256: half of each side, so the proportions stay. The final 0 is the
  // clear corner. The address belongs to the site itself, which lets the page read the pixels; the
  // browser forbids that for pictures of a foreign origin.
  expect(await page.evaluate(lookAt, (await storedOf(id)).logo_url as string)).toEqual([512, 256, 0])

  const colour = page.getByLabel('Color de Marca')
  // Reads the property that is set on the root element itself, not one that comes from a style
  // sheet.
  const worn = () => page.evaluate(() => document.documentElement.style.getPropertyValue('--color-primary'))
  await colour.fill('#aa0000')
  await expect.poll(async () => (await storedOf(id)).color_primario).toBe('#aa0000')
  await expect.poll(worn).toBe('#aa0000')
  // Changes stay refused for the rest of the test, so what the function returns is not needed.
  await refuseChanges(page)
  await colour.fill('#00aa00')
  await see(page, 'Error al guardar')
  // After the refusal both the page and the field must be back at the stored #aa0000, not at the
  // #00aa00 that was just chosen.
  await expect.poll(worn).toBe('#aa0000')
  expect(await colour.inputValue()).toBe('#aa0000')
})

// ---------------------------------------------------------------- accounts

const password = ' croquetas '

/**
 * Gives the body of the answer whatever its status, so a refusal comes back as an object to look
 * into, as with the code "signed_out" below, and does not throw.
 */
async function post(path: string, body: object, token = '') {
  const headers = { 'content-type': 'application/json', authorization: `Bearer ${token}` }
  const reply = await fetch(service.url + path, { method: 'POST', headers, body: JSON.stringify(body) })
  return reply.json()
}

/**
 * Each call makes a context of its own, with separate cookies and storage. That makes every page a
 * different person or device, so one sign-in does not leak into another.
 */
async function newPage(address: string) {
  const context = await browser.newContext({ viewport: sizes.office })
  context.setDefaultTimeout(20_000)
  const page = await context.newPage()
  await page.goto(address)
  return page
}

async function signIn(page: Page, email: string, secret = password) {
  await page.getByLabel('Email').fill(email)
  await page.getByLabel('Contraseña').fill(secret)
  await press(page, 'Iniciar sesión')
}

/** An owner in the own back office, signed in with the account. */
async function openAsOwner(email: string, view: string) {
  const { access_token } = await post('/auth/sign-up', { email, password })
  const made = await post('/functions/create-free-restaurant', { nombre: 'Casa Ana' }, access_token)
  const page = await newPage(`${service.url}/admin-panel/login`)
  await signIn(page, email)
  await see(page, 'Introduce tu PIN de empleado')
  // The PIN is text, so this presses one key of the pad for each character, in order.
  for (const digit of made.pin_maestro) await press(page, digit)
  // The sign-in must have arrived at the office before the view is opened, or the next navigation
  // could cut it short.
  await page.waitForURL('**/index')
  await page.goto(`${service.url}/admin-panel/index${view}`)
  return { page, id: made.id as string }
}

/**
 * Finds the mail by its file name, which must contain both the address and the subject. It looks
 * once and does not wait, so call it after the page has shown that the mail was dealt with. If no
 * file fits, reading "none" fails and stops the test; a mail without a link gives an empty text.
 */
function linkMailedTo(email: string, subject: string) {
  const folder = join(service.ground.settings.dataDir, 'mail')
  const name = readdirSync(folder).find(file => file.includes(email) && file.includes(subject)) ?? 'none'
  return readFileSync(join(folder, name), 'utf8').match(/https?:\S+/)?.[0] ?? ''
}

// One long story with three pages: the owner who invites, the manager who registers, and a third
// where the mail is opened. Later steps build on the earlier ones, up to the loss of the right and
// what remains of it.
test('an invited manager registers, confirms the address and works here, until the right is taken back', async () => {
  const { page: owner, id } = await openAsOwner('ana@casa.es', '#settings/accesos')
  await see(owner, 'No hay encargados asignados a esta sucursal.')
  const invite = async (email: string) => {
    await press(owner, 'Invitar Encargado')
    await owner.getByRole('dialog').getByRole('textbox').fill(email)
    await press(owner, 'Invitar')
  }
  // Set up before the invitation, because it acts on the next matching request. The owner sees an
  // error, presses again with the dialog still open, and must not be told that the address already
  // has access.
  await loseNextAnswer(owner, '**/rest/locales_accesos*')
  await invite(' Eva@casa.es ')
  await see(owner, 'Error: No se pudo añadir al encargado.')
  await press(owner, 'Invitar')
  // the service of the tests has no mail server
  await see(owner, 'no le hemos podido enviar el correo')
  await owner.getByRole('dialog').getByRole('button', { name: 'Cerrar' }).last().click()
  await invite('eva@casa.es')
  await see(owner, 'Error: Este email ya tiene acceso a esta sucursal.')
  await press(owner, 'Cancelar')

  // The mail can be read from the folder although it could not be sent, so the test follows the
  // same link that the invitation holds.
  const manager = await newPage(linkMailedTo('eva@casa.es', 'encargado'))
  await manager.getByLabel('Email').fill('eva@casa.es')
  await manager.getByLabel('Contraseña').fill(password)
  await press(manager, 'Crear cuenta gratis →')
  await see(manager, 'Confirma tu correo')
  // Pressed too early on purpose: the address is not confirmed yet, so the page must keep her out.
  await press(manager, 'Ya lo he confirmado')
  await see(manager, 'Con este correo todavía no puedes entrar.')
  // The link opens in a context without her sign-in, as on another device, and so the password is
  // asked for again.
  const confirming = await newPage(linkMailedTo('eva@casa.es', 'Confirma'))
  await confirming.getByLabel('La contraseña de la cuenta').fill(password)
  await press(confirming, 'Confirmar mi correo')
  await see(confirming, 'Correo confirmado')
  await press(manager, 'Ya lo he confirmado')
  await manager.waitForURL('**/admin-panel/index')
  await manager.locator('#current-local-name', { hasText: 'Casa Ana' }).waitFor()
  // Counting does not wait. The restaurant's name has to be there first, or a zero could just mean
  // that the page was not drawn yet.
  expect(await manager.getByRole('link', { name: 'Configuración', exact: true }).count()).toBe(0)

  await manager.goto(`${service.url}/admin-panel/index#web-buttons`)
  await manager.getByLabel('Texto Llevar').fill('Para llevar')
  await press(manager, 'Guardar Configuración')
  await see(manager, 'Configuracion guardada')
  expect(await storedOf(id)).toMatchObject({ config_web_buttons: { text_llevar: 'Para llevar' } })

  // what she leaves open for herself is named, and goes with her
  await manager.goto(`${service.url}/admin-panel/index#employees`)
  await press(manager, 'Añadir Empleado')
  await manager.getByLabel('Nombre Completo').fill('Segunda Eva')
  await manager.getByText('🏆 Manager').click()
  await manager.getByLabel('PIN de Acceso').fill('4321')
  await press(manager, 'Guardar')
  await see(manager, 'Segunda Eva')
  // Asks the service directly whether the PIN opens the restaurant. It gives the employee while
  // the PIN is valid and an empty list afterwards.
  const enter = () =>
    post('/rest/rpc/rpc_verificar_pin', { p_local_id: id, p_pin: '4321' }, service.ground.tokens.anonKey)
  expect(await enter()).toMatchObject([{ nombre: 'Segunda Eva' }])
  // Her form is open before the right is taken back. The save further down therefore comes from a
  // page that was loaded while she still had access.
  await manager.goto(`${service.url}/admin-panel/index#web-buttons`)
  await manager.getByLabel('Texto Llevar').waitFor()
  await press(owner, 'Eliminar acceso')
  // The employee that she made is ticked beforehand, while the master PIN is offered without a
  // tick. The boxes are polled because their state may arrive after the dialog.
  await expect.poll(() => owner.getByRole('checkbox', { name: 'Segunda Eva' }).isChecked()).toBe(true)
  await expect.poll(() => owner.getByRole('checkbox', { name: 'PIN maestro' }).isChecked()).toBe(false)
  await press(owner, 'Revocar')
  await see(owner, 'Acceso revocado')
  // Revoking with the tick set also ends the PIN 4321, not just the access of her account.
  expect(await enter()).toEqual([])
  await manager.getByLabel('Texto Llevar').fill('Todavía yo')
  await press(manager, 'Guardar Configuración')
  await see(manager, 'Error al guardar')
  // Still the text from before the revocation, so the refusal is real and not only a message on
  // her page.
  expect(await storedOf(id)).toMatchObject({ config_web_buttons: { text_llevar: 'Para llevar' } })
  await manager.getByRole('link', { name: 'Empleados' }).first().click()
  await press(manager, 'Salir')
  await see(manager, 'No se encontraron sucursales')
  // A fresh context shares nothing with her old page, so this is what the account itself leads to
  // now: it exists, but has no restaurant.
  const again = await newPage(`${service.url}/admin-panel/login`)
  await signIn(again, 'eva@casa.es')
  await see(again, 'Aún no tienes una cuenta')
})

// The other way in: the owner copies the link from the dialog. Here the registration leads
// straight into the office, with no step for confirming an address in between.
test('a manager whom no mail reaches gets in by the link that the owner passes on', async () => {
  const { page: owner } = await openAsOwner('nuria@casa.es', '#settings/accesos')
  await press(owner, 'Invitar Encargado')
  await owner.getByRole('dialog').getByRole('textbox').fill('leo@casa.es')
  await press(owner, 'Invitar')
  await see(owner, 'Pásale tú el enlace')
  // The message before must have appeared. The address was typed into a text box of this same
  // dialog, so reading too soon could give the address instead of the link.
  const link = await owner.getByRole('dialog').getByRole('textbox').inputValue()

  const manager = await newPage(link)
  await manager.getByLabel('Email').fill('leo@casa.es')
  await manager.getByLabel('Contraseña').fill(password)
  await press(manager, 'Crear cuenta gratis →')
  await manager.waitForURL('**/admin-panel/index')
  await manager.locator('#current-local-name', { hasText: 'Casa Ana' }).waitFor()
})

test('a new password counts as it was typed, and ends the other sign-ins', async () => {
  const { page, id } = await openAsOwner('olga@casa.es', '#settings/cuenta')
  // A second sign-in beside that of the page. Its token is kept to see whether the new password
  // ends it.
  const { refresh_token } = await post('/auth/sign-in', { email: 'olga@casa.es', password })
  // The new password begins with a space. Repeating it without the space must count as different,
  // and later the sign-in without it must fail.
  await page.getByLabel('Nueva contraseña', { exact: true }).fill(' gazpacho')
  await page.getByLabel('Repetir nueva contraseña').fill('gazpacho')
  await press(page, 'Actualizar contraseña')
  await see(page, 'Las contraseñas no coinciden.')
  await page.getByLabel('Repetir nueva contraseña').fill(' gazpacho')
  await press(page, 'Actualizar contraseña')
  await page.waitForURL('**/admin-panel/login')
  // The page is sent to the login, and the other sign-in can no longer be renewed either.
  expect(await post('/auth/renew', { refresh_token })).toMatchObject({ code: 'signed_out' })
  await signIn(page, 'olga@casa.es', 'gazpacho')
  await see(page, 'Email o contraseña incorrectos.')
  await signIn(page, 'olga@casa.es', ' gazpacho')
  await see(page, 'Entra con tu PIN maestro.')

  // The restaurant's id in the address brings up the choice of another master PIN, now that the
  // account is signed in with the new password.
  await page.goto(`${service.url}/admin-panel/login?pin_maestro=${id}`)
  await see(page, 'Crear otro PIN maestro')
})
