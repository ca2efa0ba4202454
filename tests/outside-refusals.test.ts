/** What people read when a service outside refuses: the one for AI, the one for cards, and the one for maps. */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { restaurantId } from '../backend/demo/restaurant.ts'
import { linkOf, type WebButton } from '../domain/web-buttons.ts'
import { openAiService } from './support/ai-service.ts'
import { sizes } from './support/browser.ts'
import { openCardProvider } from './support/card-provider.ts'
import { mapsKey, playMaps } from './support/maps-service.ts'
import { newRestaurant, openAsOwner, openOffice } from './support/office.ts'
import { browser, service, sql, startSite } from './support/site.ts'
import { openTill } from './support/till.ts'

const cards = await openCardProvider()
const models = await openAiService('google/gemini-2.5-flash', {
  proveedor: 'Pescados Luna',
  fecha: '2027-01-02',
  total: 12,
  lineas: [],
})

startSite({
  demo: true,
  settings: { STRIPE_URL: cards.url, AI_URL: models.url, MAPS_BROWSER_KEY: mapsKey },
})
afterAll(() => {
  cards.close()
  models.close()
})
beforeAll(async () => {
  // open at any hour at which the tests run
  await sql(
    `update locales set horario_reparto = null, horarios_servicios = '{}', horarios = (
       select jsonb_object_agg(day, '{"inicio": "00:00", "fin": "23:59"}'::jsonb)
       from unnest('{lunes,martes,miercoles,jueves,viernes,sabado,domingo}'::text[]) day)
     where id = $1::text::uuid`,
    restaurantId,
  )
})

/**
 * A string matches a part of the name here, in upper or lower case, and the first hit is taken
 * where there are several.
 */
const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).first().click()
const see = (page: Page, text: string | RegExp) => page.getByText(text).first().waitFor()

/**
 * Each shop gets its own browser context, so no cart or address passes from one test to another.
 * What prepare sets up must be there before the page loads, hence its place before goto.
 */
async function openShop(button: WebButton, prepare?: (page: Page) => Promise<unknown>) {
  const context = await browser.newContext({ viewport: sizes.handset })
  context.setDefaultTimeout(20_000)
  const page = await context.newPage()
  await prepare?.(page)
  await page.goto(linkOf(button, service.url, restaurantId))
  return page
}

test('a model that its maker has switched off is named, and the one that is chosen next reads the document', async () => {
  const id = await newRestaurant(service)
  // The stored model differs from the one that the AI service was opened with above, so the first
  // reading has to fail.
  await sql(
    `insert into ai_config (local_id, openrouter_api_key, openrouter_model)
     values ($1::text::uuid, 'sk-or-1', 'google/gemini-2.0-flash-001')`,
    id,
  )
  const office = await openOffice({ service, browser }, '#gestor-digital/subir', { id })
  // A picture of the page itself serves as the upload: a real JPEG without a file kept for it.
  const buffer = await office.screenshot({ type: 'jpeg' })
  await office
    .getByLabel('SUBIR FOTO O PDF')
    .setInputFiles({ name: 'gamba.jpg', mimeType: 'image/jpeg', buffer })
  await see(office, /«google\/gemini-2\.0-flash-001», que quizá ya no exista/)

  // The model is changed on a second page while the first still shows the failed document. Reading
  // again there has to use the new setting without a reload or another upload.
  const settings = await openOffice({ service, browser }, '#ai-config', { id })
  await settings.getByLabel('Modelo').selectOption('Gemini 2.5 Flash')
  await press(settings, /Guardar Configuración/)
  await see(settings, /actualizados con éxito/)
  await press(office, 'Volver a leer')
  // The supplier in the heading comes from the answer given to openAiService, which shows that the
  // document was read.
  await office.getByRole('heading', { name: 'Pescados Luna' }).waitFor()
})

test('a key with which guests could not pay is not stored, and its owner reads why', async () => {
  const id = await newRestaurant(service)
  cards.behaviour.inactive = ['sk_live_nueva']
  const office = await openAsOwner({ service, browser }, '#payments', { id })
  const key = office.getByLabel('Stripe Secret Key')
  // Three ways to be refused: a publishable key, a key whose account cannot charge, and one that
  // the provider does not know. In the last message the key itself is replaced by an ellipsis.
  for (const [typed, reason] of [
    ['pk_live_1', 'Esa es la clave publicable'],
    ['sk_live_nueva', 'Your account cannot currently make live charges'],
    ['sk_live_ajena', 'Invalid API Key provided: …'],
  ]) {
    await key.fill(typed)
    await press(office, 'Guardar Cambios')
    await see(office, reason)
    // The reason is on the page by now, so this looks at the finished message: the key that was
    // typed must not be repeated in it.
    expect(await office.getByText(typed).count()).toBe(0)
  }
  // A select without columns still gives one empty object per row, so the empty list means that
  // none of the three attempts left a secret behind.
  expect(await sql('select from private.secrets where local_id = $1::text::uuid', id)).toEqual([])
  await key.fill('sk_test_1')
  await press(office, 'Guardar Cambios')
  await see(office, 'Integraciones actualizadas con éxito.')
})

