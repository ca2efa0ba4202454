/**
 * Customers, cooks, riders and cashiers do anything with an order for outside, in any order. After each moment its food, its money
 * and its tickets have to be right.
 */
import { expect, test } from 'vitest'
import { asOrdered } from '../../../domain/orders/as-ordered.ts'
import { movesOf } from '../../../domain/orders/kitchen-steps.ts'
import type { OrderLine } from '../../../domain/orders/order-line.ts'
import { quantityOf } from '../../../domain/orders/prices.ts'
import { isServed } from '../../../domain/orders/states.ts'
import { staff } from '../../../tests/support/callers.ts'
import {
  aPlatform,
  call,
  close,
  dish,
  type Order,
  openCounter,
  openTill,
  pay,
  restaurant,
  ride,
  save,
  sql,
  step,
} from '../../../tests/support/counter.ts'
import { dice } from '../../../tests/support/dice.ts'
import { db, service } from '../../../tests/support/site.ts'
import { take } from '../../../tests/support/steps.ts'

// Plays random moments on one order per seed, up to thirty of them. After each, the order is read
// afresh from the database together with what was paid, owed and put on tickets, and these must
// agree. Refusals are expected and go into the log, which accompanies the checks so that a failure
// shows the way that led there. The row just read becomes the order for the next moment, so every
// move starts from the current state.
openCounter()

/**
 * A state missing from a map falls back to `pagada` going forwards and `abierta` going backwards,
 * so `en_reparto` asks for one of these. Steps that do not fit the order are tried as well.
 */
const forwards: Record<string, string> = { abierta: 'en_cocina', en_cocina: 'listo', listo: 'en_reparto' }
const backwards: Record<string, string> = { listo: 'en_cocina', en_cocina: 'abierta' }

/** How many of a dish there are. */
const units = (lines: OrderLine[], name: string) =>
  lines.reduce((sum, line) => sum + (line.nombre === name ? quantityOf(line) : 0), 0)

const names = ['Paella', 'Vino', 'Flan']

test.each([
  7_368_787, 66_319_083, 125_269_379, 471_602_368, 810_566_570, 921_098_375, 1_547_445_270, 2_070_629_147,
])('whatever happens to order %i', async seed => {
  const { upTo, often, one } = dice(seed)
  await sql(`update locales set nif_fiscal = 'B12345678' where id = $here`)
  const cook = await staff(db, restaurant, 'Cocina')
  const platform = await aPlatform()
  let till = await openTill()
  // The same dish may be drawn for several lines, which is why the checks add up units by name
  // instead of comparing lines. The channel mostly stays as passed in, and sometimes changes to
  // the platform or to none.
  const wish = (canal_reparto?: string | null) => ({
    tipo: one(['Para Llevar', 'Domicilio']),
    items: Array.from({ length: 1 + upTo(3) }, () => dish(one(names), 10, { cantidad: 1 + upTo(3) })),
    datos_cliente: { canal_reparto: often(0.2) ? one([platform, null]) : canal_reparto },
  })

  const moments: Record<string, (order: Order) => Promise<unknown>> = {
    async change(order) {
      const wanted = wish(order.datos_cliente.canal_reparto)
      const { comanda } = await save({ id: order.id, ...wanted })
      for (const name of names) {
        const all = units(wanted.items, name)
        expect(units(asOrdered(comanda.items), name)).toBe(all)
        // nothing that was done is cooked again
        const [was, is] = [order, comanda].map(({ items }) => units(items.filter(isServed), name))
        // With 3 served and 5 wanted, 3 stay served; with 3 served and 2 wanted, 2 do.
        expect(is).toBe(Math.min(was, all))
      }
    },
    forwards: order => step(order, forwards[order.estado] ?? 'pagada'),
    backwards: order => step(order, backwards[order.estado] ?? 'abierta'),
    close: order => step(order, 'pagada'),
    accept: order => ride('aceptar', order),
    collect: order => ride('recoger', order),
    deliver: order => ride('entregar', order),
    // Asks first what is owed and pays exactly that, as earlier payments and changes may have
    // moved the sum away from the order's total.
    async charge(order) {
      const [{ due }] = await sql(
        `select private.owed_for(o)::float as due from comandas o where id = '${order.id}'`,
      )
      await pay(order, due as number)
    },
    cook: order => {
      const a = one(['en_pase', 'servido', 'en_cocina'] as const)
      const platos = movesOf(order, () => (often(0.5) ? a : undefined))
      return take(service, cook, [order.id], { que: 'mover', platos })
    },
    // Opens the next till at once, so that later payments have one to go into.
    async closeTill() {
      await close(till)
      till = await openTill()
    },
    cancel: order => call('rpc_cancelar_pedido', { p_comanda_id: order.id, p_pagado: order.pagado }),
  }

  let order = (await save(wish())).comanda
  const log: string[] = []
  for (let moment = 0; moment < 30 && !['pagada', 'cancelada'].includes(order.estado); moment++) {
    // `slice` drops the last key, so `cancel` has to stay last in `moments`. It returns only
    // through the final entry, and seldom, because a cancelled order ends the run. `change` and
    // `cook` are in the list twice and so come up more often.
    const what = one([
      ...Object.keys(moments).slice(0, -1),
      'change',
      'cook',
      often(0.2) ? 'cancel' : 'accept',
    ])
    // much is refused, with a word; what is done has to be right
    const refused = await moments[what](order).then(
      () => '',
      error => {
        // A failed expectation inside a moment must not be mistaken for a refusal.
        if (error.name === 'AssertionError') throw error
        return error.message
      },
    )
    // `ticketed` adds up the tickets of the whole restaurant, so it can equal `paid` only while no
    // other order there has any. Without tickets the sum is null, hence the `?? 0` below.
    const [now] = await sql<Order & Record<'paid' | 'ticketed' | 'owed', number>>(
      `select o.*, private.taken_for(id)::float as paid, private.owed_for(o)::float as owed, (
           select sum(total)::float from tickets_fiscales where local_id = $here) as ticketed
         from comandas o where id = '${order.id}'`,
    )
    log.push(
      `${what} → ${now.estado}: ${now.items.map(line => `${line.cantidad} ${line.nombre} ${line.estado_item}`)} ${refused}`,
    )
    const said = log.join('\n')
    if (['listo', 'entregado', 'pagada', 'cancelada'].includes(now.estado))
      expect(now.por_servir, said).toBe(false)
    expect(now.ticketed ?? 0, said).toBeCloseTo(now.paid, 5)
    // Changing a paid order may leave a difference: 30 taken and 20 owed fit a total of 50.
    if (now.pagado) expect(now.paid + now.owed, said).toBeCloseTo(Number(now.total), 5)
    // When the platform collects the money, the order counts as paid and nothing is owed here,
    // whatever was changed since.
    if (now.datos_cliente.tipo_cobro === 'plataforma' && now.estado !== 'cancelada')
      expect([now.pagado, now.owed], said).toEqual([true, 0])
    order = now
  }
})
