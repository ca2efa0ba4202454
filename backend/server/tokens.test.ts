/*
 * Checks that the cache inside `openTokens` never lengthens a token's life. One token is presented
 * when fresh, a second before its end and after it, with only `Date` faked.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type { Database } from './database/index.ts'
import { accessSeconds, openTokens } from './tokens.ts'

afterEach(() => void vi.useRealTimers())

test('a token that has been seen before runs out all the same', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  const db = {
    withAllRights: async () => [{ value: Buffer.alloc(32, 'key').toString('base64') }],
  } as unknown as Database
  const tokens = await openTokens(db)
  const token = await tokens.sign('staff', { session: 'mine' })
  const mine = { role: 'staff', claims: { session: 'mine' } }
  expect(await tokens.callerOf(token)).toEqual(mine)
  vi.setSystemTime(Date.now() + (accessSeconds - 1) * 1000)
  expect(await tokens.callerOf(token)).toEqual(mine)
  // Now 3601 seconds after signing: the cached entry no longer counts, and verifying the token
  // again fails.
  vi.setSystemTime(Date.now() + 2000)
  await expect(tokens.callerOf(token)).rejects.toMatchObject({ status: 401 })
})
