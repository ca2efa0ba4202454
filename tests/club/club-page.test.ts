/** The club away from the table: joining with a mailed code, and prizes in an order from home. */
import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { mailedCodes, mails } from '../support/mail.ts'
import { browser, service, sql, startSite } from '../support/site.ts'

startSite()

let restaurant: string
// A category is added for each restaurant that exists at this moment, and its returned id feeds
// the products within the same statement. Arroz is an ordinary dish at 20 with no price in points;
// Flan is the prize, for 100 points. A restaurant that a test opens later gets no menu from this.
beforeAll(async () => {
  restaurant = await open('Casa Paca')
  await sql(`with menu as (insert into categorias (local_id, nombre) select id, 'Platos' from locales returning id, local_id)
    insert into productos (local_id, categoria_id, nombre, precio_base, es_premio, puntos_coste)
    select local_id, id, dish.* from menu, (values ('Arroz', 20, false, null), ('Flan', 4, true, 100)) dish`)
})

/** At any hour at which the tests run. */
async function open(name: string) {
  // The seven day names are folded into one jsonb object, one key per day, each open from 00:00 to
  // 23:59.
  const [{ id }] = await sql<{ id: string }>(`insert into locales (nombre, es_demo, horarios)
    select '${name}', true, jsonb_object_agg(day, '{"inicio": "00:00", "fin": "23:59"}'::jsonb)
    from unnest('{lunes,martes,miercoles,jueves,viernes,sabado,domingo}'::text[]) day returning id`)
  return id
}

/**
 * Each call has a browser context of its own, so the guest starts without any sign-in or order
 * kept from another call.
 */
async function phone(path: string) {
  const context = await browser.newContext({ viewport: { width: 360, height: 640 } })
  context.setDefaultTimeout(20_000)
  const page = await context.newPage()
  await page.goto(service.url + path)
  return page
}

/**
 * A string name also matches as a part: 'Crear cuenta' fits 'Crear cuenta del Club' as well. The
 * match that stands last in the document is clicked.
 */
const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).last().click()
const see = (page: Page, text: string) => page.getByText(text).first().waitFor()

async function enterCode(page: Page) {
  await page.getByLabel('Tu email').fill(' Eva@Casa.es ')
  await press(page, 'Recibir código')
  // the cursor is in it already
  await page.getByLabel('Código').and(page.locator(':focus')).fill('x00000')
  await press(page, 'Verificar')
  await see(page, 'Código incorrecto o expirado')
  // the phone has dropped the page while its guest was reading the mail
  await page.reload()
  // The code field must be back after the reload without a new request, and the mailed code must
  // still work after the wrong try. The last code is taken because one test runs this twice.
  await page.getByLabel('Código').fill((await mailedCodes(service)).at(-1) as string)
  await press(page, 'Verificar')
}

