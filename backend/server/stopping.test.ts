import { once } from 'node:events'
import { connect } from 'node:net'
import { afterAll, expect, test, vi } from 'vitest'
import { testService } from '../../tests/support/service.ts'

afterAll(() => vi.restoreAllMocks())

const body = JSON.stringify({ p_local_id: crypto.randomUUID(), p_pin: '1234' })

/** Sends a request but for the last byte of its body, as a phone on a slow network does. */
async function slowRequest(url: string) {
  const { hostname: host, port } = new URL(url)
  const phone = connect(Number(port), host)
  await once(phone, 'connect')
  phone.write(
    `POST /rest/rpc/rpc_verificar_pin HTTP/1.1\r\nHost: ${host}\r\nContent-Type: application/json\r\n` +
      `Content-Length: ${body.length}\r\n\r\n${body.slice(0, -1)}`,
  )
  let answer = ''
  phone.on('data', data => {
    answer += data
  })
  const ended = once(phone, 'close').then(() => answer)
  return { sendRest: () => phone.write(body.slice(-1)), ended }
}

test('whoever is being answered as the service stops gets the answer; nobody is waited for without end', async () => {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {})
  const service = await testService()
  const [slow, silent] = [await slowRequest(service.url), await slowRequest(service.url)]
  // both are at work there
  await fetch(`${service.url}/health/alive`)
  const start = performance.now()
  const closed = service.close()
  await expect(fetch(`${service.url}/health/alive`)).rejects.toThrow()
  slow.sendRest()
  expect(await slow.ended).toMatch(/^HTTP\/1.1 200 OK.*connection: close.*\[\]/is)
  await closed
  expect(await silent.ended).toBe('')
  expect(performance.now() - start).toBeLessThan(7000)
  expect(logged.mock.calls).toEqual([])
})
