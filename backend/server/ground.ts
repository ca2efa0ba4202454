/** The common ground of all parts of the backend, handed to each as it is registered. */
import { isIPv6 } from 'node:net'
import type { FastifyRequest } from 'fastify'
import type { CardCheckouts } from '../jobs/card-checkouts.ts'
import type { CardDesk } from '../jobs/card-terminals.ts'
import type { Ai } from '../outside/ai.ts'
import type { CardPayments } from '../outside/card-payments.ts'
import type { Mailer } from '../outside/mail.ts'
import type { Maps } from '../outside/maps.ts'
import type { Caller, Database, Turn } from './database/index.ts'
import type { Settings } from './settings.ts'
import type { Tokens } from './tokens.ts'

export interface Ground {
  settings: Settings
  db: Database
  tokens: Tokens
  mail: Mailer
  cards: CardDesk
  payments: CardPayments
  checkouts: CardCheckouts
  ai: Ai
  maps: Maps
}

/** The same ground, on which the database's work waits for this turn. */
export const inTurn = (ground: Ground, usual: Turn): Ground => ({
  ...ground,
  db: { ...ground.db, withAllRights: (work, turn = usual) => ground.db.withAllRights(work, turn) },
})

const callers = new WeakMap<FastifyRequest, Promise<Caller>>()

/** The sender of a request: the bearer token, else nobody; a diner's page adds its table's token. */
export function callerOf(request: FastifyRequest, { tokens }: Ground): Promise<Caller> {
  const known = callers.get(request) ?? readCaller(request, tokens)
  callers.set(request, known)
  return known
}

async function readCaller(request: FastifyRequest, tokens: Tokens): Promise<Caller> {
  const { authorization, 'x-table-token': tableToken } = request.headers
  const bearer = authorization?.replace(/^Bearer /i, '')
  return {
    ...atTable(await tokens.callerOf(bearer), tableToken),
    address: sourceOf(request),
    host: request.host,
  }
}

/** For rate limits, which come before any refusal: whoever sends a token that does not hold is a stranger. */
export const callerOrStranger = (request: FastifyRequest, ground: Ground): Promise<Caller> =>
  callerOf(request, ground).catch(() => ({ role: 'anon', claims: {}, address: sourceOf(request) }))

/** A caller with a table's token sits there, and reads what its diners read, whatever the phone is signed in with. */
export const atTable = (caller: Caller, tableToken: unknown): Caller =>
  tableToken && typeof tableToken === 'string' ? { ...caller, role: 'anon', tableToken } : caller

/** Where a request comes from. One household or shop holds a whole block of IPv6 addresses. */
export function sourceOf({ ip }: Pick<FastifyRequest, 'ip'>) {
  const address = ip.replace(/^::ffff:(?=[\d.]+$)/i, '')
  if (!isIPv6(address)) return address
  const [start, end = []] = address.split('::').map(part => part.split(':').filter(group => group))
  const groups = [...start, ...Array(8 - start.length - end.length).fill('0'), ...end]
  // a URL writes it the one usual way
  return new URL(`http://[${groups.slice(0, 4).join(':')}::]`).hostname.slice(1, -1)
}
