/** The browser of the tests: one that npm installs, started with plain arguments. */
import { existsSync } from 'node:fs'
import { type Browser, chromium } from 'playwright-core'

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
      ],
    })
    // hundreds of pages that pulse and slide would keep a processor busy
    const { newContext } = browser
    browser.newContext = options => newContext.call(browser, { reducedMotion: 'reduce', ...options })
    return browser
  } catch (error) {
    if (tries === 1) throw error
    return openBrowser(tries - 1)
  }
}

/** The sizes at which the apps are used. */
export const sizes = {
  handset: { width: 390, height: 844 },
  tablet: { width: 1024, height: 768 },
  till: { width: 1366, height: 768 },
  office: { width: 1440, height: 900 },
}
