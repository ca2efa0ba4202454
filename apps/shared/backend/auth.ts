/** Who is signed in on this page: signing in and out, and the token that every request carries. */
import { deviceWord } from '../device-word.ts'
import { alone, forget, type KeptSignIn, keep, kept, type SignIn, type User } from './kept-sign-in.ts'
import { type Answered, type BackendError, type Connection, request, type Sent } from './request.ts'

export interface Mailed {
  /** False when the service has no mail server and only keeps its mails. */
  enviado: boolean
  /** One was sent a moment ago, or enough of them in the last hour: the newest one holds. */
  ya_estaba?: true
}

interface AuthOptions {
  backendUrl: string
  anonKey: string
  /** Where local storage keeps the sign-in; tabs with the same key share it. */
  storageKey: string
}

export type Auth = ReturnType<typeof openAuth>

/** Renewed this many seconds before it runs out, so that no request meets the last moment. */
const ahead = 300

/** The word that only the tab which left for Google knows; without it the returning code is worth nothing. */
const googleProof = 'zv_google_proof'

export function openAuth({ backendUrl, anonKey, storageKey }: AuthOptions) {
  let held: KeptSignIn | null = kept(storageKey)
  let renewal: Promise<Answered<SignIn | null>> | null = null
  let timer: ReturnType<typeof setTimeout> | undefined
  const exchanges = new Map<string, Promise<Answered<SignIn>>>()

  const connection: Connection = {
    settings: { backendUrl, backendAnonKey: anonKey },
    auth: {
      accessToken: async () => held?.access_token ?? anonKey,
      renew: async () => ({ data: null, error: null }),
    },
  }

  async function call<Data>(path: string, json?: object, more: Sent = {}): Promise<Answered<Data>> {
    const { data, error } = await request(connection, `/auth/${path}`, {
      method: 'POST',
      json: json && { ...json, device: deviceWord() },
      ...more,
    })
    return error ? { data: null, error } : { data: data as Data, error: null }
  }

  function hold(signIn: KeptSignIn) {
    held = signIn
    keep(storageKey, signIn)
    renewInTime()
  }

  function letGo() {
    held = null
    clearTimeout(timer)
  }

  function renewInTime() {
    clearTimeout(timer)
    if (held?.refresh_token) timer = setTimeout(renew, Math.max(secondsLeft(held) - ahead, 1) * 1000)
  }

  async function enter(path: string, body: Record<string, unknown>): Promise<Answered<SignIn>> {
    const { data, error } = await call<Granted>(path, body)
    if (error) return { data: null, error }
    const signIn = fresh(data)
    hold(signIn)
    return { data: signIn, error: null }
  }

  /** Asks for new tokens, once for all who wait, and for all tabs that share the sign-in. */
  function renew(): Promise<Answered<SignIn | null>> {
    renewal ??= alone(storageKey, renewNow).finally(() => {
      renewal = null
    })
    return renewal
  }

  async function renewNow(): Promise<Answered<SignIn | null>> {
    const before = held
    if (!before) return { data: null, error: null }
    if (takeOver(before)) return { data: held, error: null }
    const { data, error } = await call<Granted>('renew', {
      refresh_token: before.refresh_token,
      copied: before.copied,
    })
    // meanwhile the person may have signed out, or in as somebody else
    if (held !== before) return { data: held, error: null }
    if (data) {
      hold(fresh(data))
    } else if (error.code !== 'signed_out') {
      clearTimeout(timer)
      timer = setTimeout(renew, 15_000)
      return { data: null, error }
    } else if (!takeOver(before)) {
      if (kept(storageKey)?.refresh_token === before.refresh_token) forget(storageKey)
      letGo()
    }
    return { data: held, error: null }
  }

  /** Another tab with this key may have renewed the same sign-in already. */
  function takeOver(mine: KeptSignIn) {
    const stored = kept(storageKey)
    const newer = stored && stored.expires_at > mine.expires_at && stored.user?.id === mine.user?.id
    if (!newer) return false
    held = stored
    renewInTime()
    return true
  }

  /** Takes a sign-in that the page's address brings: from a password mail, or back from Google. */
  async function takeFromAddress(): Promise<BackendError | null> {
    const address = new URL(location.href)
    const fragment = new URLSearchParams(address.hash.slice(1))
    const token = fragment.get('token')
    if (fragment.get('type') === 'recovery' && token) {
      // a link that no longer works must not leave the form to whoever else is signed in here
      letGo()
      const { error } = await enter('verify', { type: 'recovery', token })
      // without a connection the link is still good: the page can be loaded again
      if (error?.code === 'network') return error
      history.replaceState(history.state, '', `${address.pathname}${address.search}#type=recovery`)
    } else if (address.searchParams.has('code') && sessionStorage.getItem(googleProof)) {
      await exchangeCode(address.href)
      address.searchParams.delete('code')
      history.replaceState(history.state, '', address)
    }
    return null
  }

  /** Turns the code in a return address into a sign-in; asked twice for one code, it answers the same. */
  function exchangeCode(address: string): Promise<Answered<SignIn>> {
    const code = new URL(address).searchParams.get('code') ?? ''
    let exchange = exchanges.get(code)
    if (!exchange) {
      exchange = enter('code', { code, proof: sessionStorage.getItem(googleProof) ?? '' })
      sessionStorage.removeItem(googleProof)
      exchanges.set(code, exchange)
    }
    return exchange
  }

  renewInTime()
  if (held?.copied) renew()
  const started = takeFromAddress()

  /** Waits for the sign-in that the address brings, and for a new token where the old one has run out. */
  async function ready() {
    const untried = await started
    if (held && secondsLeft(held) < 10) await renew()
    return untried
  }

  return {
    storageKey,

    /** The sign-in of this page, or null. An error says that a mailed link could not be tried. */
    async getSession(): Promise<Answered<SignIn | null>> {
      const untried = await ready()
      if (untried && !held) return { data: null, error: untried }
      const signIn = held
      if (signIn && !signIn.user) {
        const { data } = await call<User>('user', undefined, { method: 'GET' })
        if (data && held === signIn) hold({ ...signIn, user: data })
      }
      return { data: held, error: null }
    },

    /** The signed-in person as the backend knows them now, or null. */
    async getUser(): Promise<Answered<User | null>> {
      await ready()
      return held ? call<User>('user', undefined, { method: 'GET' }) : { data: null, error: null }
    },

    /** The token for a request; the anonymous key when nobody is signed in. */
    async accessToken(): Promise<string> {
      await ready()
      return held?.access_token ?? anonKey
    },

    renew,

    /** The mail that asks to confirm the address leads back to `returnTo`, or else to the start of the site. */
    signInWithPassword: ({ returnTo, ...given }: { email: string; password: string; returnTo?: string }) =>
      enter('sign-in', { ...given, return_to: returnTo }),

    /** `metadata` stays with the account, such as { nombre, telefono }. The new account is signed in at once. */
    signUp: ({
      returnTo,
      ...given
    }: {
      email: string
      password: string
      metadata?: Record<string, unknown>
      returnTo?: string
    }) => enter('sign-up', { ...given, return_to: returnTo }),

    /** Leaves for Google, or lets `openPage` show its page; the way back brings a code to `returnTo`. */
    async signInWithGoogle({
      returnTo,
      openPage = url => location.assign(url),
    }: {
      returnTo: string
      openPage?: (url: string) => unknown
    }): Promise<Answered<{ url: string }>> {
      const proof = crypto.getRandomValues(new Uint32Array(8)).join('')
      const answer = await call<{ url: string }>('google', { return_to: returnTo, proof })
      if (answer.data) {
        sessionStorage.setItem(googleProof, proof)
        await openPage(answer.data.url)
      }
      return answer
    },

    exchangeCode,

    /** Takes on tokens made elsewhere. Without an access token the renewal token is spent for a new pair. */
    async setSession(given: { access_token?: string; refresh_token: string }): Promise<Answered<SignIn>> {
      const { access_token, refresh_token } = given
      if (!access_token) return enter('renew', { refresh_token })
      const stored = kept(storageKey)
      const known = [stored, held].find(signIn => signIn?.access_token === access_token)
      const signIn = known ?? { access_token, refresh_token, expires_at: expiryOf(access_token), user: null }
      hold(signIn)
      return { data: signIn, error: null }
    },

    /**
     * Mails a code of six digits with which the address signs in; a new address gets its account with it. The mail is in the name of the
     * restaurant whose club it is for.
     */
    sendCode: (email: string, local_id?: string) => call<Mailed>('send-code', { email, local_id }),

    verifyCode: ({ email, code }: { email: string; code: string }) =>
      enter('verify', { type: 'email', email, token: code }),

    /** Mails a link to `returnTo` that signs in once, to set a new password there. */
    resetPassword: (email: string, { returnTo }: { returnTo: string }) =>
      call<Mailed>('recover', { email, return_to: returnTo }),

    async updatePassword(password: string): Promise<Answered<User>> {
      await ready()
      return call<User>('user', { password }, { method: 'PUT' })
    },

    /**
     * Ends this page's sign-in; other tabs and devices of the account stay signed in. The page need not wait for the
     * answer, and may be left at once.
     */
    async signOut(): Promise<Answered<object>> {
      const ended = held
      letGo()
      forget(storageKey)
      if (!ended?.refresh_token || ended.copied) return { data: {}, error: null }
      return call<object>('sign-out', { refresh_token: ended.refresh_token }, { keepalive: true })
    },

    /** Ends all sign-ins of the account at once, in every tab and on every device. Where that fails, this one goes on. */
    async signOutEverywhere(): Promise<Answered<object>> {
      await ready()
      const answer = held ? await call<object>('sign-out-everywhere', {}) : { data: {}, error: null }
      if (answer.error) return answer
      letGo()
      forget(storageKey)
      return answer
    },
  }
}

/** What the backend answers to a sign-in. */
interface Granted {
  access_token: string
  refresh_token: string
  /** Seconds from now on. */
  expires_in: number
  user: User
}

const now = () => Date.now() / 1000
const secondsLeft = (signIn: SignIn) => signIn.expires_at - now()

/** The device's clock may be wrong, so a token's life is measured from its arrival. */
function fresh({ expires_in, ...granted }: Granted): SignIn {
  return { ...granted, expires_at: now() + expires_in }
}

function expiryOf(accessToken: string) {
  const { iat, exp } = JSON.parse(atob(accessToken.split('.')[1].replaceAll('-', '+').replaceAll('_', '/')))
  return now() + exp - iat
}
