/** The sign-in that a page holds: its token goes with every request, and is renewed before it runs out. */
import { deviceWord } from '../device-word.ts'
import { alone, forget, type KeptSignIn, keep, kept, type SignIn, type User } from './kept-sign-in.ts'
import { type Answered, type BackendError, type BackendSettings, request, type Sent } from './request.ts'

export interface Held {
  settings: BackendSettings
  /** Where local storage keeps the sign-in; tabs with the same key share it. */
  storageKey: string
  signIn: KeptSignIn | null
  timer?: ReturnType<typeof setTimeout>
  /** Goes on at this moment. */
  renewal?: Promise<BackendError | undefined>
}

/** Renewed this many seconds before it runs out, so that no request meets the last moment. */
const ahead = 300

export function holdKept(settings: BackendSettings, storageKey: string): Held {
  const held: Held = { settings, storageKey, signIn: kept(storageKey) }
  renewInTime(held)
  if (held.signIn?.copied) renew(held)
  return held
}

/** The anonymous key when nobody is signed in. */
export const tokenOf = ({ signIn, settings }: Held) => signIn?.access_token ?? settings.backendAnonKey

/** Asks what the backend knows of sign-ins, as whoever is signed in. */
export async function call<Data>(held: Held, path: string, json?: object, more: Sent = {}) {
  const auth = { accessToken: async () => tokenOf(held), renew: async () => ({ data: null }) }
  const { data, error } = await request({ settings: held.settings, auth }, `/auth/${path}`, {
    method: 'POST',
    json: json && { ...json, device: deviceWord() },
    ...more,
  })
  return { data, error } as Answered<Data>
}

/** The same where the answer is a sign-in, which the page holds from then on. */
export async function enter(held: Held, path: string, body: object): Promise<Answered<SignIn>> {
  const { data, error } = await call<Granted>(held, path, body)
  if (error) return { data, error }
  const signIn = fresh(data)
  hold(held, signIn)
  return { data: signIn, error }
}

export function hold(held: Held, signIn: KeptSignIn) {
  held.signIn = signIn
  keep(held.storageKey, signIn)
  renewInTime(held)
}

/** From now on nobody is signed in on this page; what is kept for others with its key stays. */
export function letGo(held: Held) {
  held.signIn = null
  clearTimeout(held.timer)
}

function renewInTime(held: Held) {
  clearTimeout(held.timer)
  if (held.signIn?.refresh_token) renewIn(held, Math.max(secondsLeft(held.signIn) - ahead, 1))
}

function renewIn(held: Held, seconds: number) {
  clearTimeout(held.timer)
  held.timer = setTimeout(renew, seconds * 1000, held)
}

/** Asks for new tokens, once for all who wait, and for all tabs that share the sign-in. */
export async function renew(held: Held): Promise<Answered<SignIn | null>> {
  held.renewal ??= alone(held.storageKey, () => renewNow(held)).finally(() => {
    held.renewal = undefined
  })
  const error = await held.renewal
  return error ? { data: null, error } : { data: held.signIn, error: null }
}

/** Answers why it could not. Who is signed out by now is no failure. */
async function renewNow(held: Held): Promise<BackendError | undefined> {
  const { signIn: before, storageKey } = held
  if (!before || takeOver(held, before)) return
  const { refresh_token, copied } = before
  const { data, error } = await call<Granted>(held, 'renew', { refresh_token, copied })
  // meanwhile the person may have signed out, or in as somebody else
  if (held.signIn !== before) return
  if (data) {
    hold(held, fresh(data))
  } else if (error.code !== 'signed_out') {
    renewIn(held, 15)
    return error
  } else if (!takeOver(held, before)) {
    if (kept(storageKey)?.refresh_token === refresh_token) forget(storageKey)
    letGo(held)
  }
}

/** Another tab with this key may have renewed the same sign-in already. */
function takeOver(held: Held, mine: KeptSignIn) {
  const stored = kept(held.storageKey)
  const newer = stored && stored.expires_at > mine.expires_at && stored.user?.id === mine.user?.id
  if (!newer) return false
  held.signIn = stored
  renewInTime(held)
  return true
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
export const secondsLeft = (signIn: SignIn) => signIn.expires_at - now()

/** The device's clock may be wrong, so a token's life is measured from its arrival. */
function fresh({ expires_in, ...granted }: Granted): SignIn {
  return { ...granted, expires_at: now() + expires_in }
}

export function expiryOf(accessToken: string) {
  const { iat, exp } = JSON.parse(atob(accessToken.split('.')[1].replaceAll('-', '+').replaceAll('_', '/')))
  return now() + exp - iat
}
