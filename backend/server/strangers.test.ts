import { connect } from 'node:net'
import { text } from 'node:stream/consumers'
import { expect, test } from 'vitest'
import { aRestaurant, staff } from '../../tests/support/callers.ts'
import { service, startService } from '../../tests/support/site.ts'

startService()

test('whoever has not signed in gets no answers without end and sends no long texts; staff do', async () => {
  const { db, tokens } = service.ground
  const waiter = await staff(db, await aRestaurant(db), 'Camarero')
  const token = await tokens.sign('staff', waiter.claims)
  const ask = async (bearer: string, p_local_id: string | null = null) => {
    const { status } = await fetch(`${service.url}/rest/rpc/get_public_local`, {
      method: 'POST',
      headers: { 'content-type': 'application/json', authorization: `Bearer ${bearer}` },
      body: JSON.stringify({ p_local_id }),
    })
    return status
  }
  const long = ' '.repeat(300_000)
  expect(await ask(tokens.anonKey, long)).toBe(413)
  expect(await ask('invented', long)).toBe(413)
  expect(await ask(token, long)).toBe(400)

  // in one go: on a busy machine a thousand single questions take longer than they may
  const line = connect(Number(new URL(service.url).port))
  line.end('GET /rest/mesas HTTP/1.1\r\nHost: x\r\nAuthorization: invented\r\n\r\n'.repeat(1100))
  const answers = (await text(line)).match(/HTTP\/1.1 \d+/g) ?? []
  expect(answers.filter(answer => answer.endsWith('429')).length).toBeGreaterThan(90)
  expect(await ask(tokens.anonKey)).toBe(429)
  expect(await ask(token)).toBe(200)
})
