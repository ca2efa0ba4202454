/** Hashed passwords: slow to guess, and one at a time for each who tries. */
import { randomBytes, scrypt as scryptWithCallback, timingSafeEqual } from 'node:crypto'
import { promisify } from 'node:util'
import { takeTurns } from '../database/turns.ts'

const scrypt = promisify<string, Buffer, number, { N: number; r: number; p: number; maxmem: number }, Buffer>(
  scryptWithCallback,
)

/** Each guess costs some 100 ms and 32 MB. */
const cost = { N: 2 ** 15, r: 8, p: 1, maxmem: 64 * 1024 * 1024 }

/** The same few threads check the tokens of all requests, and must have one left for that. */
const turns = takeTurns(2)
const slowHash = (password: string, salt: Buffer, who?: string, isKnown = false) =>
  turns.take({ rank: isKnown ? 0 : 1, who }, () => scrypt(password, salt, 32, cost))

export async function hashOf(password: string, who?: string) {
  const salt = randomBytes(16)
  return `${salt.toString('base64')}:${(await slowHash(password, salt, who)).toString('base64')}`
}

/** Known devices (`isKnown`) wait for no stranger's guesses, from however many places they come. */
export async function isPassword(typed: string, hash: string, who?: string, isKnown = false) {
  const [salt, expected] = hash.split(':').map(part => Buffer.from(part, 'base64'))
  return timingSafeEqual(await slowHash(typed, salt, who, isKnown), expected)
}

/** A password that nobody knows, for accounts that are none. */
export const nobodysHash = hashOf(randomBytes(16).toString('base64'))
