/** Diners pay on the trial card page, whose guests are played here. */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { aRestaurant, callFunction, nobody } from '../../tests/support/callers.ts'
import { testService } from '../../tests/support/service.ts'
import type { Caller, Database } from '../server/database/index.ts'
import type { Service } from '../server/server.ts'
import confirmTablePayment from './confirm-table-payment.ts'
import createTablePayment from './create-table-payment.ts'

let service: Service
let db: Database
let restaurant: string
let table: string
let atTable: Caller

beforeAll(async () => {
  service = await testService()
  db = service.ground.db
})
afterAll(() => service.close())
beforeEach(async () => {
  restaurant = await aRestaurant(db)
  const token = randomUUID()
  atTable = { ...nobody, tableToken: token }
  ;[{ id: table }] = await all<{ id: string }>(
    `insert into mesas (local_id, numero_mesa, qr_code_data) values ('${restaurant}', '7', '${token}') returning id::text`,
  )
})

const all = <Row = Record<string, unknown>>(sql: string) => db.withAllRights(query => query<Row>(sql))

/** A phone whose diner has joined and ordered dishes at these prices. */
async function diner(name: string, ...prices: number[]) {
  const device = randomUUID()
  const id = await callFunction<string>(db, atTable, 'rpc_unirse_mesa', {
    p_nombre: name,
    p_device_id: device,
  })
  if (prices.length) await order(prices, { comensal_id: id, comensal_nombre: name })
  return device
}

const order = (prices: number[], more: object = {}) => {
  const lines = prices.map((price, n) => ({
    id: randomUUID(),
    nombre: `Plato ${n}`,
    precio_unitario: price,
    ...more,
  }))
  return all(
    `insert into comandas (local_id, mesa_id, items) values ('${restaurant}', '${table}', '${JSON.stringify(lines)}')`,
  )
}

interface Opened {
  url?: string
  session_id: string
  paid?: boolean
}

const open = (device: string, mode: string, amount: number, more: object = {}) =>
  createTablePayment(
    {
      id: randomUUID(),
      device_id: device,
      mode,
      amount,
      return_url: `${service.url}/customer-app/?token=x`,
      ...more,
    },
    atTable,
    service.ground,
  ) as Promise<Opened>

const onCardPage = (session: string, method = 'GET') =>
  fetch(`${service.url}/tarjeta/pagos/${session}`, { method }).then(answer => answer.json())

const confirm = (session_id: string) => confirmTablePayment({ session_id }, atTable, service.ground)

test('the whole bill is paid once, also when the phone never comes back', async () => {
  const ana = await diner('Ana', 12.5, 3)
  const { url, session_id } = await open(ana, 'all', 15.5)
  expect(url).toContain('/tarjeta/?pago=')
  expect(await confirm(session_id)).toMatchObject({ estado: 'pendiente' })
  await onCardPage(session_id, 'PUT')
  await expect
    .poll(() => all(`select estado from mesas where id = '${table}'`), { timeout: 8000 })
    .toEqual([{ estado: 'libre' }])
  expect(await confirm(session_id)).toMatchObject({ estado: 'pagado', importe: 15.5 })
})
