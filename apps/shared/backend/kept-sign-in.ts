/** A sign-in as the browser keeps it between pages. */

export interface User {
  id: string
  /** In lower case; null for staff who signed in with a PIN. */
  email: string | null
  /** What the account said of itself when it was made, and what Google says of it: nombre, telefono, full_name… */
  metadata: Record<string, unknown>
}

export interface SignIn {
  access_token: string
  refresh_token: string
  /** By this device's clock, in seconds. */
  expires_at: number
  user: User | null
}

export interface KeptSignIn extends SignIn {
  /** Copied from the sign-in that other pages share: it gets tokens of its own and leaves theirs alone. */
  copied?: true
}

export function kept(key: string): KeptSignIn | null {
  try {
    const stored = JSON.parse(localStorage.getItem(key) ?? 'null')
    const signIn = stored?.currentSession ?? stored
    return signIn?.access_token ? { expires_at: 0, user: null, ...signIn } : null
  } catch {
    return null
  }
}

/** Without storage the sign-in lasts as long as the page. */
export function keep(key: string, signIn: KeptSignIn) {
  try {
    localStorage.setItem(key, JSON.stringify(signIn))
  } catch {}
}

export function forget(key: string) {
  try {
    localStorage.removeItem(key)
  } catch {}
}

/**
 * A tab that is closed leaves its sign-in behind, and after some years of tabs a till could keep nothing new. The backend
 * has forgotten them after half a year.
 */
export function forgetOldTabs(beginning: string) {
  const longAgo = Date.now() / 1000 - 180 * 86_400
  try {
    for (const key of Object.keys(localStorage)) {
      const ended = key.startsWith(beginning) && kept(key)?.expires_at
      if (ended && ended < longAgo) forget(key)
    }
  } catch {}
}

/** Runs one at a time among all tabs, where the browser can tell; elsewhere the backend bears with two at once. */
export function alone<Result>(name: string, work: () => Promise<Result>): Promise<Result> {
  return globalThis.navigator?.locks ? navigator.locks.request(name, work) : work()
}
