/** The landing page is whole without this: it leads on who belongs elsewhere, and greets a device that knows its restaurant. */
import { askForConsent } from '../shared/consent/index.ts'
import { fillScreenAtFirstTouch } from './full-screen.ts'
import { greetRestaurant } from './known-restaurant.ts'
import { showWhenReached } from './reading-on.ts'
import { offerSupport } from './support.ts'

const login = '/admin-panel/login'

// the app on the staff's devices begins with the login, and so does whoever comes back from Google
if (globalThis.zvShell) location.replace(login)
else if (location.hash.includes('access_token=')) location.replace(login + location.hash)
else {
  greetRestaurant()
  fillScreenAtFirstTouch()
  showWhenReached()
  askForConsent()
  offerSupport()
}
