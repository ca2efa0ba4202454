/** The club's member who is signed in here. */
import { backendClient } from '../shared/backend/index.ts'
import { forgetMember } from './cart.ts'
import { _afterAuthLoadCliente } from './club/index.ts'

/** Reads the member's card, whose balances every order changes. Guests can order without the club. */
export async function loadMember() {
  const { data } = await backendClient.auth.getSession()
  if (data?.user) await _afterAuthLoadCliente(data.user).catch(error => console.warn('[club]', error))
  // a sign-in may end in another tab, or while the page is closed
  else forgetMember()
}
