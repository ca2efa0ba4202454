/*
 * Checks which questions the memory answers by itself and which get through to `ask`. The `db`
 * object keeps the callbacks given to `listen`, and the tests call them as if the database had
 * sent a notice. Before each test a fresh memory hears null for `waiter` at `here`, so that
 * question starts out quiet. `timesAsked` puts a question and counts the calls that follow; a null
 * answer can itself make a question quiet, so the order of the steps matters.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { Database } from '../database/index.ts'
import { rememberNothingNew } from './nothing-new.ts'

const listeners: Record<string, (notice: string) => void> = {}
const db = {
  listen: async (channel: string, hear: (notice: string) => void) => {
    listeners[channel] = hear
  },
} as unknown as Database

const ask = vi.fn<() => Promise<string | null>>()
let unlessNothingNew: Awaited<ReturnType<typeof rememberNothingNew>>
beforeEach(async () => {
  ask.mockReset().mockResolvedValue(null)
  unlessNothingNew = await rememberNothingNew(db)
  await unlessNothingNew('here', 'waiter', ask, next)
})

/** The question with the mark of that answer. */
const next = (news: string) => `waiter ${news}`

const timesAsked = async (question = 'waiter') => {
  ask.mockClear()
  await unlessNothingNew('here', question, ask, next)
  return ask.mock.calls.length
}

test('nobody asks twice whether anything is new while nothing happens there', async () => {
  expect(await timesAsked()).toBe(0)
  expect(await timesAsked('cook')).toBe(1)
  listeners.changes('700 elsewhere')
  expect(await timesAsked()).toBe(0)
})

test.each([
  ['a change there', () => listeners.changes('700 here')],
  ['somebody’s new rights', () => listeners.posts('')],
])('%s is looked for at once', async (_what, happens) => {
  happens()
  expect(await timesAsked()).toBe(1)
})

test('a change is heard however a page writes the restaurant’s id', async () => {
  // Both spellings come down to `a1b2`, so the notice finds what was kept.
  await unlessNothingNew('{A1-B2}', 'waiter', ask, next)
  listeners.changes('700 a1-b2')
  ask.mockClear()
  await unlessNothingNew('{A1-B2}', 'waiter', ask, next)
  expect(ask).toHaveBeenCalled()
})

test('nobody fills the memory with questions', async () => {
  const long = 'x'.repeat(100_000)
  await unlessNothingNew('here', long, ask, next)
  expect(await timesAsked(long)).toBe(1)
  // With `waiter` these make 1001 questions, one over the bound, so the oldest goes, which is
  // `waiter`.
  for (let other = 0; other < 1000; other++) await unlessNothingNew('here', `question ${other}`, ask, next)
  expect(await timesAsked()).toBe(1)
})

test('whoever has heard the news asks nobody until there are others', async () => {
  listeners.changes('700 here')
  ask.mockResolvedValueOnce('mark 1')
  expect(await unlessNothingNew('here', 'waiter', ask, next)).toBe('mark 1')
  // `next` has made this the quiet question. Plain `waiter` was answered with news, so it gets
  // through below.
  expect(await timesAsked('waiter mark 1')).toBe(0)
  expect(await timesAsked('waiter')).toBe(1)
  listeners.changes('701 here')
  expect(await timesAsked('waiter mark 1')).toBe(1)
})

test('an answer that was on its way when something changed is not kept, nor are news', async () => {
  listeners.changes('700 here')
  // The notice comes while `ask` is pending and removes the restaurant's map, so the memory sees
  // that its map is no longer the current one and keeps nothing.
  ask.mockImplementationOnce(async () => {
    listeners.changes('701 here')
    return null
  })
  await unlessNothingNew('here', 'waiter', ask, next)
  ask.mockImplementationOnce(async () => {
    listeners.changes('702 here')
    return 'mark 2'
  })
  await unlessNothingNew('here', 'waiter', ask, next)
  expect(await timesAsked('waiter mark 2')).toBe(1)
})