test('a guest who cannot pay by card is told, and so is the owner until somebody can', async () => {
  // The key is written straight into the database, since the form would refuse it, as the test
  // before shows. The operator || merges at the top level only: an existing "integraciones" is
  // replaced as a whole.
  const keep = `update locales set config_impresoras = config_impresoras
    || '{"integraciones": {"stripe_key": "sk_live_parada", "stripe_enabled": true}}' where id = $1::text::uuid`
  await sql(keep, restaurantId)
  cards.behaviour.inactive = ['sk_live_parada']
  const guest = await openShop('llevar')
  await press(guest, 'Añadir Croquetas de jamón')
  await press(guest, 'Ver carrito')
  await press(guest, 'Continuar')
  await guest.getByLabel('Nombre').fill('Eva Soler')
  await guest.getByLabel('Teléfono').fill('600 111 222')
  await guest.getByLabel('Email').fill('eva@casa.test')
  await press(guest, 'Pagar con tarjeta')
  await see(guest, 'El restaurante no puede cobrar con tarjeta en este momento. Ya está avisado.')

  const office = await openOffice({ service, browser }, '#payments', { id: restaurantId, pin: '1111' })
  await see(office, 'Tus clientes no pueden pagar con tarjeta.')
  await see(office, /Your account cannot currently make live charges/)
  // From here on the provider accepts the same key: it leaves the inactive ones and joins those
  // that are known. Nothing is changed in the restaurant's own settings.
  cards.behaviour.inactive = []
  cards.behaviour.keys.push('sk_live_parada')
  // The browser answers this address itself, so the guest can arrive there without a network. The
  // route has to stand before the button is pressed.
  await guest.route('https://checkout.stripe.test/**', route => route.fulfill({ body: 'Stripe' }))
  await press(guest, 'Pagar con tarjeta')
  await guest.waitForURL('https://checkout.stripe.test/**')
  // The guest has got through to the card page, so the warning must be gone for the owner. The
  // line about the stored key is awaited first, because a page still loading would show no warning
  // either.
  await office.reload()
  await see(office, 'Hay una clave guardada.')
  expect(await office.getByText('Tus clientes no pueden pagar').count()).toBe(0)
})

test('where the key for maps is refused, deliveries from the web say so, and the till types addresses by hand', async () => {
  // An origin other than that of the service. The last test hands over service.url in its place,
  // and there the search works.
  const elsewhere = 'https://otra.test'
  const guest = await openShop('domicilio', page => playMaps(page, elsewhere, 'gm_authFailure'))
  await see(guest, 'No se pudo cargar el buscador de direcciones. Recarga la página.')
  await guest.getByRole('link', { name: 'Pedir para llevar en su lugar' }).waitFor()

  const till = await openTill(browser, service, restaurantId)
  await playMaps(till.context(), elsewhere)
  await press(till, /Reparto/)
  await press(till, /Nuevo pedido/)
  const street = till.getByRole('textbox', { name: 'Calle y número' })
  // The search field has to be there before the typing starts, so that the failure falls in the
  // middle of it. Keys are pressed one by one for the same reason, and the text must survive the
  // change to a plain field.
  await till.locator('gmp-trial').waitFor()
  await street.pressSequentially('Real 7')
  await see(till, 'No se pudo cargar el buscador de direcciones. Escríbela a mano.')
  // whoever was typing goes on
  await expect.poll(() => street.inputValue()).toBe('Real 7')
})

test('with a key that is good for this site, guests find their street', async () => {
  const guest = await openShop('domicilio', page => playMaps(page, service.url))
  await guest.locator('gmp-trial').waitFor()
  await guest.getByRole('textbox', { name: 'Dirección de entrega' }).fill('Real 7?')
  // An answer about the distance is only possible once the street has been found, so this refusal
  // shows that the search works.
  await see(guest, /no llegamos a esa dirección/)
})
