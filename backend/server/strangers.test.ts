import { connect } from 'node:net'
import { text } from 'node:stream/consumers'
import { expect, test } from 'vitest'
import { account, aRestaurant, staff } from '../../tests/support/callers.ts'
import { service, sql, startService } from '../../tests/support/site.ts'
import type { Caller } from './database/index.ts'
import { boundRows } from './strangers.ts'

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

test('an account that anybody can make does not fill the disk with orders', async () => {
  const { db, tokens } = service.ground
  const restaurant = await aRestaurant(db, 'nadie@paca.test')
  const owner = await account(db, 'nadie@paca.test')
  const token = await tokens.sign('account', { ...owner.claims, sub: restaurant })
  const [{ id }] = await sql<{ id: string }>(
    `insert into mesas (local_id, estado) values ($1::text::uuid, 'libre') returning id`,
    restaurant,
  )
  const order = () =>
    fetch(`${service.url}/rest/comandas`, {
      method: 'POST',
      headers: { 'content-type': 'application/json', authorization: `Bearer ${token}` },
      body: JSON.stringify({ local_id: restaurant, mesa_id: id, items: [{ nombre: 'Agua' }] }),
    })
  expect((await order()).status).toBe(201)
  await db.withAllRights(async query => {
    await query('set local session_replication_role = replica')
    await query('insert into comandas (local_id) select $1::text::uuid from generate_series(2, 10000)', [
      restaurant,
    ])
  })
  expect(await (await order()).json()).toMatchObject({ code: '54000' })
})

test('who has written millions of rows in a day goes on tomorrow, and nobody else waits', () => {
  const write = (sub: string, rows: number) => boundRows({ role: 'account', claims: { sub } }, rows)
  write('a script', 900_000)
  expect(() => write('a script', 200_000)).toThrow('Seguid mañana')
  write('an owner', 200_000)
})

test('whatever a cook asks for, the day goes on: what is refused fills nothing, and nobody stores it full for others', async () => {
  const { db, tokens } = service.ground
  const restaurant = await aRestaurant(db)
  const atWork = async (role: string): Promise<Caller> => {
    const { claims } = await staff(db, restaurant, role)
    return { role: 'staff', claims: { ...claims, local_id: restaurant } }
  }
  const [cook, waiter] = [await atWork('Cocina'), await atWork('Camarero')]
  const authorization = `Bearer ${await tokens.sign('staff', cook.claims)}`
  boundRows(cook, 498_000)
  for (let n = 0; n < 5; n++) {
    const { status } = await fetch(`${service.url}/rest/productos`, {
      method: 'POST',
      headers: { 'content-type': 'application/json', authorization },
      body: JSON.stringify({ local_id: restaurant, nombre: 'x'.repeat(1_500_000) }),
    })
    expect(status).toBe(403)
  }
  boundRows(cook, 1000)
  expect(() => boundRows(cook, 5000)).toThrow('Seguid mañana')
  boundRows(waiter, 200_000)
})

test('a demo that is full can still be looked at', async () => {
  const { db, tokens } = service.ground
  const restaurant = await aRestaurant(db)
  const { claims } = await staff(db, restaurant, 'Cajero')
  const visitor = { ...claims, local_id: restaurant, demo: true as const }
  const token = await tokens.sign('staff', { ...visitor, sub: restaurant })
  const call = async (name: string, body: object) => {
    const answer = await fetch(`${service.url}/rest/rpc/${name}`, {
      method: 'POST',
      headers: { 'content-type': 'application/json', authorization: `Bearer ${token}` },
      body: JSON.stringify(body),
    })
    return answer.status
  }
  boundRows({ role: 'staff', claims: visitor }, 9998)
  expect(await call('rpc_novedades', { p_local_id: restaurant, p_marcas: [] })).toBe(200)
  expect(await call('rpc_abrir_mesa', { p_mesa_id: restaurant, p_local_id: restaurant })).toBe(413)
})
