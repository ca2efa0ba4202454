/** Whoever comes to a table joins those who sit there, or begins a party of their own, which inherits nothing. */
import { randomUUID } from 'node:crypto'
import { beforeEach, expect, test } from 'vitest'
import type { TableNow } from '../../../domain/diners.ts'
import type { OrderLine } from '../../../domain/orders/order-line.ts'
import { aRestaurant, callFunction, literal, nobody, staff } from '../../../tests/support/callers.ts'
import { db, sql, startService } from '../../../tests/support/site.ts'
import type { Caller } from '../../server/database/index.ts'

startService()

let restaurant: string
let waiter: Caller

beforeEach(async () => {
  restaurant = await aRestaurant(db)
  waiter = await staff(db, restaurant, 'Camarero')
})

/**
 * Returns the steps a test can take at one table, each bound to its id and its token. That way
 * several tables can be used side by side without the steps of one reaching another.
 */
async function aTable() {
  const token = randomUUID()
  const [{ id }] = await sql<{ id: string }>(
    `insert into mesas (local_id, numero_mesa, qr_code_data) values ('${restaurant}', '1', '${token}') returning id`,
  )
  // Calls a function as somebody without an account who holds the code of this table, which is how
  // a guest's phone comes in.
  const call = <Answer>(name: string, given: object) =>
    callFunction<Answer>(db, { ...nobody, tableToken: token }, name, given)
  // The device id is made from the name, so joining twice as 'Ana' is the same phone coming back,
  // while 'Luis' is another phone.
  const join = (name: string, p_somos_otros = false) =>
    call<string>('rpc_unirse_mesa', { p_nombre: name, p_device_id: `movil-de-${name}`, p_somos_otros })
  // The waiter may say which seating the order is for. Left as null, the database has to decide
  // whether it belongs to those who sat there or to a new party.
  const order = (estado_item: OrderLine['estado_item'], p_sesion_id: string | null = null) =>
    db.as(waiter, query =>
      query(
        `insert into comandas (local_id, mesa_id, sesion_id, items) values ('${restaurant}', '${id}', ${literal(p_sesion_id)},
          ${literal([{ nombre: 'Lubina', precio_unitario: 18, estado_item }])})`,
      ),
    )
  return {
    id,
    join,
    order,
    call,
    seating: async () =>
      (await sql<{ now: string }>(`select sesion_actual_id as now from mesas where id = '${id}'`))[0].now,
    seenBy: (name: string) => call<TableNow>('rpc_mi_mesa', { p_device_id: `movil-de-${name}` }),
    // Writes into the shared cart directly and takes the seating from the diner's own row, so the
    // dish lands in the party that this diner joined.
    choose: (diner: string) =>
      sql(`insert into carrito_compartido (local_id, mesa_id, sesion_id, comensal_id, item_data, lineas)
        select local_id, '${id}', sesion_id, id, '{"nombre": "Bravas"}', '[{"nombre": "Bravas", "precio_unitario": 6}]'
        from comensales where id = '${diner}'`),
    change: (columns: string) => sql(`update mesas set ${columns} where id = '${id}'`),
    // The orders and the amount both come from the bill of the table, so this pays all that is
    // open at that moment. Orders have to be placed before it, and whatever comes later is unpaid.
    payByPhone: () =>
      sql(`select private.charge_table(id, sesion_actual_id, (private.bill_of(m)).orders, (private.bill_of(m)).due,
        'Tarjeta (QR)', '${randomUUID()}', null, null, 0, 0) from mesas m where id = '${id}'`),
    // Sets the last sign of life of the phones one minute back instead of waiting. It finds them
    // through the current seating of the table, so it has to run before anyone else begins a new
    // one.
    putPhonesAway: () =>
      sql(`update comensales set ultima_conexion = now() - interval '1 minute'
        where sesion_id = (select sesion_actual_id from mesas where id = '${id}')`),
  }
}

