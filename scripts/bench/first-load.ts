/** What each app brings over the line until its first screen stands, as a device does that has never been there. */
import type { Page } from 'playwright-core'
import { tableToken } from '../../backend/demo/floor.ts'
import { type pins, restaurantId } from '../../backend/demo/restaurant.ts'
import type { Figure } from './figures.ts'
import { openBrowser, openPage, sizes } from './pages.ts'
import { fullHouse } from './restaurant.ts'
import { startService } from './service.ts'

const apps: [path: string, who: keyof typeof pins][] = [
  ['/admin-panel/login', 'master'],
  ['/waiter-panel/', 'waiter'],
  ['/kitchen-panel/', 'kitchen'],
  ['/cashier-panel/', 'cashier'],
  ['/rider-panel/', 'rider'],
  ['/admin-panel/', 'master'],
]

/** Guests open theirs once, on any network: these do not grow. */
const guestPages: [path: string, most: number][] = [
  [`/customer-app/?token=${tableToken('1')}`, 85],
  [`/llevar/?local=${restaurantId}`, 70],
]

export async function measureFirstLoad(): Promise<Figure[]> {
  const service = await startService(await fullHouse())
  const browser = await openBrowser()
  const figures: Figure[] = []
  for (const [path, who] of apps) {
    const page = await openPage(browser, service.url, who)
    const measured = (await transferred(page, service.url + path)) / 1000
    figures.push({ what: `Primera carga de ${path}`, measured, most: 150, unit: 'kB' })
    await page.context().close()
  }
  for (const [path, most] of guestPages) {
    const page = await browser.newPage({ viewport: sizes.handset })
    const measured = (await transferred(page, service.url + path)) / 1000
    figures.push({ what: `Primera carga de ${path.split('?')[0]}`, measured, most, unit: 'kB' })
    await page.context().close()
  }
  await browser.close()
  await service.stop()
  return figures
}

/** The bytes of all that the page has asked for by the time its first screen stands, fonts aside. */
async function transferred(page: Page, address: string) {
  await page.goto('about:blank')
  const network = await page.context().newCDPSession(page)
  await network.send('Network.enable')
  await network.send('Network.clearBrowserCache')
  const asked = new Map<string, number>()
  const arrived = new Map<string, number>()
  network.on(
    'Network.requestWillBeSent',
    ({ requestId, type, wallTime }) => type === 'Font' || asked.set(requestId, wallTime * 1000),
  )
  network.on('Network.loadingFinished', ({ requestId, encodedDataLength }) =>
    arrived.set(requestId, encodedDataLength),
  )
  await page.goto(address, { waitUntil: 'commit' })
  const stands = await page.waitForFunction(
    () =>
      document.querySelector('#app > :not([role=status])') &&
      // what lies further down is read when somebody gets there
      ![...document.querySelectorAll('.skeleton, .loading, [aria-busy=true]')].some(
        waiting => waiting.getBoundingClientRect().top < innerHeight,
      ) &&
      Date.now(),
  )
  const stood = Number(await stands.jsonValue())
  await page.waitForLoadState('networkidle')
  return [...asked].reduce((sum, [request, at]) => sum + (at < stood ? (arrived.get(request) ?? 0) : 0), 0)
}
