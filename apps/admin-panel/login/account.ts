/** The account that is signed in on this page, if any. */
import { backendClient } from '../../shared/backend/index.ts'
import { forget, kept } from '../../shared/backend/kept-sign-in.ts'
import { sharedKey } from '../../shared/backend/tab-sign-in.ts'

/** The e-mail of the signed-in account; null when nobody is, or only staff with a PIN. */
export const signedInEmail = async () => (await backendClient.auth.getSession()).data?.user?.email ?? null

/** Signs in with a password. Answers what to tell the person when that did not go. */
export async function signIn(email: string, password: string): Promise<string | null> {
  if (!email || !password) return 'Introduce email y contraseña.'
  const { error } = await backendClient.auth.signInWithPassword({ email, password })
  if (!error) return null
  const isWrong = ['invalid_credentials', 'invalid_email'].includes(error.code)
  return isWrong ? 'Email o contraseña incorrectos.' : error.message
}

/**
 * Signs out for good. A tab starts with the sign-in that other pages of this browser share, so that of the same
 * account goes too: it would be back with the next page.
 */
export async function signOut() {
  const email = await signedInEmail()
  if (email && kept(sharedKey)?.user?.email === email) forget(sharedKey)
  backendClient.auth.signOut()
}
