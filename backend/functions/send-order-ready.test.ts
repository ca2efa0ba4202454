/*
 * Runs the order-ready function against the test service's database, with a mail object of its own
 * that collects mails in a list. The helper for orders inserts rows either with all rights or as a
 * given caller, and the send helper swaps that mail object into the service's ground. The first
 * test shares the list of sent mails and the switch that makes the mail fail, so its steps build
 * on each other. The second sends nothing and checks only what the database refuses.
 */
import { expect, test } from 'vitest'
import { account, aRestaurant, staff } from '../../tests/support/callers.ts'
import { db, service, startService } from '../../tests/support/site.ts'
import type { Mail } from '../outside/mail.ts'
import type { Caller } from '../server/database/index.ts'
import sendOrderReady from './send-order-ready.ts'

startService()

const ana = { canal_reparto: 'web', email: 'ana@casa.es', nombre: 'Ana' }

/** Made by the service itself, or by a caller. */
async function order(restaurant: string, estado: string, customer: object, by?: Caller) {
  const values = [restaurant, estado, JSON.stringify(customer)]
  const sql = `insert into public.comandas (local_id, tipo, estado, datos_cliente, items)
    values ($1::text::uuid, 'Para Llevar', $2, $3::text::jsonb, '[{"nombre": "Arroz", "precio_unitario": 9}]') returning id`
  const [{ id }] = await (by
    ? db.as(by, query => query<{ id: string }>(sql, values))
    : db.withAllRights(query => query<{ id: string }>(sql, values)))
  return id
}

const sent: Mail[] = []
let isDown = false
const mail = {
  isKept: false,
  async send(one: Mail) {
    if (isDown) throw new Error('down')
    sent.push(one)
  },
}
const send = (comanda_id: string, caller: Caller) =>
  sendOrderReady({ comanda_id }, caller, { ...service.ground, mail })

test('the customer of an online order hears once that it is ready, from its own kitchen only', async () => {
  const restaurant = await aRestaurant(db)
  const ready = await order(restaurant, 'listo', ana)
  const cook = await staff(db, restaurant, 'Cocina')
  isDown = true
  // A refused mail must take its row out of private.told_ready again. If the row stayed, the
  // second attempt would resolve with enviado false instead of throwing, and the customer would
  // hear nothing once the mail works.
  for (let time = 0; time < 31; time++) await expect(send(ready, cook)).rejects.toThrow('no lo ha aceptado')
  isDown = false
  await send(ready, cook)
  await send(ready, cook)
  expect(sent).toMatchObject([{ to: 'ana@casa.es', subject: 'Tu pedido está listo' }])
  expect(sent[0].text).toContain('Ya puedes pasar a recogerlo.')

  // A cook of another restaurant, an order still in the kitchen and an order without web channel
  // and address all end in the same 404.
  await expect(send(ready, await staff(db, await aRestaurant(db), 'Cocina'))).rejects.toThrow('No hay ningún')
  await expect(send(await order(restaurant, 'en_cocina', ana), cook)).rejects.toThrow('No hay ningún')
  await expect(send(await order(restaurant, 'listo', { nombre: 'Eva' }), cook)).rejects.toThrow(
    'No hay ningún',
  )
  expect(sent).toHaveLength(1)
})

test('nobody makes up an online order to send mail with it', async () => {
  const stranger = await account(db, 'stranger@casa.es')
  const restaurant = await aRestaurant(db, 'stranger@casa.es')
  await expect(order(restaurant, 'listo', ana, stranger)).rejects.toMatchObject({ code: '42501' })
  // The service makes this order without a channel, so the stranger's update is what would turn it
  // into an online one.
  const id = await order(restaurant, 'listo', { ...ana, canal_reparto: null })
  const turn = (customer: object) =>
    db.as(stranger, query =>
      query('update comandas set datos_cliente = $2::text::jsonb where id = $1::text::uuid', [
        id,
        JSON.stringify(customer),
      ]),
    )
  await expect(turn(ana)).rejects.toMatchObject({ code: '42501' })
})
