/** The browser of the tests: one that npm installs, started with plain arguments. */
import sparticuz from '@sparticuz/chromium'
import { type Browser, chromium } from 'playwright-core'

export async function openBrowser(): Promise<Browser> {
  return chromium.launch({
    executablePath: process.env.CHROMIUM || (await sparticuz.executablePath()),
    args: [
      '--disable-gpu',
      '--no-first-run',
      '--disable-background-networking',
      '--disable-component-update',
      '--disable-sync',
    ],
  })
}

/** The sizes at which the apps are used. */
export const sizes = {
  handset: { width: 390, height: 844 },
  tablet: { width: 1024, height: 768 },
  till: { width: 1366, height: 768 },
  office: { width: 1440, height: 900 },
}
