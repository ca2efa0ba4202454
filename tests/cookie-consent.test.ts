/** What the public pages keep in a visitor's browser, and ask of the analytics provider. */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { testService } from './support/service.ts'
import { browser, service, startSite } from './support/site.ts'

const provider = 'https://analytics.test/tag.js'

startSite({ settings: { ANALYTICS_ID: 'G-1', ANALYTICS_URL: provider } })

/**
 * Each visitor has a new context with empty storage. The route is set before the first page opens,
 * so no request for the tag gets past it, and the star lets the query with the id match too. The
 * returned list goes on growing with later pages of the same visitor.
 */
async function visit(url = service.url) {
  const context = await browser.newContext()
  context.setDefaultTimeout(20_000)
  const page = await context.newPage()
  const loaded: string[] = []
  await context.route(`${provider}*`, route => {
    loaded.push(route.request().url())
    return route.fulfill({ contentType: 'text/javascript', body: '' })
  })
  // Waiting for a quiet network gives an empty list its meaning: a tag that was going to load
  // would have been asked for by then.
  await page.goto(url, { waitUntil: 'networkidle' })
  return { page, loaded }
}

const banner = (page: Page) => page.getByRole('dialog', { name: 'Aviso de cookies' })
const preferences = (page: Page) => page.getByRole('dialog', { name: 'Preferencias de cookies' })
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()
/**
 * Gives null as long as no answer is kept.
 */
const stored = (page: Page) =>
  page.evaluate(() => JSON.parse(localStorage.getItem('zv_cookie_consent_v1') ?? 'null'))

/** What the tag has been told last about each kind of storage. */
const allowed = (page: Page) =>
  page.evaluate(() => {
    // Consent entries have the form command, action, kinds. They are merged in order, so a later
    // one overrides only the kinds it names: analytics granted first and denied later counts as
    // denied.
    const told = (globalThis.dataLayer as unknown[][]).filter(([command]) => command === 'consent')
    const kinds = Object.assign({}, ...told.map(([, , kinds]) => kinds)) as Record<string, string>
    return Object.keys(kinds).filter(kind => kinds[kind] === 'granted')
  })

test('before an answer nothing is loaded or kept; a refusal is kept, and is all that is', async () => {
  const { page, loaded } = await visit()
  await banner(page).waitFor()
  expect(await page.evaluate(() => [localStorage.length, document.cookie])).toEqual([0, ''])
  // Even the necessary kind counts as not agreed to before there is an answer.
  expect(await page.evaluate(() => window.ZVCookies.hasConsent('necessary'))).toBe(false)
  await press(page, 'Rechazar')
  await banner(page).waitFor({ state: 'hidden' })
  expect(await stored(page)).toMatchObject({ necessary: true, analytics: false, marketing: false })
  await page.goto(`${service.url}/cookies`, { waitUntil: 'networkidle' })
  expect(await banner(page).isVisible()).toBe(false)
  // Checked after the second page, so it covers the time before the refusal and the page opened
  // with it.
  expect(loaded).toEqual([])
})

test('the tag comes with the first yes, and follows each later answer', async () => {
  const { page, loaded } = await visit()
  await press(page, 'Aceptar todas')
  await expect.poll(() => loaded).toEqual([`${provider}?id=G-1`])
  expect(await allowed(page)).toHaveLength(4)
  await press(page, 'Preferencias de cookies')
  // One of the four granted kinds goes, and the three for advertising stay.
  await preferences(page).getByRole('switch', { name: 'Analíticas' }).uncheck()
  await press(page, 'Guardar selección')
  expect(await allowed(page)).toEqual(['ad_storage', 'ad_user_data', 'ad_personalization'])
  await page.goto(`${service.url}/privacidad`)
  // The new page asks for the tag a second time and starts with a new dataLayer, so the kept
  // answer must be told to it again.
  await expect.poll(() => loaded.length).toBe(2)
  expect(await allowed(page)).toEqual(['ad_storage', 'ad_user_data', 'ad_personalization'])
})

test('a click beside the preferences answers nothing, and what cannot be read is no answer', async () => {
  const { page } = await visit()
  await press(page, 'Configurar')
  // Switches that a visitor cannot change are left out; the others must start switched off.
  for (const choice of await preferences(page).getByRole('switch').and(page.locator(':enabled')).all())
    expect(await choice.isChecked()).toBe(false)
  await page.mouse.click(5, 5)
  await preferences(page).waitFor({ state: 'hidden' })
  expect(await banner(page).isVisible()).toBe(true)
  // The first is not JSON at all; the other two parse, but to a number and to an empty list, which
  // hold no choices. The banner has to return for each.
  for (const value of ['{', '7', '[]']) {
    await page.evaluate(text => localStorage.setItem('zv_cookie_consent_v1', text), value)
    await page.reload()
    await banner(page).waitFor()
  }
})

test('without a measurement id nobody is asked', async () => {
  // A second service without the analytics settings, closed even when an expectation fails.
  const unmeasured = await testService({ pages: true })
  try {
    const { page } = await visit(`${unmeasured.url}/cookies`)
    expect(await page.locator('#zv-cookie-banner').count()).toBe(0)
    expect(await page.getByRole('button', { name: /cookies/ }).count()).toBe(0)
  } finally {
    await unmeasured.close()
  }
})
