/** The door of the operators' console. */
import { expect, test } from 'vitest'
import { aRestaurant } from '../support/callers.ts'
import { openConsole, operator } from '../support/console.ts'
import { mails } from '../support/mail.ts'
import { newAccount, password } from '../support/office.ts'
import { browser, db, service, startSite } from '../support/site.ts'

startSite({ settings: { OPERATORS: operator } })

test('the first operator comes in by a mailed link, sets a password, and is led to the view of the address', async () => {
  const page = await browser.newPage()
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
  // The view is asked for while signed out; the part after # has to survive the way to the login
  // page.
  await page.goto(`${service.url}/superadmin-panel/#notificaciones`)
  await page.waitForURL('**/superadmin-panel/login#notificaciones')
  // The first press comes without an address and brings a request for one instead of a mail.
  await press('¿No tienes contraseña o la has olvidado?')
  await page.getByText('Introduce tu email arriba para poder enviarte el enlace.').waitFor()
  await page.getByLabel('Email').fill(operator)
  await press('¿No tienes contraseña o la has olvidado?')
  await page.getByText('El enlace está hecho').waitFor()

  // The newest mail is the last one. The pattern takes everything from "http" to the next blank,
  // provided "recovery" is in it.
  const link = (await mails(service)).at(-1)?.match(/http\S+recovery\S+/)?.[0] ?? ''
  await page.goto(link)
  // A label matched in part and without regard to case also finds "Repetir nueva contraseña", so
  // first() picks the upper of the two fields.
  await page.getByLabel('Nueva contraseña', { exact: false }).first().fill(password)
  await page.getByLabel('Repetir nueva contraseña').fill(password)
  await press('Guardar y entrar')
  // The mailed link leads to the Dashboard, not to the notices asked for before it; the view in
  // the address is tried further down, with the password.
  await page.getByRole('heading', { name: 'Dashboard' }).waitFor()
  await press('Cerrar sesión')
  await page.waitForURL('**/superadmin-panel/login')

  // Signed out again, the visitor asks for the view once more. A failed attempt comes in between,
  // and the view must not get lost over it.
  await page.goto(`${service.url}/superadmin-panel/#notificaciones`)
  await page.getByLabel('Email').fill(operator)
  await page.getByLabel('Contraseña').fill('otra')
  await page.getByLabel('Contraseña').press('Enter')
  await page.getByText('Email o contraseña incorrectos.').waitFor()
  // fill replaces what is in the field, so nothing of the wrong password is left in front of the
  // right one.
  await page.getByLabel('Contraseña').fill(password)
  await page.getByLabel('Contraseña').press('Enter')
  await page.getByRole('heading', { name: 'Notificaciones', exact: true }).waitFor()
  // the link was good once
  await page.goto(link)
  await page.getByText('Este enlace ya no vale').waitFor()
})

test('whoever is no operator is told so, and signed out again', async () => {
  const page = await browser.newPage()
  // The account exists and its password is right, so the refusal below is about the role and not
  // about a mistyped login.
  await newAccount(service, 'duena@casa.es')
  await page.goto(`${service.url}/superadmin-panel/login`)
  await page.getByLabel('Email').fill('duena@casa.es')
  await page.getByLabel('Contraseña').fill(password)
  await page.getByRole('button', { name: 'Entrar al Panel' }).click()
  await page.getByText('Acceso denegado: este email no está registrado como Super Admin.').waitFor()
  // localStorage is read once, without retrying: by the time the refusal is on the screen, the
  // token has to be gone already.
  expect(await page.evaluate(() => localStorage.getItem('zantivo-auth-token'))).toBeNull()
  // With no session left, the address of the console itself leads back to the login page.
  await page.goto(`${service.url}/superadmin-panel/`)
  await page.waitForURL('**/superadmin-panel/login')
})

test('whoever signs out of the console is out in all tabs and with every token', async () => {
  const page = await openConsole({ service, browser }, 'restaurantes')
  // Pages of one context share localStorage, so this tab is signed in without a password and goes
  // from the login page to the Dashboard.
  const another = await page.context().newPage()
  await another.goto(`${service.url}/superadmin-panel/login`)
  await another.getByRole('heading', { name: 'Dashboard' }).waitFor()
  // The restaurant is added behind the back of the open console, which needs the reload below to
  // list it.
  await aRestaurant(db)
  await page.reload()
  await page.getByRole('button', { name: 'Entrar', exact: true }).click()
  // The wait for the popup starts before the click; begun afterwards, it could miss the event.
  const [office] = await Promise.all([page.waitForEvent('popup'), page.locator('#zv-confirm-ok').click()])
  await office.getByText('[SUPERADMIN] Casa Paca').waitFor()
  const elsewhere = await openConsole({ service, browser }, 'restaurantes')
  const token = await elsewhere.evaluate(
    () => JSON.parse(localStorage.getItem('zantivo-auth-token') ?? '').access_token,
  )
  // The token is used with a plain fetch, outside of any page. The status therefore tells what the
  // service thinks of it, not whether a tab has forgotten it.
  const whoAmI = () =>
    fetch(`${service.url}/rest/rpc/check_superadmin`, {
      method: 'POST',
      headers: { authorization: `Bearer ${token}` },
    }).then(answer => answer.status)
  // The 200 before signing out gives the 401 after it its meaning: the same call with the same
  // token did work.
  expect(await whoAmI()).toBe(200)

  await page.getByRole('button', { name: 'Cerrar sesión' }).click()
  await page.waitForURL('**/superadmin-panel/login')
  expect(await whoAmI()).toBe(401)
  // Nobody touches this tab or the back office any more; both have to notice the end of the
  // session by themselves.
  await another.waitForURL('**/superadmin-panel/login')
  await office.waitForURL('**/admin-panel/login')
})
