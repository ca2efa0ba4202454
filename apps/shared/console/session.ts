/**
 * The person at a console, as its login has found out. The record is the tab's and only steers the pages: the backend asks at every
 * call who is signed in.
 */
import { backendClient } from '../backend/index.ts'
import { showToast } from '../toast.ts'

export const consoleSession = <Person extends object>(key: string) => {
  function leave() {
    sessionStorage.removeItem(key)
    location.replace('login')
  }

  return {
    person(): Person | null {
      try {
        return JSON.parse(sessionStorage.getItem(key) ?? 'null')
      } catch {
        return null
      }
    },

    /** `ts` is when it was confirmed, in milliseconds. */
    remember: (person: Person) => sessionStorage.setItem(key, JSON.stringify({ ...person, ts: Date.now() })),

    /** Restaurants may be open in other tabs, and whoever comes next must not go on there. */
    async doLogout() {
      const { error } = await backendClient.auth.signOutEverywhere()
      if (error) showToast(`No se ha cerrado la sesión: ${error.message}`, 'error', 6000)
      else leave()
    },

    /** Another tab or device may have signed this one out. */
    leaveWhenSignedOut() {
      const { auth } = backendClient
      async function check() {
        const { data, error } = await auth.getUser()
        if (!data && (!error || error.code === 'signed_out')) leave()
      }
      setInterval(check, 60_000)
      addEventListener('storage', ({ key, newValue }) => {
        if (key === auth.storageKey && newValue === null) check()
      })
    },
  }
}
