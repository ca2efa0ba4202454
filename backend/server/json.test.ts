/*
 * Sends JSON of various shapes through the parser of `readJson` and checks the status, and for
 * accepted texts that the body arrives unchanged.
 */
import fastify from 'fastify'
import { expect, test } from 'vitest'
import { nobody } from '../../tests/support/callers.ts'
import { readJson } from './json.ts'

const app = fastify()
// Texts of 20,000 characters or more ask who sent them, hence the stub.
readJson(app, { tokens: { callerOf: async () => nobody } } as never)
app.post('/', async ({ body }) => ({ body }))

const nested = (levels: number) => `${'['.repeat(levels)}"x"${']'.repeat(levels)}`

test.each([
  [200, nested(50)],
  [400, nested(51)],
  [400, `{"a":"\\"","b":${nested(3_000)}}`],
  // brackets in texts are only letters
  [200, JSON.stringify({ note: '[{"'.repeat(100), list: [[], [], []] })],
  [413, `[${'"",'.repeat(100_000)}1]`],
  [200, JSON.stringify({ picture: ','.repeat(500_000) })],
  [400, '{"a":'],
])('%i: %.40s', async (status, payload) => {
  const headers = { 'content-type': 'application/json' }
  const answer = await app.inject({ method: 'POST', url: '/', headers, payload })
  expect(answer.statusCode).toBe(status)
  if (status === 200) expect(answer.json().body).toEqual(JSON.parse(payload))
})
