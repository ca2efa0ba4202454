/** Inside the app on phones, whoever signs in with Google comes back by a link. The page kept its table meanwhile. */
import { backendClient } from '../../shared/backend/index.ts'

/** Only a code counts: a link that brought tokens could sign people in as anybody. */
export async function handleAuthDeepLink(url: string) {
  if (!url.includes('code=')) return
  const { error } = await backendClient.auth.exchangeCode(url)
  if (error) console.error('PKCE exchange error:', error)
  else location.reload()
}