type Place = Awaited<ReturnType<typeof aTable>>
const member = () =>
  sql<{ id: string }>(`insert into clientes (local_id, nombre) values ('${restaurant}', 'Eva') returning id`)

/** Ana sits there with her phone, and this has happened since. */
const before: Record<string, (table: Place, ana: string) => Promise<unknown>> = {
  'has the menu in hand': async () => {},
  'has looked at the menu': table => table.putPhonesAway(),
  'has left dishes in the cart': async (table, ana) => {
    await table.choose(ana)
    await table.putPhonesAway()
  },
  'is a member of the club': async (table, ana) => {
    await sql(`update comensales set cliente_id = '${(await member())[0].id}' where id = '${ana}'`)
    await table.putPhonesAway()
  },
  'was seated by the staff': async table => {
    // Setting the number of guests stands for the staff having seated them. That alone keeps the
    // party in place, even with its phones away.
    await table.change('pax = 2')
    await table.putPhonesAway()
  },
  'has ordered': async table => {
    await table.order('servido')
    await table.putPhonesAway()
  },
  'has paid and waits for a dish': async table => {
    await table.order('en_cocina')
    await table.payByPhone()
  },
  'has paid, and left while a dish was to come': async table => {
    await table.order('en_cocina')
    await table.payByPhone()
    await table.putPhonesAway()
  },
  'has paid and chooses more': async (table, ana) => {
    await table.order('en_cocina')
    await table.payByPhone()
    await table.choose(ana)
  },
  'has paid and left dishes in the cart': async (table, ana) => {
    await table.order('en_cocina')
    await table.payByPhone()
    await table.choose(ana)
    await table.putPhonesAway()
  },
  'has paid and got all of it': async table => {
    await table.order('en_cocina')
    await table.payByPhone()
    // Serves the paid dish afterwards: the path {0,estado_item} is the state of the first line.
    // With nothing more to come, the party is over for everyone but Ana, even though her phone is
    // still in hand.
    await sql(
      `update comandas set items = jsonb_set(items, '{0,estado_item}', '"servido"') where mesa_id = '${table.id}'`,
    )
  },
}

const [hers, own] = ['with her', 'anew']

// The columns follow the list of comers below, without Ana. Take 'has looked at the menu': Luis
// begins anew whether or not he says so, a waiter who names her seating still reaches her, and one
// who names none starts a new party.
test.each<[was: keyof typeof before, phone: string, others: string, staffForHer: string, staff: string]>([
  ['has the menu in hand', hers, hers, hers, hers],
  ['has looked at the menu', own, own, hers, own],
  ['has left dishes in the cart', hers, own, hers, hers],
  ['is a member of the club', hers, own, hers, hers],
  ['was seated by the staff', hers, hers, hers, hers],
  ['has ordered', hers, hers, hers, hers],
  ['has paid and waits for a dish', own, own, hers, own],
  ['has paid, and left while a dish was to come', own, own, own, own],
  ['has paid and chooses more', hers, hers, hers, hers],
  ['has paid and left dishes in the cart', hers, own, hers, hers],
  ['has paid and got all of it', own, own, own, own],
])(
  'where Ana %s, another phone sits down %s, or %s if they say so; staff do who act for her %s, others %s',
  async (was, ...expected) => {
    // The order matters: the results are compared by position with the columns above. Ana comes
    // first and has no column, because she is expected to find her own seating in every case.
    const comers: ((table: Place, seating: string) => Promise<unknown>)[] = [
      table => table.join('Ana'),
      table => table.join('Luis'),
      table => table.join('Luis', true),
      (table, seating) => table.order('en_cocina', seating),
      table => table.order('en_cocina'),
    ]
    // Each comer gets a fresh table with the same history, since one arrival may already change
    // the seating that the next one would find.
    const found = comers.map(async come => {
      const table = await aTable()
      await before[was](table, await table.join('Ana'))
      const seating = await table.seating()
      await come(table, seating)
      // The outcome is read from the seating id alone: unchanged means the comer joined Ana's
      // party, any other id means a new one.
      return (await table.seating()) === seating ? hers : own
    })
    expect(await Promise.all(found)).toEqual([hers, ...expected])
  },
)

