/** One request to the backend, sent as whoever is signed in. It never throws: what goes wrong is in the answer. */
import { hearTime } from '../clock.ts'

export interface BackendError {
  message: string
  /** The database's code ("23505": exists already), or "network" when no answer came. */
  code: string
  details: string | null
  hint: string | null
  /** No answer came, or the server failed on the way: what was asked may have been done all the same. */
  inDoubt?: true
}

/** What `/settings.json` says. */
export interface BackendSettings {
  /** Empty when the backend answers under the page's own address. */
  backendUrl: string
  /** The public token of everybody who has not signed in. */
  backendAnonKey: string
  /** Under which people reach the service, for links that are passed on. */
  siteUrl?: string
  /** Under which the other devices of the house reach it; empty without a network. */
  networkUrl?: string
  /** False where mails are only kept as files. */
  sendsMail?: boolean
  /** The address from which restaurants write to their customers. */
  campaignFrom?: string
  /** With which the page uses the maps service; empty when it is not used. */
  mapsBrowserKey?: string
  /** Some streets to try the road with stand in its place. */
  trialStreets?: boolean
  /** Where a restaurant has no key for an AI model, a stand-in answers. */
  trialAi?: boolean
  /** Where a restaurant has no key for card payments, a trial card page takes them. */
  trialCards?: boolean
  /** Whether the service puts amounts on card terminals by itself; at the one on trial only demos are paid. */
  cardTerminals?: 'real' | 'trial' | 'none'
  /** Where a conversation on WhatsApp opens; empty for its usual address. */
  whatsAppUrl?: string
  recipePhotoUrl?: string
  /** The address of those who run the service; empty where nobody has set it. */
  contact?: string
  /** The page on privacy that guests accept. */
  privacyUrl?: string
  /** People can sign in with their Google account. */
  knowsGoogle?: boolean
  /** Visitors may try the service out at `/demo`. */
  visitorDemos?: boolean
}

export interface Connection {
  settings: BackendSettings
  auth: {
    accessToken(): Promise<string>
    /** Answers the new sign-in; nothing when there is none any more. */
    renew(): Promise<{ data: unknown }>
  }
  /** The QR token of the table at which a diner's page is open. */
  tableToken?: string
}

export interface Sent {
  method?: string
  headers?: Record<string, string>
  /** The body, as JSON or as it is. */
  json?: unknown
  body?: BodyInit
  /** Milliseconds after which a request without an answer is given up. */
  timeout?: number
  /** Goes out even if the page is left meanwhile. */
  keepalive?: boolean
  /** The answer is no JSON: it comes as a `Blob`. */
  wantsFile?: boolean
}

/** What pages get to see of an answer: what was asked for, or why not. */
export type Answered<Data> = { data: Data; error: null } | { data: null; error: BackendError }

type Received =
  { error: null; data: unknown; headers: Headers } | { error: BackendError; data: null; headers: Headers }

const functions = '/rest/rpc/'

export async function request(connection: Connection, path: string, sent: Sent = {}): Promise<Received> {
  const first = await attempt(connection, path, sent)
  if (first.status !== 401) return first
  const { data: renewed } = await connection.auth.renew()
  if (renewed) return attempt(connection, path, sent)
  // signed out: functions for everybody still answer, such as the PIN check; lists would only come back empty
  const asNobody = path.startsWith(functions) ? await attempt(connection, path, sent) : first
  return asNobody.error ? first : asNobody
}

async function attempt(connection: Connection, path: string, sent: Sent) {
  const { method = 'GET', json, timeout = 15_000, keepalive, wantsFile } = sent
  const body = json === undefined ? sent.body : JSON.stringify(json)
  try {
    const headers = {
      ...(await whoAsks(connection)),
      ...(json === undefined ? {} : { 'Content-Type': 'application/json' }),
      ...sent.headers,
    }
    const signal = AbortSignal.timeout(timeout)
    const asked = { method, headers, body, signal, keepalive }
    const mayRead = method === 'GET' || method === 'HEAD' || path.startsWith(functions)
    const response = await (mayRead ? readPatiently : fetch)(connection.settings.backendUrl + path, asked)
    hearTime(response.headers.get('date'))
    const answer = { status: response.status, headers: response.headers }
    if (wantsFile && response.ok) return { ...answer, error: null, data: await response.blob() }
    const text = await response.text()
    const data = asJson(text)
    if (data === undefined && isFromBetween(response.status, text))
      throw new Error('No answer of the backend')
    return response.ok
      ? { ...answer, error: null, data: data ?? null }
      : { ...answer, error: asError(data ?? null, response.status), data: null }
  } catch {
    // no connection, too late, or something that stands between page and backend has answered in its place
    return { status: 0, headers: new Headers(), error: noAnswer, data: null }
  }
}

/** Undefined where there is none. */
function asJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {}
}

/** A proxy that finds nobody behind it, or a Wi-Fi's own page. What a proxy refuses is refused. */
const isFromBetween = (status: number, text: string) =>
  text === '' ? status > 500 : status < 400 || status >= 500

const silence = 5000

/**
 * Of several processes one may hang, with all that it was asked: a read is sent once more beside the first, and whichever is
 * answered first counts. A write waits, as it might be done twice: under the second address there are only the functions that
 * change nothing.
 */
async function readPatiently(url: string, asked: RequestInit): Promise<Response> {
  const first = fetch(url, asked)
  let waiting: ReturnType<typeof setTimeout> | undefined
  const isSilent = new Promise<true>(tell => {
    waiting = setTimeout(tell, silence, true)
  })
  const answered = await Promise.race([first, isSilent]).finally(() => clearTimeout(waiting))
  if (answered !== true) return answered
  // browsers let a second question for one address wait for the first, unless it passes by what they keep
  const second = fetch(url.replace(functions, '/rest/reading/'), { ...asked, cache: 'no-store' })
  return Promise.any([first, second.then(answer => (answer.status === 404 ? first : answer))])
}

async function whoAsks({ settings, auth, tableToken }: Connection) {
  const token = await auth.accessToken()
  return {
    apikey: settings.backendAnonKey,
    // without one it is nobody who asks
    ...(token ? { Authorization: `Bearer ${token}` } : {}),
    ...(tableToken ? { 'x-table-token': tableToken } : {}),
  }
}

const noAnswer: BackendError = {
  code: 'network',
  message: 'No hay conexión con el servidor. Inténtalo de nuevo.',
  details: null,
  hint: null,
  inDoubt: true,
}

/** The database was full or stopped the work itself, and took back what had been done. */
const undone = /^(53...|57014)$/

/** What a proxy refuses, or a request without a body (a HEAD), still says what kind of refusal it was. */
function asError(data: Partial<BackendError> | null, status: number): BackendError {
  const why =
    status === 413
      ? 'Lo que envías es demasiado grande para el servidor'
      : 'El servidor ha rechazado la petición'
  return {
    message: data?.message ?? `${why} (${status}).`,
    code: data?.code ?? String(status),
    details: data?.details ?? null,
    hint: data?.hint ?? null,
    ...(status >= 500 && !undone.test(data?.code ?? '') && { inDoubt: true }),
  }
}
