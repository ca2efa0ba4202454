import { afterAll, beforeAll, expect, test } from 'vitest'
import { aRestaurant, staff } from '../../tests/support/callers.ts'
import { testService } from '../../tests/support/service.ts'
import type { Mail } from '../outside/mail.ts'
import type { Caller } from '../server/database/index.ts'
import type { Service } from '../server/server.ts'
import sendOrderReady from './send-order-ready.ts'

let service: Service
beforeAll(async () => {
  service = await testService()
})
afterAll(() => service.close())

test('the customer of an online order hears that it is ready, from its own kitchen only', async () => {
  const { db } = service.ground
  const restaurant = await aRestaurant(db)
  const order = async (estado: string, customer: object) => {
    const [{ id }] = await db.own(query =>
      query<{ id: string }>(
        `insert into public.comandas (local_id, tipo, estado, datos_cliente)
         values ($1::text::uuid, 'Para Llevar', $2, $3::text::jsonb) returning id`,
        [restaurant, estado, JSON.stringify(customer)],
      ),
    )
    return id
  }
  const sent: Mail[] = []
  const mail = { send: async (one: Mail) => void sent.push(one) }
  const send = (comanda_id: string, caller: Caller) =>
    sendOrderReady({ comanda_id }, caller, { ...service.ground, mail })

  const ana = { canal_reparto: 'web', email: 'ana@casa.es', nombre: 'Ana' }
  const ready = await order('listo', ana)
  const cook = await staff(db, restaurant, 'Cocina')
  await send(ready, cook)
  expect(sent).toMatchObject([{ to: 'ana@casa.es', subject: 'Tu pedido de Casa Paca está listo' }])
  expect(sent[0].text).toContain('Ya puedes pasar a recogerlo.')

  await expect(send(ready, await staff(db, await aRestaurant(db), 'Cocina'))).rejects.toThrow('No hay ningún')
  await expect(send(await order('en_cocina', ana), cook)).rejects.toThrow('No hay ningún')
  await expect(send(await order('listo', { nombre: 'Eva' }), cook)).rejects.toThrow('No hay ningún')
  expect(sent).toHaveLength(1)
})