test('a guest joins one restaurant’s club, and is a stranger in another until joining there', async () => {
  const eva = await phone(`/club/${restaurant}/`)
  await enterCode(eva)
  await eva.getByLabel('Tu nombre').fill('Eva')
  await press(eva, 'Unirme al club')
  // A new member starts at 0 and the prize costs 100, so 100 are missing.
  await see(eva, 'Te faltan 100 pts')
  await sql(`update clientes set puntos = 250`)
  await eva.goto(`${service.url}/club/?local_id=${restaurant}`)
  await see(eva, '¡Ya puedes canjearlo!')

  // The sign-in from the first club does not count here: the address and a new code are asked for
  // again.
  await eva.goto(`${service.url}/club/${await open('Otra')}`)
  await enterCode(eva)
  await see(eva, '¡Aún no eres del club!')

  // the same sign-in orders from home
  await eva.goto(`${service.url}/llevar/?local=${restaurant}`)
  await press(eva, /^Añadir Arroz/)
  await press(eva, /Eva/)
  await press(eva, /^Flan/)
  await press(eva, 'Añadir otro')
  // Two Flan use 200 of the 250 points. The remaining 50 do not pay for a third, so the button
  // goes dead; it is polled because that follows the click with some delay.
  await expect.poll(() => eva.getByRole('button', { name: 'Añadir otro' }).isDisabled()).toBe(true)
  await eva.reload()
  // Prizes in the cart have not been paid for yet, so the whole balance still shows after the
  // reload.
  await see(eva, '250 pts')
  await press(eva, 'Ver carrito')
  await see(eva, 'Flan 🎁')
  await press(eva, 'Cerrar')
  await press(eva, /Eva/)
  await press(eva, 'Cerrar sesión')
  await press(eva, 'Ver carrito')
  // Signing out drops the prizes and keeps the paid dishes. Waiting for Arroz comes first, since
  // count() does not wait and would also give 0 for a cart that is not drawn yet.
  await see(eva, 'Arroz')
  expect(await eva.getByText('Flan 🎁').count()).toBe(0)

  // who has only had codes so far gets a password by mail, and comes back with it
  await press(eva, 'Cerrar')
  await press(eva, 'Iniciar sesión')
  await press(eva, 'Crear cuenta del Club')
  await eva.getByLabel('Nombre').fill('Eva')
  await eva.getByLabel('Email').fill('eva@casa.es')
  await eva.getByLabel('Contraseña (mín. 6)').fill('ensaladilla')
  await press(eva, 'Crear cuenta')
  await see(eva, 'Ya hay una cuenta con este email')
  await press(eva, '¿Ya tienes cuenta? Iniciar sesión')
  await press(eva, '¿Olvidaste tu contraseña?')
  await press(eva, 'Enviarme enlace')
  await see(eva, 'Este servicio todavía no envía correos')
  // Although the page says that no mail goes out, its text can be read through mails(), and the
  // link is cut out of the latest one.
  await eva.goto((await mails(service)).at(-1)?.match(/http\S+/)?.[0] as string)
  await eva.getByLabel('Nueva contraseña', { exact: true }).fill('ensaladilla')
  await eva.getByLabel('Confirmar contraseña').fill('ensaladilla')
  await press(eva, 'Guardar nueva contraseña')
  await eva.getByRole('link', { name: 'Volver al restaurante' }).click()
  await press(eva, 'Iniciar sesión')
  await eva.getByLabel('Email').fill('eva@casa.es')
  await eva.getByLabel('Contraseña').fill('ensaladilla')
  await press(eva, 'Iniciar sesión')
  await see(eva, 'Hola Eva')
})

test('a new account gets no balance before its address is confirmed', async () => {
  // The 500 points lie under this address before anybody has an account for it.
  await sql(
    `insert into clientes (local_id, email, nombre, puntos) values ('${restaurant}', 'luis@casa.es', 'Luis', 500)`,
  )
  const luis = await phone(`/llevar/?local=${restaurant}`)
  await press(luis, 'Iniciar sesión')
  await press(luis, 'Crear cuenta del Club')
  for (const [label, typed] of Object.entries({
    Nombre: 'Luis',
    Email: 'luis@casa.es',
    'Contraseña (mín. 6)': '12345',
  }))
    await luis.getByLabel(label).fill(typed)
  await press(luis, 'Crear cuenta')
  await see(luis, 'La contraseña debe tener al menos 6 caracteres')
  // Five characters were refused, six are enough. The other fields keep what was typed.
  await luis.getByLabel('Contraseña (mín. 6)').fill('123456')
  await press(luis, 'Crear cuenta')
  await see(luis, 'Confirma tu correo')
  expect(await luis.getByText('500').count()).toBe(0)
  // Confirms the address directly in the database instead of through the mailed link; the page
  // learns of it when the button is pressed.
  await sql(`update private.accounts set confirmed_at = now() where email = 'luis@casa.es'`)
  await press(luis, 'Ya lo he confirmado')
  await see(luis, '¡Tienes puntos para canjear todo el catálogo!')

  // a sign-in that has ended elsewhere takes its prizes along, and the order can still be paid
  await press(luis, /^Flan/)
  await press(luis, 'Volver')
  // The page still believes it is signed in, and finds out only when it next asks the service.
  await sql(`delete from private.sign_ins`)
  await press(luis, /^Añadir Arroz/)
  await press(luis, 'Ver carrito')
  await press(luis, 'Continuar')
  await luis.getByLabel('Teléfono').fill('600 111 222')
  await press(luis, 'Pagar con tarjeta')
  await see(luis, 'Tu sesión ha terminado. Vuelve a entrar.')
  // The first try ends with the message and without the prize; the second pays for the Arroz that
  // is left, without a sign-in.
  await press(luis, 'Pagar con tarjeta')
  await luis.waitForURL(/tarjeta/)
})
