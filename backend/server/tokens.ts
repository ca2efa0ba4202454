/** The signed tokens that callers send: who they are, until when. */
import { randomBytes } from 'node:crypto'
import { jwtVerify, SignJWT } from 'jose'
import type { Caller, Claims, Database } from './database/index.ts'
import { RequestError } from './errors.ts'

/** Access tokens are short-lived; the sign-in behind them is renewed. */
export const accessSeconds = 3600

export interface Tokens {
  /** The public token of everybody who has not signed in. */
  anonKey: string
  sign(role: 'account' | 'staff', claims: Claims): Promise<string>
  /** Who a token names; a token that is forged or has run out is refused. */
  callerOf(token: string | undefined): Promise<Caller>
}

export async function openTokens(db: Database): Promise<Tokens> {
  const key = await signingKey(db)
  const sign = (role: string, claims: Claims) =>
    new SignJWT({ ...claims, role }).setProtectedHeader({ alg: 'HS256', typ: 'JWT' })
  const anonKey = await sign('anon', {}).sign(key)
  return {
    anonKey,
    sign: (role, claims) => sign(role, claims).setExpirationTime(`${accessSeconds}s`).setIssuedAt().sign(key),
    async callerOf(token) {
      if (!token || token === anonKey) return { role: 'anon', claims: {} }
      try {
        const { payload } = await jwtVerify(token, key, { algorithms: ['HS256'] })
        const { role, exp, iat, ...claims } = payload
        return { role: role as Caller['role'], claims: claims as Claims }
      } catch {
        throw new RequestError(401, 'PGRST301', 'El acceso ha caducado.')
      }
    },
  }
}

/** One key for all processes on a database, made when the first one starts. */
async function signingKey(db: Database): Promise<Uint8Array> {
  const [row] = await db.own(async query => {
    await query(`insert into private.keys (name, value) values ('tokens', $1) on conflict do nothing`, [
      randomBytes(32).toString('base64'),
    ])
    return query<{ value: string }>(`select value from private.keys where name = 'tokens'`)
  })
  return Buffer.from(row.value, 'base64')
}
