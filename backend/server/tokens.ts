/** The signed tokens that callers send: who they are, until when. */
import { randomBytes } from 'node:crypto'
import { type JWTPayload, jwtVerify, SignJWT } from 'jose'
import type { Caller, Claims, Database } from './database/index.ts'
import { RequestError } from './errors.ts'

/** Access tokens are short-lived; the sign-in behind them is renewed. */
export const accessSeconds = 3600

/** The devices of some thousand restaurants. */
const mostKnown = 20_000

export interface Tokens {
  /** The public token of everybody who has not signed in. */
  anonKey: string
  sign(role: 'account' | 'staff', claims: Claims): Promise<string>
  /** The caller whom a token names; a token that is forged or has run out is refused. */
  callerOf(token: string | undefined): Promise<Caller>
  /** A note to ourselves that passes through other hands; it can be read there, but not changed. */
  seal(purpose: string, note: object, lasts: string): Promise<string>
  /** The note, or null when it is not ours, for another purpose or too old. */
  unseal<Note>(purpose: string, sealed: string): Promise<Note | null>
}

export async function openTokens(db: Database): Promise<Tokens> {
  const key = await signingKey(db)
  const sign = (role: string, claims: Claims) =>
    new SignJWT({ ...claims, role }).setProtectedHeader({ alg: 'HS256', typ: 'JWT' })
  const anonKey = await sign('anon', {}).sign(key)
  /** A cache: pages send their token each time. Whether the sign-in has ended is asked of the database each time. */
  const known = new Map<string, { caller: Caller; until: number }>()
  return {
    anonKey,
    sign: (role, claims) => sign(role, claims).setExpirationTime(`${accessSeconds}s`).setIssuedAt().sign(key),
    async callerOf(token) {
      if (!token || token === anonKey) return { role: 'anon', claims: {} }
      const seen = known.get(token)
      if (seen && seen.until > Date.now() / 1000) return seen.caller
      known.delete(token)
      const { role, exp = 0, iat, ...claims } = (await read(token, key)) ?? {}
      if (role !== 'account' && role !== 'staff')
        throw new RequestError(401, 'PGRST301', 'El acceso ha caducado.')
      const caller: Caller = { role, claims: claims as Claims }
      known.set(token, { caller, until: exp })
      if (known.size > mostKnown) known.delete(known.keys().next().value as string)
      return caller
    },
    seal: (purpose, note, lasts) =>
      new SignJWT({ ...note })
        .setProtectedHeader({ alg: 'HS256' })
        .setAudience(purpose)
        .setExpirationTime(lasts)
        .sign(key),
    unseal: (purpose, sealed) => read(sealed, key, purpose) as Promise<never>,
  }
}

async function read(token: string, key: Uint8Array, audience?: string): Promise<JWTPayload | null> {
  try {
    return (await jwtVerify(token, key, { algorithms: ['HS256'], audience })).payload
  } catch {
    return null
  }
}

/** All processes on a database share one key, made when the first one starts. */
async function signingKey(db: Database): Promise<Uint8Array> {
  const [row] = await db.withAllRights(async query => {
    await query(`insert into private.keys (name, value) values ('tokens', $1) on conflict do nothing`, [
      randomBytes(32).toString('base64'),
    ])
    return query<{ value: string }>(`select value from private.keys where name = 'tokens'`)
  })
  return Buffer.from(row.value, 'base64')
}
