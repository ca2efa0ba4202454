/**
 * `npm run pictures`: takes the pictures of the landing page from the demo restaurant, in the middle of its evening.
 * `npm run pictures -- kitchen` takes only that one.
 */
import { mkdirSync, readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Browser, Page } from 'playwright-core'
import { pins, restaurantId } from '../backend/demo/restaurant.ts'
import type { Service } from '../backend/server/server.ts'
import { openBrowser } from '../tests/support/browser.ts'
import { openDiner } from '../tests/support/diner.ts'
import { enterPin } from '../tests/support/pin.ts'
import { testService } from '../tests/support/service.ts'

const project = join(import.meta.dirname, '..')
const folder = join(project, 'apps/landing/pictures')
const screen = { width: 1120, height: 700 }
const desk = { width: 1280, height: 800 }
const phone = { width: 360, height: 720 }

interface Picture {
  /** In the page's pixels: one file for each, so that a phone loads no more than it shows. */
  widths: number[]
  /** Only this much of the screen, from its upper left corner. */
  part?: { width: number; height: number }
  open(browser: Browser, service: Service): Promise<Page>
}

const pictures: Record<string, Picture> = {
  till: { widths: [400, 720, 1280], open: staffPage(pins.cashier, 'cashier-panel', screen) },
  kitchen: { widths: [400, 720, 1280], open: staffPage(pins.kitchen, 'kitchen-panel', screen) },
  'kitchen-near': {
    widths: [420, 640],
    part: { width: 560, height: 630 },
    open: staffPage(pins.kitchen, 'kitchen-panel', screen),
  },
  office: { widths: [400, 720, 1280], open: staffPage(pins.master, 'admin-panel', desk) },
  waiter: { widths: [270, 420, 540], open: staffPage(pins.waiter, 'waiter-panel', phone) },
  order: { widths: [270, 420, 540], open: orderPad },
  guest: { widths: [270, 420, 540], open: guestPage },
}

const [only] = process.argv.slice(2)
const service = await testService({ demo: 'weeks', pages: true })
const browser = await openBrowser()
mkdirSync(folder, { recursive: true })
for (const [name, picture] of Object.entries(pictures)) if (!only || only === name) await take(name, picture)
await browser.close()
await service.close()

function staffPage(pin: string, app: string, viewport: { width: number; height: number }) {
  return async (browser: Browser, { url }: Service) => {
    const isPhone = viewport === phone
    const context = await browser.newContext({
      viewport,
      hasTouch: true,
      isMobile: isPhone,
      // the figures of a day go by the restaurant's own clock
      timezoneId: app === 'admin-panel' ? 'Europe/Madrid' : whereItIsEvening(),
    })
    const page = await context.newPage()
    await enterPin(page, `${url}/admin-panel/login?local=${restaurantId}`, pin)
    await page.waitForURL(`**/${app}/index`)
    // a till asks for its printer
    if (app === 'cashier-panel') await page.getByRole('button', { name: 'Más tarde', exact: true }).click()
    return page
  }
}

/** The demo's evening begins whenever it is made; the clocks on its screens shall agree with it. */
function whereItIsEvening() {
  const hoursAhead = ((21 - new Date().getUTCHours() + 36) % 24) - 12
  // these zones count the other way
  return `Etc/GMT${hoursAhead > 0 ? '-' : '+'}${Math.abs(hoursAhead)}`
}

async function orderPad(browser: Browser, service: Service) {
  const page = await staffPage(pins.waiter, 'waiter-panel', phone)(browser, service)
  await page.getByText('178.74').click()
  return page
}

/** Guests see their phone's own letters, and this machine may have none that are worth a picture. */
async function guestPage(browser: Browser, service: Service) {
  const page = await openDiner(browser, service, '7')
  await page.setViewportSize(phone)
  const font = readdirSync(join(project, 'dist/assets')).find(file => /^inter-latin-wght.*woff2$/.test(file))
  await page.addStyleTag({
    content: `@font-face { font-family: Phone; src: url(/assets/${font}); font-weight: 100 900 }
      :not(.material-symbols-outlined) { font-family: Phone, sans-serif }`,
  })
  return page
}

async function take(name: string, { widths, part, open }: Picture) {
  const page = await open(browser, service)
  // until pictures and figures are there, and no short message lies over them
  await page.waitForLoadState('networkidle').catch(() => {})
  await page.waitForTimeout(6_000)
  const { width, height } = part ?? (page.viewportSize() as { width: number; height: number })
  const camera = await page.context().newCDPSession(page)
  for (const wanted of widths) {
    const { data } = await camera.send('Page.captureScreenshot', {
      format: 'webp',
      quality: 72,
      clip: { x: 0, y: 0, width, height, scale: wanted / width },
    })
    writeFileSync(join(folder, `${name}-${wanted}.webp`), Buffer.from(data, 'base64'))
  }
  await page.context().close()
}
