import fastify from 'fastify'
import { expect, test, vi } from 'vitest'
import type { Ground } from './ground.ts'
import health from './health.ts'

async function ask(withAllRights: () => Promise<unknown>, path = '/ready') {
  const app = fastify()
  await app.register(health, { ground: { db: { withAllRights } } as unknown as Ground })
  const answers = await Promise.all(Array.from({ length: 50 }, () => app.inject(path)))
  await app.close()
  return [...new Set(answers.map(({ statusCode }) => statusCode))]
}

test('a process is ready when its database answers, and asks it once for everybody', async () => {
  const database = vi.fn(async () => [])
  expect(await ask(database)).toEqual([200])
  expect(database).toHaveBeenCalledOnce()
})

test('without its database it lives, but is not ready; a silent one is waited for in vain', async () => {
  expect(await ask(() => Promise.reject(new Error('away')))).toEqual([503])
  expect(await ask(() => new Promise(() => {}))).toEqual([503])
  expect(await ask(() => new Promise(() => {}), '/alive')).toEqual([200])
})
