/** The browser of the tests: one that npm installs, started with plain arguments. */
import { existsSync } from 'node:fs'
import { type Browser, type BrowserContext, chromium, type Locator, type Page } from 'playwright-core'

/** Unpacks the browser when it is not there yet, with the system libraries that a bare machine lacks. */
export async function browserPath(): Promise<string> {
  if (process.env.CHROMIUM) return process.env.CHROMIUM
  process.env.AWS_EXECUTION_ENV ??= 'AWS_Lambda_nodejs22.x' // the package brings its libraries along only there
  if (existsSync('/etc/fonts')) process.env.FONTCONFIG_PATH ??= '/etc/fonts'
  const { default: packed } = await import('@sparticuz/chromium')
  return packed.executablePath()
}

/** A browser that falls over while it starts says nothing about the service: another one is started. */
export async function openBrowser(tries = 3): Promise<Browser> {
  try {
    const browser = await chromium.launch({
      executablePath: await browserPath(),
      args: [
        '--disable-gpu',
        '--no-first-run',
        '--disable-background-networking',
        '--disable-component-update',
        '--disable-sync',
        // bells ring for nobody
        '--disable-audio-output',
        // no page of a test lives long enough to get back what it costs to optimise its scripts; those that are measured do
        ...(process.env.VITEST ? ['--js-flags=--no-opt --no-maglev'] : []),
      ],
    })
    const { newContext } = browser
    browser.newContext = async options => {
      // hundreds of pages that pulse and slide would keep a processor busy
      const context = await newContext.call(browser, { reducedMotion: 'reduce', ...options })
      if (process.env.VITEST) context.on('page', lookBeforePressingAgain)
      await closeLinesOffline(context)
      return context
    }
    return browser
  } catch (error) {
    if (tries === 1) throw error
    return openBrowser(tries - 1)
  }
}

/** Milliseconds that a person looks before pressing the same button or place again, and pixels that are the same place. */
const look = 550
const fingertip = 24
/** What was pressed last on each page, and where. */
const hands = new WeakMap<Page, { button: string; x: number; y: number }>()
let isLooking = false

/**
 * Pages take a second press in a hurry for the first one, and tests are always in a hurry. Those of that very press use
 * `page.mouse` and `page.touchscreen`.
 */
function lookBeforePressingAgain(page: Page) {
  if (isLooking) return
  isLooking = true
  // it is the same for all pages
  const locators: Locator = Object.getPrototypeOf(page.locator('html'))
  for (const way of ['click', 'dblclick', 'tap', 'check', 'uncheck'] as const) {
    const press = locators[way]
    locators[way] = async function (options) {
      const box = await this.scrollIntoViewIfNeeded(options)
        .then(() => this.boundingBox())
        .catch(() => null)
      if (box) {
        const hand = { button: String(this), x: box.x + box.width / 2, y: box.y + box.height / 2 }
        const last = hands.get(this.page())
        hands.set(this.page(), hand)
        const isSame = last?.button === hand.button
        const isBack = isSame || (last && Math.hypot(hand.x - last.x, hand.y - last.y) < fingertip)
        // what hears every tap must still be the one that was seen
        const everyTap = this.and(this.page().locator('[data-every-tap], [data-every-tap] *'))
        if (isBack && !(isSame && (await everyTap.count())))
          await new Promise(resolve => setTimeout(resolve, look))
      }
      return press.call(this, options)
    }
  }
}

/**
 * What arrives on an open line while the browser plays being offline keeps its network busy, at times for good, and all
 * later tests wait for their pages in vain. So the lines are closed first.
 */
async function closeLinesOffline(context: BrowserContext) {
  await context.addInitScript(() => {
    const open = new Set<WebSocket>()
    window.WebSocket = class extends WebSocket {
      constructor(...address: ConstructorParameters<typeof WebSocket>) {
        super(...address)
        open.add(this)
        this.addEventListener('close', () => open.delete(this))
      }
    }
    const closeLine = (line: WebSocket) =>
      new Promise(closed => {
        line.addEventListener('close', closed)
        line.close()
      })
    Object.assign(window, { closeLines: () => Promise.all([...open].map(closeLine)) })
  })
  const { setOffline } = context
  context.setOffline = async isOffline => {
    if (isOffline) await Promise.all(context.pages().map(page => page.evaluate('closeLines()')))
    return setOffline.call(context, isOffline)
  }
}

/** The sizes at which the apps are used. */
export const sizes = {
  handset: { width: 390, height: 844 },
  tablet: { width: 1024, height: 768 },
  till: { width: 1366, height: 768 },
  office: { width: 1440, height: 900 },
}
