/** The door of every staff app: owners sign in by e-mail or with Google, staff by PIN on a restaurant's device. */
import '../../shared/no-tap-zoom.ts'
import { connectBackend } from '../../shared/backend/index.ts'
import { _zvAuthOpts } from '../../shared/backend/tab-sign-in.ts'
import { endDemo } from '../../shared/demo/tab.ts'
import { afterDrawing, startDrawing } from '../../shared/draw.ts'
import { publish } from '../../shared/handlers.ts'
import { addressOf } from '../../shared/panels.ts'
import { canKeep } from '../../shared/phone-memory.ts'
import { rememberedRestaurant, session } from '../../shared/session.ts'
import { hearReturningLinks } from '../../shared/shell.ts'
import { signedInEmail, signOut } from './account.ts'
import { comeBackFromGoogle, handleAuthDeepLink } from './google.ts'
import { isGone } from './login.ts'
import { enterAsOwner } from './owner.ts'
import { checkPin, enterAs, openPinPadOf } from './pin-pad.ts'
import { page, show, tellTrouble } from './state.ts'
import { focusNewScreen, view } from './view.ts'
import { waitingRestaurant } from './waiting-restaurant.ts'

endDemo()
// the client takes a sign-in out of the address, so the address is kept as it was
const address = new URL(location.href)
const connected = connectBackend(_zvAuthOpts())
hearReturningLinks(connected, handleAuthDeepLink)
publish({ handleAuthDeepLink, checkPin, startStaffSession: enterAs })
startDrawing(view)
afterDrawing(focusNewScreen)
connected.then(start)

// coming back with the browser's button must not find the form or the pad as it was left
addEventListener('pageshow', event => event.persisted && location.reload())

async function start() {
  if (!canKeep())
    return tellTrouble('Este navegador no guarda nada', [
      'Así no puede recordar quién entra. Permite las cookies y los datos de este sitio en sus ajustes, o libera espacio en el dispositivo.',
    ])
  if (sessionStorage.getItem('zv_logout') === '1') return finishLogout()
  if (address.searchParams.get('force_reauth') === '1') {
    forget('admin_local_id', 'zv_device_local_id')
    cleanAddress()
    return show('login')
  }
  // somebody who is in with a PIN wants more than one restaurant; the device stays with its own
  if (address.searchParams.has('cuenta')) {
    page.employeesOf = localStorage.getItem('zv_device_local_id') || rememberedRestaurant()
    cleanAddress()
    return show('login')
  }
  // before the restaurant of the device, whose PIN pad would stand in the owner's way
  const fromGoogle = address.searchParams.has('code') || address.hash.startsWith('#error=')
  if (fromGoogle && (await comeBackFromGoogle(address.href))) return
  const email = await signedInEmail()
  page.invitation = address.searchParams.get('encargado')
  page.handedRight = address.searchParams.get('acceso')
  if ((waitingRestaurant() || page.invitation) && email) return enterAsOwner(email)
  if (page.invitation) return show('register')
  // it is made by whoever signs in now, whichever restaurant this browser has known
  if (waitingRestaurant() && !address.searchParams.has('local')) return show('login')
  // the back office leads here for another master PIN
  const pinOf = address.searchParams.get('pin_maestro')
  if (pinOf && (await openPinPadOf(pinOf)) === 'open') return show('lost-pin')
  bindDevice()
  if (await openRestaurantOfDevice(email)) return
  if (email && session()) location.assign(addressOf('admin-panel'))
  else if (email) await enterAsOwner(email)
  else show('login')
}

/** The back office has asked for a full sign-out. */
async function finishLogout() {
  await signOut()
  forget('zv_device_local_id', 'admin_local_id', 'admin_local_name', 'currentLocal')
  // the tab keeps its name, under which the next sign-in is stored and found again by the app
  const tab = sessionStorage.getItem('zv_tab_id')
  sessionStorage.clear()
  if (tab) sessionStorage.setItem('zv_tab_id', tab)
  show('login')
}

/** The link that employees get ties their device to the restaurant. */
function bindDevice() {
  const restaurant = address.searchParams.get('local')
  if (!restaurant) return
  localStorage.setItem('zv_device_local_id', restaurant)
  cleanAddress()
}

/** Shows the PIN pad, or on a device that no owner has used, the way to it; false when the page has to go on. */
async function openRestaurantOfDevice(email: string | null) {
  const bound = localStorage.getItem('zv_device_local_id')
  const chosen = rememberedRestaurant()
  if (bound && !chosen && !email) {
    page.employeesOf = bound
    show('login')
    return true
  }
  const restaurant = bound || chosen
  const found = restaurant && (await openPinPadOf(restaurant))
  if (found !== 'missing' || email) return found === 'open'
  show('login', { error: isGone() })
  return true
}

function forget(...keys: string[]) {
  for (const key of keys) localStorage.removeItem(key)
}
const cleanAddress = () => history.replaceState(null, '', location.pathname)
