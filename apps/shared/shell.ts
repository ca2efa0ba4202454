/** The thin app in which the pages run on phones and tablets. In a browser there is none. */

interface Shell {
  /** Links that open the app, such as the return from a Google sign-in. */
  app?: { addListener(event: 'appUrlOpen', hear: (opened: { url: string }) => void): unknown }
  /** A browser inside the app, for the pages of others. */
  browser?: { open(page: { url: string; presentationStyle: 'popover' }): Promise<void> }
}

declare global {
  /** Set by the app before it opens a page. */
  var zvShell: Shell | undefined
}

export const shell = () => globalThis.zvShell ?? null

/** For a sign-in with Google, which leads back to `page`. Inside the app its page lies over this one, which stays. */
export const wayToGoogle = (page = location.pathname) =>
  shell() ? { returnTo: 'com.zantivo.app://auth', openPage: openOver } : { returnTo: location.origin + page }

async function openOver(url: string) {
  try {
    const browser = shell()?.browser
    if (browser) return await browser.open({ url, presentationStyle: 'popover' })
  } catch (error) {
    console.warn('[ZV] Browser plugin error, fallback:', error)
  }
  open(url, '_system')
}

/** Inside the app the way back from Google is a link that opens the app. It may come before the page is ready. */
export function hearReturningLinks(ready: Promise<unknown>, hear: (url: string) => unknown) {
  try {
    shell()?.app?.addListener('appUrlOpen', ({ url }) => ready.then(() => hear(url)))
  } catch (error) {
    console.warn('AppPlugin listener unavailable:', error)
  }
}
