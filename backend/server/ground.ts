/** What every part of the backend stands on, handed to each as it is registered. */
import type { FastifyRequest } from 'fastify'
import type { Mailer } from '../outside/mail.ts'
import type { Caller, Database } from './database/index.ts'
import type { Settings } from './settings.ts'
import type { Tokens } from './tokens.ts'

export interface Ground {
  settings: Settings
  db: Database
  tokens: Tokens
  mail: Mailer
}

const callers = new WeakMap<FastifyRequest, Promise<Caller>>()

/** Who sends a request: the bearer token, else nobody; a diner's page adds its table's token. */
export function callerOf(request: FastifyRequest, { tokens }: Ground): Promise<Caller> {
  const known = callers.get(request) ?? readCaller(request, tokens)
  callers.set(request, known)
  return known
}

async function readCaller({ headers, ip }: FastifyRequest, tokens: Tokens): Promise<Caller> {
  const bearer = headers.authorization?.replace(/^Bearer /i, '')
  return { ...atTable(await tokens.callerOf(bearer), headers['x-table-token']), address: ip }
}

/** Whoever sends a table's token sits there, and reads what its diners read, whatever the phone is signed in with. */
export const atTable = (caller: Caller, tableToken: unknown): Caller =>
  tableToken && typeof tableToken === 'string' ? { ...caller, role: 'anon', tableToken } : caller
