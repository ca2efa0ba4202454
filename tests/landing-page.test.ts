/** The site's first page, as strangers see it and as a device of a restaurant does. */
import type { BrowserContextOptions } from 'playwright-core'
import { expect, test } from 'vitest'
import { newRestaurant, openOffice } from './support/office.ts'
import { browser, service, startSite } from './support/site.ts'

startSite()

/**
 * Each call makes a context of its own, so no storage or cookies of another visit are there.
 * `address` is joined to `service.url` as it stands and must begin with a slash.
 */
async function visit(options: BrowserContextOptions = {}, address = '/') {
  const page = await (await browser.newContext(options)).newPage()
  await page.goto(service.url + address)
  return page
}

test('without scripts it is whole: its texts are seen, and its links lead somewhere', async () => {
  const page = await visit({ javaScriptEnabled: false, viewport: { width: 360, height: 640 } })
  // Playwright can still evaluate here although the page's own scripts are off. A heading that
  // waited for a script to fade it in would keep an opacity below 1.
  for (const section of await page.locator('h1, h2, [data-fade]').all())
    expect(await section.evaluate(element => getComputedStyle(element).opacity)).toBe('1')
  // The `href` property gives the whole address even where the attribute is relative, so `fetch`
  // and `new URL` can take it without a base.
  const addresses = await page
    .locator('a')
    .evaluateAll(links => links.map(link => (link as HTMLAnchorElement).href))
  // The fragment goes before the `Set` is made, so links to `/#a` and `/#b` cost one request.
  for (const address of new Set(addresses.map(address => address.replace(/#.*/, ''))))
    expect((await fetch(address)).status, address).toBe(200)
  // A hash such as `#a` keeps its sign and so serves as the selector of an id. Exactly one element
  // must bear it, as a missing or doubled id fails.
  for (const section of new Set(addresses.map(address => new URL(address).hash).filter(Boolean)))
    expect(await page.locator(section).count(), section).toBe(1)
  // The width equals the viewport's 360 as long as nothing sticks out sideways.
  expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(360)
})

test('nobody is led to Google where it is not set up', async () => {
  const page = await visit({}, '/admin-panel/login')
  // `count()` does not wait, so a text of the finished page is awaited first; on a page still
  // empty the zero would prove nothing.
  await page.getByText('¿No tienes cuenta?').waitFor()
  expect(await page.getByText('Google').count()).toBe(0)
})

test('a device that has worked for a restaurant is led back to it, until it is signed out', async () => {
  const office = await openOffice({ service, browser }, '', {
    id: await newRestaurant(service, 'Casa <b>Paca</b>'),
  })
  // The name holds markup on purpose: it is found only if the page shows the tags as letters
  // instead of turning them into bold type.
  await office.getByText('Casa <b>Paca</b>').first().waitFor()
  await office.goto(service.url)
  await office.getByRole('link', { name: 'Acceder a Casa <b>Paca</b> →' }).waitFor()
  await office.getByRole('link', { name: 'Ir al Panel' }).click()
  await office.waitForURL('**/admin-panel/index')
  await office.getByRole('button', { name: 'Cerrar Sesión', exact: true }).click()
  await office.getByRole('dialog').getByRole('button', { name: 'Cerrar sesión' }).click()
  await office.waitForURL('**/admin-panel/login')
  await office.goto(service.url)
  await office.getByRole('link', { name: 'Crear cuenta gratis' }).first().waitFor()
})

test('what stands in its place in the browser and is no restaurant changes nothing', async () => {
  const page = await visit()
  // In order: broken JSON, JSON without an object, a bare number, an empty name, and a name that
  // is no text.
  for (const value of ['{', 'null', '7', '{"nombre":""}', '{"nombre":{}}']) {
    await page.evaluate(text => localStorage.setItem('currentLocal', text), value)
    await page.reload()
    expect(await page.locator('#auth-nav-container').innerText(), value).toContain('Iniciar sesión')
  }
})

test('a sign-in that comes back here reaches the login with its tokens, and the app on a device the login', async () => {
  const page = await (await browser.newContext()).newPage()
  // An empty answer stands for the login, so no script there can change the address before it is
  // compared.
  await page.route('**/admin-panel/login', route => route.fulfill({ body: '' }))
  await page.goto(`${service.url}/#access_token=a&refresh_token=b`)
  await page.waitForURL('**/admin-panel/login#access_token=a&refresh_token=b')
  // Init scripts run before the page's own at each later load, so `zvShell` is already there when
  // the first page starts.
  await page.addInitScript(() => Object.assign(globalThis, { zvShell: {} }))
  await page.goto(service.url)
  await page.waitForURL('**/admin-panel/login')
})

test.each([
  ['a phone fills its screen at the first touch', { isMobile: true, hasTouch: true, userAgent: 'Mobile' }, 1],
  ['a computer never does', {}, 0],
])('%s', async (_what, device, asked) => {
  const page = await (await browser.newContext(device)).newPage()
  await page.addInitScript(() => {
    // Each call leaves one exclamation mark in the title and is then refused. Two clicks follow,
    // so the 1 for a phone means that the second touch does not ask again, even after a refusal.
    Element.prototype.requestFullscreen = () => {
      document.title += '!'
      return Promise.reject()
    }
  })
  await page.goto(service.url)
  await page.locator('h1').click()
  await page.locator('h1').click()
  expect((await page.title()).split('!').length - 1).toBe(asked)
})
