import { connect, type Socket } from 'node:net'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { account, aRestaurant, nobody, staff } from '../../tests/support/callers.ts'
import { db, service, startService } from '../../tests/support/site.ts'
import type { Caller } from './database/index.ts'

let restaurant: string
const lines: Socket[] = []
startService()

beforeAll(async () => {
  restaurant = await aRestaurant(service.ground.db)
})
afterAll(async () => {
  for (const line of lines) line.destroy()
})

/** Announces a long body without sending it. Answers the status, or null while the service waits for the body. */
async function announce(path: string, { role, claims }: Caller, megabytes = 10) {
  const { tokens } = service.ground
  const token = role === 'anon' ? tokens.anonKey : await tokens.sign(role, claims)
  const line = connect(Number(new URL(service.url).port))
  lines.push(line)
  line.write(
    `POST ${path} HTTP/1.1\r\nHost: x\r\nAuthorization: Bearer ${token}\r\nContent-Type: image/png\r\n` +
      // only a connection that becomes another is not counted
      `Upgrade: other\r\nContent-Length: ${megabytes * 1024 * 1024}\r\n\r\n`,
  )
  return new Promise<number | null>(told => {
    line.once('data', answer => told(Number(String(answer).split(' ')[1])))
    line.on('error', () => {})
    setTimeout(() => told(null), 1500)
  })
}

test('whoever may not store a file hears so before sending it', async () => {
  const stranger = await account(db, 'stranger@casa.es')
  const manager = await staff(db, restaurant, 'Manager')
  const photo = '/files/productos/menu-items/new.png'
  expect(await announce(photo, nobody)).toBe(413)
  expect(await announce(photo, nobody, 0.125)).toBe(403)
  expect(await announce(photo, stranger)).toBe(403)
  expect(await announce(photo, manager, 11)).toBe(400)
  expect(await announce(photo, manager)).toBe(null)
})

test('whoever sends much at once is told to wait; others are not', async () => {
  const [one, other] = [await staff(db, restaurant, 'Manager'), await staff(db, restaurant, 'Manager')]
  const answers = await Promise.all(
    Array.from({ length: 11 }, (_, n) => announce(`/files/productos/menu-items/${n}.png`, one)),
  )
  expect(answers.filter(status => status === 429)).toHaveLength(2)
  expect(await announce('/files/productos/menu-items/other.png', other)).toBe(null)
  for (const line of lines.splice(0)) line.destroy()
  await expect.poll(() => announce('/files/productos/menu-items/later.png', one)).toBe(null)
})

test('what nobody waits for any more is forgotten', async () => {
  const { db, tokens } = service.ground
  const manager = await staff(db, restaurant, 'Manager')
  const token = await tokens.sign('staff', manager.claims)
  const headers = { authorization: `Bearer ${token}`, 'content-type': 'application/json' }
  const dish = { local_id: restaurant, nombre: 'Sopa', precio_base: 3, descripcion: 'x'.repeat(1_500_000) }
  for (const nombre of ['Sopa', 'Arroz'])
    await fetch(`${service.url}/rest/productos`, {
      method: 'POST',
      headers,
      body: JSON.stringify({ ...dish, nombre }),
    })
  const path = `/rest/productos?local_id=eq.${restaurant}`
  for (let n = 0; n < 80; n++) {
    const line = connect(Number(new URL(service.url).port))
    line.end(`GET ${path}&limit=${n + 1} HTTP/1.1\r\nHost: x\r\nAuthorization: Bearer ${token}\r\n\r\n`, () =>
      line.destroy(),
    )
  }
  await expect.poll(async () => (await fetch(service.url + path, { headers })).status).toBe(200)
})
