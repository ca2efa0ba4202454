/** A rider at work: the list of deliveries on a small phone, signed in by PIN. */
import type { Browser } from 'playwright-core'
import { enterPin } from './pin.ts'

/** Without `live` the phone hears of news only when it asks. */
export async function signInRider(
  browser: Browser,
  site: string,
  restaurant: string,
  pin: string,
  { live = true } = {},
) {
  const viewport = { width: 360, height: 640 }
  const context = await browser.newContext({ viewport, hasTouch: true, isMobile: true })
  context.setDefaultTimeout(20_000)
  if (!live) await context.routeWebSocket('**/live', feed => feed.close())
  const page = await context.newPage()
  await enterPin(page, `${site}/admin-panel/login?local=${restaurant}`, pin)
  await page.getByRole('button', { name: 'Continuar' }).click()
  return page
}
