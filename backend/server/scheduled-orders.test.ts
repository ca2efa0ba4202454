/** The service sends orders for later to the kitchen by itself, however many processes look. */
import { expect, test, vi } from 'vitest'
import { aRestaurant } from '../../tests/support/callers.ts'
import { testService } from '../../tests/support/service.ts'
import { sendWhenDue } from './scheduled-orders.ts'

test('of three processes one sends an order whose time has come, with no till open', async () => {
  const service = await testService()
  const { db } = service.ground
  const restaurant = await aRestaurant(db)
  const all = (sql: string) => db.withAllRights(query => query(sql, [restaurant]))
  await all(`insert into comandas (local_id, tipo, estado, datos_cliente) select $1::text::uuid, 'Para Llevar', 'pendiente_pago',
    jsonb_build_object('hora_recogida', to_char((now() + interval '5 minutes') at time zone 'Europe/Madrid', 'YYYY-MM-DD"T"HH24:MI'))
    from generate_series(1, 20)`)
  const processes = [1, 2, 3].map(() => sendWhenDue(db))
  const stand = () =>
    all('select distinct estado, version from comandas where local_id = $1::text::uuid order by version')
  await vi.waitFor(async () => expect(await stand()).toEqual([{ estado: 'en_cocina', version: 1 }]), 5000)
  for (const process of processes) process.stop()
  await service.close()
})
