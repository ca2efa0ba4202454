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
  const tableToken = headers['x-table-token']
  return {
    ...(await tokens.callerOf(bearer)),
    tableToken: typeof tableToken === 'string' ? tableToken : undefined,
    address: ip,
  }
}
