/** The staff's pages in a real browser, and what they ask of the service. */
import type { Browser, BrowserContextOptions, Page, Request } from 'playwright-core'
import { pins, restaurantId } from '../../backend/demo/restaurant.ts'
import { openBrowser, sizes } from '../../tests/support/browser.ts'
import { enterPin } from '../../tests/support/pin.ts'

export { openBrowser, sizes }

/** A page signed in with a PIN, at the app to which that person belongs. */
export async function openPage(
  browser: Browser,
  url: string,
  who: keyof typeof pins,
  options: BrowserContextOptions = {},
) {
  const context = await browser.newContext({ viewport: sizes.tablet, ...options })
  const page = await context.newPage()
  await enterPin(page, `${url}/admin-panel/login?local=${restaurantId}`, pins[who])
  await page.waitForURL(new RegExp(`${url}/[a-z]+-panel/(?!login)`))
  return page
}

/** The orders and tables that the floor and the kitchen ask for through the day. */
export async function recordRequests(url: string) {
  const browser = await openBrowser()
  const waiter = await openPage(browser, url, 'waiter', { viewport: sizes.handset })
  const floor = await askedBy(waiter, () => waiter.waitForRequest(/\/rest\/comandas/))
  const cook = await openPage(browser, url, 'kitchen')
  const kitchen = await askedBy(cook, () => cook.waitForResponse(/\/rest\/comandas/))
  await browser.close()
  return { floor, kitchen }
}

async function askedBy(page: Page, act: () => Promise<unknown>) {
  const asked = new Set<string>()
  const note = (request: Request) => {
    const { pathname, search } = new URL(request.url())
    if (/^\/rest\/(mesas|comandas)$/.test(pathname)) asked.add(pathname + search)
  }
  page.on('request', note)
  await act()
  page.off('request', note)
  return [...asked]
}
