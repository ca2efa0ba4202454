/** The page's one client of the backend: `await connectBackend()` once, then `backendClient` everywhere. */
import type { BodyOf, HttpFunctionName } from '../../../domain/http-functions/index.ts'
import type { GuestRows } from '../../../domain/rows.ts'
import { hearTime } from '../clock.ts'
import { openAuth } from './auth.ts'
import { openChannels } from './channel.ts'
import { invoke } from './functions.ts'
import type { BackendSettings, Connection } from './request.ts'
import { type ArgumentsOf, callFunction, type FunctionName, type TableName, table } from './rows.ts'
import { openStorage } from './storage.ts'
import { sharedKey } from './tab-sign-in.ts'

interface ConnectOptions {
  /** Where the sign-in is kept; the pages of a tab's own sign-in pass on `_zvAuthOpts()`. */
  storageKey?: string
}

function build(settings: BackendSettings, { storageKey = sharedKey }: ConnectOptions) {
  const auth = openAuth(settings, storageKey)
  const connection: Connection = { settings, auth }
  return {
    settings,
    auth,
    from: <Name extends TableName>(name: Name) => table(connection, name),
    /** The same on the pages of guests, who may read less: a column that they lack does not compile. */
    forGuests: <Name extends keyof GuestRows>(name: Name) => table<Name, GuestRows[Name]>(connection, name),
    rpc: <Name extends FunctionName>(name: Name, ...args: ArgumentsOf<Name>) =>
      callFunction(connection, name, args[0]),
    functions: {
      /** Calls an HTTP function; those that ask an outside service may take their time. */
      invoke: <Name extends HttpFunctionName>(name: Name, body: BodyOf<Name>, timeout = 120_000) =>
        invoke(connection, name, body, timeout),
    },
    ...openChannels(connection),
    storage: openStorage(connection),
    /** From now on every request says at which table the diner sits. */
    atTable(token: string) {
      connection.tableToken = token
    },
  }
}

export type BackendClient = ReturnType<typeof build>

export let backendClient: BackendClient

export async function connectBackend(options: ConnectOptions = {}): Promise<BackendClient> {
  backendClient = build(await readSettings(), options)
  return backendClient
}

/** Without an answer the page starts all the same, and has its settings as soon as there is one. */
async function readSettings(): Promise<BackendSettings> {
  const settings = { backendUrl: '', backendAnonKey: '' }
  const read = async () => {
    try {
      const answer = await fetch('/settings.json')
      hearTime(answer.headers.get('date'))
      Object.assign(settings, await answer.json())
    } catch {
      setTimeout(read, 5000)
    }
  }
  await read()
  return settings
}
