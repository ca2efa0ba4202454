/*
 * Asks the health routes of a throwaway Fastify server, with a plain function in place of the
 * database. Each call of `ask` sends fifty requests at once, insists that they agree on the
 * status, and returns that status with the first answer's problem.
 */
import fastify from 'fastify'
import { expect, onTestFinished, test, vi } from 'vitest'
import { noteFullDisk } from './disk.ts'
import type { Ground } from './ground.ts'
import health from './health.ts'

async function ask(withAllRights: () => Promise<unknown>, path = '/ready') {
  // A new server for each call: the cached answer lives in the registered plugin, so none carries
  // over.
  const app = fastify()
  const ground = { db: { withAllRights }, settings: { dataDir: '/', databaseUrl: null } }
  await app.register(health, { ground: ground as unknown as Ground })
  const answers = await Promise.all(Array.from({ length: 50 }, () => app.inject(path)))
  await app.close()
  const [first] = answers
  expect(new Set(answers.map(({ statusCode }) => statusCode)).size).toBe(1)
  return [first.statusCode, first.json().problem]
}

test('a process is ready when its database answers, and asks it once for everybody', async () => {
  const database = vi.fn(async () => [{ writes: true }])
  expect(await ask(database)).toEqual([200, undefined])
  expect(database).toHaveBeenCalledOnce()
})

test('without its database it lives, but is not ready; a silent one is waited for in vain', async () => {
  expect(await ask(() => Promise.reject(new Error('away')))).toEqual([503, undefined])
  // This promise never settles, so the three seconds of patience run out first and the test takes
  // that long.
  expect(await ask(() => new Promise(() => {}))).toEqual([503, undefined])
  // Liveness never touches the database.
  expect(await ask(() => new Promise(() => {}), '/alive')).toEqual([200, undefined])
})

test('where all can be read and nothing be written it is ready, and says so', async () => {
  expect(await ask(async () => [{ writes: false }])).toEqual([200, expect.stringContaining('solo lectura')])
  // long ago for the tests that follow
  const clock = vi.spyOn(performance, 'now').mockReturnValue(-3_600_000)
  // Restores the clock even when an expectation below fails.
  onTestFinished(() => clock.mockRestore())
  noteFullDisk()
  expect(await ask(async () => [{ writes: true }])).toEqual([
    200,
    expect.stringContaining('disco está lleno'),
  ])
})