test('the next party reads nothing of the one that has paid, and pays only its own; the paid dish still comes', async () => {
  const table = await aTable()
  const ana = await table.join('Ana')
  await table.order('en_cocina')
  // Discount, call and club member are set before paying, so that there is something the next
  // party could wrongly inherit.
  await table.change(`descuento_aplicado = true, valor_descuento_actual = '-50%', llamada_camarero = true,
    cliente_id = '${(await member())[0].id}'`)
  // Has to be read before Luis joins: from then on the table points at his seating, and Ana's
  // farewell can be found through this id alone.
  const seating = await table.seating()
  await table.payByPhone()
  const empty = { estado: 'libre', comensales: [], carrito: [], beneficio: null, cuenta: null }
  // Luis has only looked and not joined yet. The table already appears free to him, although the
  // dish that was paid for is still in the kitchen.
  expect(await table.seenBy('Luis')).toMatchObject({ ...empty, quiza_otros: false })

  await table.join('Luis')
  await table.order('en_cocina')
  // Two orders of 18 were placed at this table, but 18 is owed and one dish is to come. Lists are
  // matched at full length, so Ana's order would show up here as a second entry.
  expect(await table.seenBy('Luis')).toMatchObject({
    comensales: [{ nombre: 'Luis' }],
    carrito: [],
    beneficio: null,
    cliente_id: null,
    llamada_camarero: false,
    cuenta: { pendiente: 18, pagado: 0, por_llegar: [{ linea: { nombre: 'Lubina' } }] },
  })
  expect(await table.seenBy('Ana')).toMatchObject(empty)
  // The table no longer shows Ana anything, but with the old seating and her own device id she
  // still learns that she has paid and that her dish is in the kitchen.
  expect(
    await table.call('rpc_despedida', { p_sesion_id: seating, p_device_id: 'movil-de-Ana' }),
  ).toMatchObject({
    estado: 'pagada',
    yo: ana,
    por_llegar: [{ que: 'en_cocina', linea: { nombre: 'Lubina' } }],
  })
})

test('who scans where dishes were left in a cart is asked, and sees none of them before', async () => {
  const table = await aTable()
  await table.choose(await table.join('Ana'))
  await table.putPhonesAway()
  // The dish was left by a phone that is away, so Luis is told there may be others and is shown no
  // names and no cart. Once he joins without calling his party another one, the same cart is his
  // to see.
  expect(await table.seenBy('Luis')).toMatchObject({ quiza_otros: true, comensales: [], carrito: [] })
  await table.join('Luis')
  expect(await table.seenBy('Luis')).toMatchObject({ carrito: [{ item_data: { nombre: 'Bravas' } }] })
})

test('where the waiter has an order already, «Somos otros» forgets the phones before and keeps the bill', async () => {
  const table = await aTable()
  await table.choose(await table.join('Ana'))
  await table.putPhonesAway()
  const seating = await table.seating()
  // Names the seating, so the order goes to the party that was there. From now on there is a bill,
  // and the seating can no longer simply be replaced.
  await table.order('en_cocina', seating)
  expect(await table.seenBy('Luis')).toMatchObject({ quiza_otros: true, comensales: [], cuenta: null })
  await table.join('Luis', true)
  // The seating id is still the same and the 18 is still owed, but Ana and her cart are gone from
  // it.
  expect(await table.seenBy('Luis')).toMatchObject({
    sesion: { id: seating },
    comensales: [{ nombre: 'Luis' }],
    carrito: [],
    cuenta: { pendiente: 18 },
  })
})

test('two phones that scan at once are one party', async () => {
  const table = await aTable()
  await Promise.all(['Ana', 'Luis', 'Eva'].map(name => table.join(name)))
  // Three seats in one seating: had any of the three calls begun a party of its own, Ana would see
  // fewer phones.
  expect((await table.seenBy('Ana')).comensales).toHaveLength(3)
})
