/** Who is signed in on this page, and all that people do about it: sign in and out, prove an address, set a password. */
import { exchangeCode, leaveForGoogle, takeFromAddress } from './address-sign-in.ts'
import { call, enter, expiryOf, hold, holdKept, letGo, renew, secondsLeft, tokenOf } from './held-sign-in.ts'
import { forget, kept, type SignIn, type User } from './kept-sign-in.ts'
import type { Answered, BackendSettings } from './request.ts'

export interface Mailed {
  /** False when the service has no mail server and only keeps its mails. */
  enviado: boolean
  /** One was sent a moment ago, or enough of them in the last hour: the newest one holds. */
  ya_estaba?: true
}

interface Credentials {
  email: string
  password: string
  /** Where the mail that asks to confirm the address leads back to, or else to the start of the site. */
  returnTo?: string
}

export type Auth = ReturnType<typeof openAuth>

/** Tabs with the same key share the sign-in. */
export function openAuth(settings: BackendSettings, storageKey: string) {
  const held = holdKept(settings, storageKey)
  const started = takeFromAddress(held)

  /** Waits for the sign-in that the address brings, and for a new token where the old one has run out. */
  async function ready() {
    const untried = await started
    if (held.signIn && secondsLeft(held.signIn) < 10) await renew(held)
    return untried
  }

  const readUser = () => call<User>(held, 'user', undefined, { method: 'GET' })

  return {
    storageKey,

    /** The sign-in of this page, or null. An error says that a mailed link could not be tried. */
    async getSession(): Promise<Answered<SignIn | null>> {
      const untried = await ready()
      const { signIn } = held
      if (untried && !signIn) return { data: null, error: untried }
      if (signIn && !signIn.user) {
        const { data: user } = await readUser()
        if (user && held.signIn === signIn) hold(held, { ...signIn, user })
      }
      return { data: held.signIn, error: null }
    },

    /** The signed-in person as the backend knows them now, or null. */
    async getUser(): Promise<Answered<User | null>> {
      await ready()
      return held.signIn ? readUser() : { data: null, error: null }
    },

    /** The token for a request; the anonymous key when nobody is signed in. */
    async accessToken(): Promise<string> {
      await ready()
      return tokenOf(held)
    },

    renew: () => renew(held),

    signInWithPassword: ({ returnTo, ...given }: Credentials) =>
      enter(held, 'sign-in', { ...given, return_to: returnTo }),

    /** `metadata` stays with the account, such as { nombre, telefono }. The new account is signed in at once. */
    signUp: ({ returnTo, ...given }: Credentials & { metadata?: Record<string, unknown> }) =>
      enter(held, 'sign-up', { ...given, return_to: returnTo }),

    /** Leaves for Google; the way back brings a code to `returnTo`. */
    signInWithGoogle: (leaving: Parameters<typeof leaveForGoogle>[1]) => leaveForGoogle(held, leaving),

    exchangeCode: (address: string) => exchangeCode(held, address),

    /** Takes on tokens made elsewhere. Without an access token the renewal token is spent for a new pair. */
    async setSession(given: { access_token?: string; refresh_token: string }): Promise<Answered<SignIn>> {
      const { access_token, refresh_token } = given
      if (!access_token) return enter(held, 'renew', { refresh_token })
      const known = [kept(storageKey), held.signIn].find(signIn => signIn?.access_token === access_token)
      const signIn = known ?? { access_token, refresh_token, expires_at: expiryOf(access_token), user: null }
      hold(held, signIn)
      return { data: signIn, error: null }
    },

    /**
     * Mails a code of six digits with which the address signs in; a new address gets its account with it. The mail is in the name of the
     * restaurant whose club it is for.
     */
    sendCode: (email: string, local_id?: string) => call<Mailed>(held, 'send-code', { email, local_id }),

    verifyCode: ({ email, code }: { email: string; code: string }) =>
      enter(held, 'verify', { type: 'email', email, token: code }),

    /** Mails a link to `returnTo` that signs in once, to set a new password there. */
    resetPassword: (email: string, { returnTo }: { returnTo: string }) =>
      call<Mailed>(held, 'recover', { email, return_to: returnTo }),

    async updatePassword(password: string): Promise<Answered<User>> {
      await ready()
      return call<User>(held, 'user', { password }, { method: 'PUT' })
    },

    /**
     * Ends this page's sign-in; other tabs and devices of the account stay signed in. The page need not wait for the
     * answer, and may be left at once.
     */
    async signOut(): Promise<Answered<object>> {
      const ended = held.signIn
      letGo(held)
      forget(storageKey)
      if (!ended?.refresh_token || ended.copied) return { data: {}, error: null }
      return call<object>(held, 'sign-out', { refresh_token: ended.refresh_token }, { keepalive: true })
    },

    /** Ends all sign-ins of the account at once, in every tab and on every device. Where that fails, this one goes on. */
    async signOutEverywhere(): Promise<Answered<object>> {
      await ready()
      const answer = held.signIn
        ? await call<object>(held, 'sign-out-everywhere', {})
        : { data: {}, error: null }
      if (answer.error) return answer
      letGo(held)
      forget(storageKey)
      return answer
    },
  }
}
