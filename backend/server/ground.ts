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

/** Who sends a request: the bearer token, else nobody; a diner's page adds its table's token. */
export async function callerOf(request: FastifyRequest, { tokens }: Ground): Promise<Caller> {
  const bearer = request.headers.authorization?.replace(/^Bearer /i, '')
  const tableToken = request.headers['x-table-token']
  return {
    ...(await tokens.callerOf(bearer)),
    tableToken: typeof tableToken === 'string' ? tableToken : undefined,
    address: request.ip,
  }
}
