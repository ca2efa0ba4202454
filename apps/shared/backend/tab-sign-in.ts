/** Each browser tab has a sign-in of its own, and tabs that share one keep in step. */
import { shell } from '../shell.ts'
import type { Auth } from './auth.ts'
import { forgetOldTabs, keep, kept } from './kept-sign-in.ts'

/** Where pages without a sign-in of their own tab keep theirs. */
export const sharedKey = 'zantivo-auth-token'

/** Where the club's members keep theirs, whoever else works in this browser: on its own page, and where they order from home. */
export const membersKey = 'zantivo-club-token'

/**
 * Where this tab keeps its sign-in. A tab without one starts with the sign-in that other pages share,
 * unless `copyShared` is false.
 */
export function _zvAuthOpts({ copyShared = true } = {}) {
  forgetOldTabs('zantivo-auth-')
  const storageKey = `zantivo-auth-${tabId()}${shell() ? '-native' : ''}`
  const shared = copyShared && !kept(storageKey) && kept(sharedKey)
  if (shared) keep(storageKey, { ...shared, copied: true })
  return { storageKey }
}

/** Session storage goes along into tabs that are opened from this one; such tabs share the sign-in. */
function tabId() {
  try {
    const known = sessionStorage.getItem('zv_tab_id')
    if (known) return known
    const made =
      globalThis.crypto?.randomUUID?.() ?? `t${Date.now()}-${Math.random().toString(36).slice(2, 10)}`
    sessionStorage.setItem('zv_tab_id', made)
    return made
  } catch {
    return 'default'
  }
}

interface Client {
  auth: Auth
  /** Set once the client keeps in step with other tabs. */
  __zvAuthSyncInstalled?: boolean
}

/** Takes over the tokens that another tab with the same sign-in has renewed, without asking the backend. */
export function __zvInstallAuthSync(client: Client) {
  if (client.__zvAuthSyncInstalled) return
  client.__zvAuthSyncInstalled = true
  const { auth } = client
  let running = false
  addEventListener('storage', async event => {
    // another tab's sign-out leaves this one signed in
    if (event.key !== auth.storageKey || event.newValue === null || running) return
    running = true
    try {
      const theirs = kept(auth.storageKey)
      const { data: mine } = await auth.getSession()
      if (!theirs?.refresh_token || theirs.access_token === mine?.access_token) return
      // somebody else has signed in there: this page goes on as who it was
      if (theirs.user && mine?.user && theirs.user.id !== mine.user.id) return
      await auth.setSession(theirs)
    } catch (error) {
      console.warn('[zv-auth-sync] error sincronizando sesión:', error)
    } finally {
      running = false
    }
  })
}
