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
