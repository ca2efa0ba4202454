/*
 * Each test holds the end of its job in its own hands, through kept resolvers or a run counter,
 * and checks when callers are answered and how often the job ran.
 */
import { expect, test } from 'vitest'
import { oneAtATime } from './one-at-a-time.ts'

test('a job never overlaps itself, and all who ask while it runs share one run after it', async () => {
  const ends: (() => void)[] = []
  const run = oneAtATime(() => new Promise<void>(end => ends.push(end)))
  const done: string[] = []
  run().then(() => done.push('first'))
  for (const name of ['second', 'third']) run().then(() => done.push(name))
  await Promise.resolve()
  expect(ends).toHaveLength(1)

  // Two callers wait by now, yet ending the first run adds just one resolver: they share that run.
  ends[0]()
  await expect.poll(() => ends.length).toBe(2)
  expect(done).toEqual(['first'])
  ends[1]()
  await expect.poll(() => done).toEqual(['first', 'second', 'third'])

  // Nothing runs any more, so the job starts within the call and needs no waiting.
  run()
  expect(ends).toHaveLength(3)
})

test('who asked while a job failed gets the run after it', async () => {
  let runs = 0
  const run = oneAtATime(async () => {
    if (++runs === 1) throw new Error('no network')
  })
  const [first, second] = [run(), run()]
  await expect(first).rejects.toThrow('no network')
  await second
  expect(runs).toBe(2)
})
