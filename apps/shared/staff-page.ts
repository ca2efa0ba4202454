/**
 * The start of every staff page: `const session = await openStaffPage()`. A tab without a session leaves for the
 * staff login; the others get the page's backend client, the session pill and the restaurant's brand.
 */
import './demo/keep-to-tab.ts'
import './confirm.ts'
import './no-tap-zoom.ts'
import { cleanUpChannels } from './backend/clean-channels.ts'
import { backendClient, connectBackend } from './backend/index.ts'
import { __zvInstallAuthSync, _zvAuthOpts } from './backend/tab-sign-in.ts'
import { wearBrand } from './brand.ts'
import { endDemo, isDemoTab } from './demo/tab.ts'
import { impersonate, impersonationWanted } from './impersonation.ts'
import { followNotices } from './notices.ts'
import { tellWhySentHere } from './own-panel.ts'
import { followRestaurant } from './restaurant-news.ts'
import { rememberRestaurant, type StaffSession, session } from './session.ts'
import { showSessionPill } from './session-pill.ts'

/** `branded: false` leaves the page in the product's own look. */
export async function openStaffPage({ branded = true } = {}): Promise<StaffSession> {
  if (!session() && !impersonationWanted()) return leave()
  Object.assign(globalThis, { backendClient: await connectBackend(_zvAuthOpts()) })
  __zvInstallAuthSync(backendClient)
  cleanUpChannels()
  await impersonate()

  const now = session()
  if (!now || !(await isSignedIn())) return leave()
  if (now.local_id && localStorage.getItem('current_local_id') !== now.local_id) {
    rememberRestaurant(now.local_id)
    localStorage.removeItem('zv_brand_cache')
  }
  showSessionPill(now)
  if (branded) wearBrand()
  if (now.local_id) followRestaurant(now.local_id)
  if (now.local_id && !now.impersonating && !isDemoTab()) followNotices(now.local_id)
  leaveWhenSignedOut()
  tellWhySentHere()
  if (isDemoTab()) import('./demo/bar.ts').then(({ showDemoBar }) => showDemoBar())
  return now
}

/** A sign-in ends when the person leaves the team or the master PIN is changed; the next request then hears of it. */
async function leaveWhenSignedOut() {
  const { error } = await backendClient.auth.getUser()
  if (error?.code === 'signed_out') await backendClient.auth.signOut()
  const check = async () => (await isSignedIn()) || leave()
  check()
  setInterval(check, 5000)
}

/**
 * Whether the sign-in is that of the session. A tab that was opened from this one shares its sign-in, and somebody else
 * may have entered there since.
 */
async function isSignedIn() {
  const { data: signIn } = await backendClient.auth.getSession()
  const now = session()
  if (!signIn || !now) return false
  const { user } = signIn
  return !user || user.id === (now.employee_id ?? (user.email ? user.id : now.local_id))
}

/** The page ends here, so its own start must not go on. Whoever was at work reads on the PIN pad why. */
function leave() {
  if (isDemoTab()) {
    endDemo()
    location.replace('/demo#terminada')
    return new Promise<never>(() => {})
  }
  if (session()) sessionStorage.setItem('zv_signed_out', '1')
  // a link to a view leads there after the sign-in; so do pages that nobody's sign-in opens by itself
  const isLink = location.hash || /^\/(admin-panel|dashboard|procurement-panel)\//.test(location.pathname)
  sessionStorage.setItem('zv_link', isLink ? location.pathname + location.hash : '')
  sessionStorage.removeItem('zv_session')
  location.replace('/admin-panel/login')
  return new Promise<never>(() => {})
}
