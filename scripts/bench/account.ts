/** How long a waiter waits for an order to be stored while an account, such as anybody can make, asks for heavy work without end. */
import { randomUUID } from 'node:crypto'
import { setTimeout as pause } from 'node:timers/promises'
import { dice } from '../../backend/demo/dice.ts'
import { pins, restaurantId } from '../../backend/demo/restaurant.ts'
import { draft } from '../../tests/support/campaigns.ts'
import { type Figure, median, quantile } from './figures.ts'
import { fiveDishes, fullHouse } from './restaurant.ts'
import { ask, signIn, startService } from './service.ts'

const orders = 50
/** A full house sends an order every half minute; here it sends ten a second. */
const between = 100
const together = 8

export async function measureAccount(): Promise<Figure[]> {
  const { url, stop } = await startService(await fullHouse())
  const waiter = await signIn(url, pins.waiter)
  const tables: { id: string }[] = JSON.parse(
    await ask(url, '/rest/mesas?select=id&numero_mesa=neq.MUR', waiter),
  )
  const roll = dice(19)

  async function measureOrders() {
    const times: Promise<number>[] = []
    for (let order = 0; order < orders; order++) {
      const from = performance.now()
      const { id } = tables[order % tables.length]
      const sent = { local_id: restaurantId, mesa_id: id, items: fiveDishes(roll) }
      times.push(ask(url, '/rest/comandas', waiter, sent).then(() => performance.now() - from))
      await pause(between)
    }
    return Promise.all(times)
  }

  const { access_token: account } = JSON.parse(
    await ask(url, '/auth/sign-up', undefined, { email: 'nueva@casa.es', password: 'secreto' }),
  )
  const { id: local_id } = JSON.parse(await ask(url, '/functions/create-free-restaurant', account, {}))
  const mail = {
    ...draft,
    id: randomUUID(),
    local_id,
    email_html: '<div>'.repeat(400) + '</p>'.repeat(40_000),
    // so that it is refused in the end, after all the work
    tipo: 'ninguno',
  }
  const dishes = Array.from({ length: 2000 }, () => ({ local_id, nombre: 'Sopa', precio_base: 1 }))

  await measureOrders()
  const alone = await measureOrders()
  let isOver = false
  const heap = Array.from({ length: together }, async (_, place) => {
    const [path, body] = place % 2 ? ['/functions/save-campaign', mail] : ['/rest/productos', dishes]
    while (!isOver) await ask(url, path, account, body).catch(() => {})
  })
  const beside = await measureOrders()
  isOver = true
  await Promise.all(heap)
  await stop()
  return [
    { what: 'Guardar un pedido, mediana', measured: median(alone), unit: 'ms' },
    { what: 'Lo mismo junto a una cuenta que no para', measured: median(beside), most: 50, unit: 'ms' },
    { what: 'Lo mismo, 95 de cada 100', measured: quantile(beside, 0.95), most: 300, unit: 'ms' },
  ]
}
