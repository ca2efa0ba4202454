/**
 * Who looks at a console, as its login has found out. The record is the tab's and only steers the pages: the backend asks at every
 * call who is signed in.
 */
import { backendClient } from '../backend/index.ts'

export const consoleSession = <Person extends object>(key: string) => ({
  person(): Person | null {
    try {
      return JSON.parse(sessionStorage.getItem(key) ?? 'null')
    } catch {
      return null
    }
  },

  /** `ts` is when it was confirmed, in milliseconds. */
  remember: (person: Person) => sessionStorage.setItem(key, JSON.stringify({ ...person, ts: Date.now() })),

  async doLogout() {
    sessionStorage.removeItem(key)
    await backendClient.auth.signOut()
    location.replace('login')
  },
})
