/*
 * Sends requests with chosen proxy headers through a Fastify app and checks that the fitting
 * warning reaches the console once, or none at all.
 */
import fastify from 'fastify'
import { afterEach, expect, test, vi } from 'vitest'
import { warnOfProxies } from './proxies.ts'

afterEach(() => vi.restoreAllMocks())

const from = { 'x-forwarded-for': '203.0.113.7' }
const live = { 'sec-websocket-key': 'abc' }

test.each([
  ['nobody stands in front', 0, {}, null],
  ['the settings know of no proxy', 0, from, 'PROXIES=1'],
  ['the proxy does not say who asks', 1, {}, 'X-Forwarded-For'],
  ['one of two says it', 2, from, 'X-Forwarded-For'],
  ['the proxy does as it should', 1, { ...from, ...live, upgrade: 'websocket' }, null],
  ['the proxy keeps live connections out', 1, { ...from, ...live }, 'WebSocket'],
])('%s', async (_, proxies, headers, told) => {
  const warned = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const app = fastify()
  warnOfProxies(app, proxies)
  // This request carries no X-Forwarded-For, so with one proxy configured it would add a warning
  // if health checks were counted.
  await app.inject({ url: '/health/ready' })
  // Asked twice, since a second faulty request must not repeat the warning.
  for (let time = 0; time < 2; time++) await app.inject({ url: '/live/', headers })
  expect(warned.mock.calls).toEqual(told ? [[expect.stringContaining(told)]] : [])
})
