/** The sign-in with a Google account, in a browser and in the app on phones and tablets. */
import { backendClient } from '../../shared/backend/index.ts'
import { shell, wayToGoogle } from '../../shared/shell.ts'
import { showToast } from '../../shared/toast.ts'
import { enterAsOwner } from './owner.ts'
import { show } from './state.ts'

export async function signInWithGoogle() {
  show('loading')
  const { error } = await backendClient.auth.signInWithGoogle(wayToGoogle())
  if (error) console.error('[ZV] Google OAuth error:', error)
  // inside the app the page stays, under the one of Google
  if (error || shell()) show('login', { error: error?.message })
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
