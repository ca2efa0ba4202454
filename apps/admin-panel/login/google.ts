/** The sign-in with a Google account, in a browser and in the app on phones and tablets. */
import { backendClient } from '../../shared/backend/index.ts'
import type { BackendError } from '../../shared/backend/request.ts'
import { shell } from '../../shared/shell.ts'
import { showToast } from '../../shared/toast.ts'
import { signedInEmail } from './account.ts'
import { enterAsOwner } from './owner.ts'
import { show } from './state.ts'

export async function signInWithGoogle() {
  const returnTo = shell() ? 'com.zantivo.app://auth' : location.origin + location.pathname
  const openPage = shell() ? openInShell : undefined
  const { error } = await backendClient.auth.signInWithGoogle({ returnTo, openPage })
  if (!error) return
  console.error('[ZV] Google OAuth error:', error)
  showToast(error.message, 'error')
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
  if (!/access_token|code=|error=/.test(url)) return
  if (url.includes('#')) await takeTokens(url.slice(url.indexOf('#')))
  else if (url.includes('?')) await takeCode(url)
}

/** Signs in with the tokens of an address fragment, then goes on as its account. */
export async function takeTokens(fragment: string) {
  const given = new URLSearchParams(fragment.slice(1))
  const access_token = given.get('access_token')
  if (!access_token) return
  const refresh_token = given.get('refresh_token') ?? ''
  const { error } = await backendClient.auth.setSession({ access_token, refresh_token })
  if (error) return turnBack('setSession error:', error)
  await goOn(await signedInEmail())
}

/** Exchanges the code of a return address for a sign-in, then goes on as its account. */
export async function takeCode(address: string) {
  const { data, error } = await backendClient.auth.exchangeCode(address)
  if (error) return turnBack('PKCE exchange error:', error)
  await goOn(data.user?.email)
}

async function goOn(email: string | null | undefined) {
  if (!email) return
  history.replaceState(null, '', location.pathname)
  await enterAsOwner(email)
}

function turnBack(where: string, error: BackendError) {
  console.error(where, error)
  show('login', { error: 'No se ha podido entrar con Google. Inténtalo de nuevo.' })
}
