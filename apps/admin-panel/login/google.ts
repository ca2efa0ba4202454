/** The sign-in with a Google account, in a browser and in the app on phones and tablets. */
import { backendClient } from '../../shared/backend/index.ts'
import { shell } from '../../shared/shell.ts'
import { showToast } from '../../shared/toast.ts'
import { enterAsOwner } from './owner.ts'
import { show } from './state.ts'

export async function signInWithGoogle() {
  const returnTo = shell() ? 'com.zantivo.app://auth' : location.origin + location.pathname
  const openPage = shell() ? openInShell : undefined
  show('loading')
  const { error } = await backendClient.auth.signInWithGoogle({ returnTo, openPage })
  if (error) console.error('[ZV] Google OAuth error:', error)
  // inside the app the page stays, under the one of Google
  if (error || shell()) show('login', { error: error?.message })
}

async function openInShell(url: string) {
  try {
    const browser = shell()?.browser
    if (browser) return await browser.open({ url, presentationStyle: 'popover' })
  } catch (error) {
    console.warn('[ZV] Browser plugin error, fallback:', error)
  }
  open(url, '_system')
}

/** Inside the app the way back from Google is a link that opens the app. It may come before the page is ready. */
export function hearReturningLinks(ready: Promise<unknown>) {
  try {
    shell()?.app?.addListener('appUrlOpen', ({ url }) => ready.then(() => handleAuthDeepLink(url)))
  } catch (error) {
    console.warn('AppPlugin listener unavailable:', error)
  }
}

export async function handleAuthDeepLink(url: string) {
  if (/code=|error=/.test(url)) await comeBackFromGoogle(url)
}

/**
 * Goes on as the account with which somebody comes back from Google; false when they are not signed in. Only a code
 * counts, and only in the tab that left for it: an address that brought tokens could sign people in as anybody.
 */
export async function comeBackFromGoogle(address: string): Promise<boolean> {
  history.replaceState(null, '', location.pathname)
  const { searchParams, hash } = new URL(address)
  // whoever turned back there knows it
  if (hash === '#error=access_denied') return false
  const { data, error } = searchParams.has('code')
    ? await backendClient.auth.exchangeCode(address)
    : { data: null, error: hash }
  if (data?.user?.email) {
    await enterAsOwner(data.user.email)
    return true
  }
  console.error('PKCE exchange error:', error)
  showToast('No se ha podido entrar con Google. Inténtalo de nuevo.', 'error')
  return false
}
