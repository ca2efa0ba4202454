/** The club on the diners' phones: what a member has is spent once, and nothing of it is lost or made, whoever acts at once. */
import { randomUUID } from 'node:crypto'
import { beforeEach, expect, test } from 'vitest'
import type { Prize } from '../../../domain/club.ts'
import type { OrderLine } from '../../../domain/orders/order-line.ts'
import type { TableBill } from '../../../domain/orders/table-bill.ts'
import {
  account,
  aRestaurant,
  callFunction,
  literal,
  nobody,
  sendCart,
  staff,
} from '../../../tests/support/callers.ts'
import { db, service, sql, startService } from '../../../tests/support/site.ts'
import { takeOff } from '../../../tests/support/steps.ts'
import takeClubPrize from '../../functions/take-club-prize.ts'
import { forDiner } from '../../server/at-table.ts'
import type { Caller } from '../../server/database/index.ts'

// Plays whole visits of club members at a table: they enter with a phone, put cashback, prizes or
// free menus in the shared cart, send it, and see what is owed and what is left on the balance. A
// benefit is taken from the member when it enters the cart, and the tests follow it from there to
// the bill or back. Calls are often made twice or at once, because a benefit must be counted once
// whatever the order of arrival. The helpers read `restaurant` and `table` at the moment of the
// call, so a test that replaces these moves the later steps elsewhere.
startService()

let restaurant: string
let table: string
let eva: Caller

// The order matters: `add` needs the restaurant, and `guest` reads the code of the table.
beforeEach(async () => {
  restaurant = await aRestaurant(db)
  table = await add('mesas', { numero_mesa: '1', qr_code_data: randomUUID() })
  eva = await guest(`${randomUUID()}@casa.es`)
})

/**
 * Writes straight into a table as the setup, always for the current restaurant. The values must
 * suit `literal`, as they go into the text of the statement.
 */
async function add(to: string, row: Record<string, unknown>) {
  const [{ id }] = await sql<{ id: string }>(
    `insert into ${to} (${['local_id', ...Object.keys(row)]})
     values (${[restaurant, ...Object.values(row)].map(literal)}) returning id`,
  )
  return id
}

/** Somebody at the table, signed in with an address or not. */
async function guest(email?: string): Promise<Caller> {
  // The code is read from the row, so a test that replaces `table` gets guests of the new one.
  const [{ token }] = await sql<{ token: string }>(
    `select qr_code_data as token from mesas where id = '${table}'`,
  )
  // Without an address the claims are empty: such a guest has the token of the table and nothing
  // else.
  return { ...nobody, claims: email ? (await account(db, email)).claims : {}, tableToken: token }
}

const phone = 'movil-de-eva'
/**
 * The device is passed apart from the caller, so one account can enter with several phones.
 */
const enter = (who: Caller, device = phone, name?: string) =>
  callFunction<{ id: string; nombre: string }>(db, who, 'rpc_entrar_club', {
    p_device_id: device,
    p_nombre: name,
  })
/**
 * The id is that of the cart row and serves as the key of the call: a test that repeats it sends
 * the same request again.
 */
const cashback = (who: Caller, amount: number, id: string = randomUUID(), device = phone) =>
  callFunction(db, who, 'rpc_cashback_en_carrito', { p_device_id: device, p_id: id, p_importe: amount })
/**
 * With `reward` a prize that is already paid for and waiting is taken up again; without it, points
 * are spent. `shown` is the cost that the phone displayed.
 */
const prize = (who: Caller, product: string, id: string, reward?: string, shown?: number) =>
  takeClubPrize(
    { id, device_id: phone, producto_id: product, recompensa_id: reward, puntos: shown },
    who,
    service.ground,
  )
/**
 * An amount of 0 takes the row out of the cart.
 */
const remove = (who: Caller, id: string, device = phone) =>
  callFunction(db, who, 'rpc_cantidad_en_carrito', { p_device_id: device, p_id: id, p_cantidad: 0 })

const send = (who: Caller) => sendCart(db, table, who)

/** A dish in the cart of whoever sits there with this phone. */
const eat = (price: number, device = phone, id: string = randomUUID()) =>
  sql(`insert into carrito_compartido (id, local_id, mesa_id, sesion_id, comensal_id, item_data, lineas)
    select '${id}', '${restaurant}', '${table}', sesion_id, id, '{"nombre": "Arroz"}',
      '[{"nombre": "Arroz", "cantidad": 1, "precio_unitario": ${price}}]'
    from comensales where device_id = '${device}' and local_id = '${restaurant}'`)

/**
 * The cast to float gives numbers that can be compared; a numeric arrives as text.
 */
const balance = async (id: string) =>
  (await sql(`select puntos, saldo_cashback::float as cashback from clientes where id = '${id}'`))[0]

/**
 * Sets both balances instead of adding to them, so leaving out the points makes them 0.
 */
const give = (id: string, cashback: number, points = 0) =>
  sql(`update clientes set saldo_cashback = ${cashback}, puntos = ${points} where id = '${id}'`)

/**
 * Asked by a new guest without an account, so the sum is what the table owes and not what one
 * member sees.
 */
const due = async () =>
  (await callFunction<{ pendiente: number }>(db, await guest(), 'rpc_cuenta_mesa', { p_mesa_id: table }))
    .pendiente

test('a verified address leads to its own member, however often and from wherever, and to nobody else’s', async () => {
  const [first, second] = ['ana@casa.es', 'bea@casa.es'].map(email => `${randomUUID()}${email}`)
  // Two rows carry the same address, one in capitals. The older one, with its 7 points, has to be
  // found by all four phones.
  const known = await add('clientes', { nombre: first, email: first.toUpperCase(), puntos: 7 })
  await add('clientes', { nombre: 'Más nueva', email: first })
  const ana = await guest(first)
  // Four phones at once: without a safeguard each could make or choose a member of its own.
  const entered = await Promise.all([1, 2, 3, 4].map(n => enter(ana, `telefono-${n}`, 'Ana Paz')))
  expect(entered.map(({ id }) => id)).toEqual(Array(4).fill(known))
  expect(entered[0].nombre).toBe('Ana Paz')
  // the address in the row is the till's to write: it gives nobody the balance of an account
  await sql(`update clientes set email = '${second}' where id = '${known}'`)
  const bea = await enter(await guest(second), 'telefono-5')
  expect(bea.id).not.toBe(known)
  // Ana still reaches her row although its address is now another: the first entry has tied it to
  // her account.
  expect((await enter(ana)).id).toBe(known)
  expect(await sql(`select cliente_id from mesas where id = '${table}'`)).toEqual([{ cliente_id: known }])

  await expect(enter(await guest())).rejects.toThrow('Entra en el Club con tu email.')
  const unconfirmed = await account(db, `${randomUUID()}@casa.es`, { confirmed: false })
  // The token of the table is good, but the address isn't confirmed. 42501 is PostgreSQL's code
  // for a missing privilege.
  await expect(enter({ ...ana, claims: unconfirmed.claims })).rejects.toMatchObject({ code: '42501' })
})

test('who pays at the till reads on the phone what the payment has earned; the others at the table do not', async () => {
  const { id } = await enter(eva)
  await enter(await guest(`${randomUUID()}@casa.es`), 'movil-de-ana')
  // `eat` takes the session and the guest from the row of the device in `comensales`, so somebody
  // must have entered with that phone first; otherwise it inserts nothing.
  await eat(20)
  await send(eva)
  const bill = await callFunction<TableBill>(db, eva, 'rpc_cuenta_mesa', { p_mesa_id: table })
  // `p_comandas` is written as a PostgreSQL array, `{id,id}`, and `p_socio_id` says which member
  // earns.
  await callFunction(db, await staff(db, restaurant, 'Cajero'), 'rpc_cobrar_mesa', {
    p_mesa_id: table,
    p_sesion_id: bill.sesion_id,
    p_comandas: `{${bill.comandas.map(order => order.id)}}`,
    p_importe: 20,
    p_metodo_pago: 'Efectivo',
    p_idempotency_key: randomUUID(),
    p_socio_id: id,
  })
  // Eva asks both times; only the device differs, so the answer depends on the phone and its
  // guest.
  const earned = async (device: string) =>
    (
      await callFunction<{ ganado: object | null }>(db, eva, 'rpc_despedida', {
        p_sesion_id: bill.sesion_id,
        p_device_id: device,
      })
    ).ganado
  // A payment of 20 earns 200 points and 1 in cashback here, that is 10 points and 0.05 for each
  // unit paid.
  expect(await earned(phone)).toEqual({ puntos: 200, cashback: 1, total_puntos: 200, premio_desde: null })
  expect(await earned('movil-de-ana')).toBeNull()
})

test('cashback in the cart comes off the balance once, never beyond what is owed, and back with its row', async () => {
  const { id } = await enter(eva)
  await give(id, 30)
  await eat(12)
  const row = randomUUID()
  // Three calls with one row id take 5 once: 30 - 5 = 25.
  await Promise.all([1, 2, 3].map(() => cashback(eva, 5, row)))
  expect(await balance(id)).toMatchObject({ cashback: 25 })
  // The dish costs 12 and 5 is already covered, so 7 is the most that still fits. One cent more is
  // refused.
  await expect(cashback(eva, 7.01)).rejects.toThrow('La mesa debe menos')
  await remove(eva, row)
  // The second removal finds no row and must not give the 5 back again.
  await remove(eva, row)
  // the first call arrives once more
  await cashback(eva, 5, row)
  // A row id that was used and removed stays used: the late repeat takes nothing, and the balance
  // is 30 again.
  expect(await balance(id)).toMatchObject({ cashback: 30 })

  await cashback(eva, 12)
  // another guest takes the dish out, and orders a cheaper one
  await sql(`delete from carrito_compartido where item_data ->> 'nombre' = 'Arroz' and mesa_id = '${table}'`)
  await eat(8)
  // 12 was taken for a table that now owes just 8. Sending cuts the benefit to 8 and returns the
  // other 4, hence 22 left and nothing due.
  expect(await send(eva)).toBe('OK')
  expect(await due()).toBe(0)
  expect(await balance(id)).toMatchObject({ cashback: 22 })

  // on the bill it is a benefit as the till gives them
  const cashier = await staff(db, restaurant, 'Cajero')
  // Picks the order whose first line is the benefit; `club_meta` marks such lines.
  const [{ id: order, line }] = await sql<{ id: string; line: OrderLine }>(
    `select id::text, items -> 0 as line from comandas where mesa_id = '${table}' and items @? '$[0].club_meta'`,
  )
  await takeOff(service, cashier, order, line)
  // Taking the line off reverses both sides: the 8 are owed again and return to the member.
  expect(await due()).toBe(8)
  expect(await balance(id)).toMatchObject({ cashback: 30 })

  await eat(10)
  await cashback(eva, 9)
  // Cancelling the table also returns what still sat in the cart, here 9.
  await callFunction(db, cashier, 'rpc_liberar_mesa', { p_mesa_id: table, p_modo: 'cancelar' })
  expect(await balance(id)).toMatchObject({ cashback: 30 })
})

test('the benefits of a member who is forgotten leave the cart, and the others owe no less than nothing', async () => {
  const email = `${randomUUID()}@casa.es`
  const ana = await guest(email)
  const { id } = await enter(ana, 'movil-de-ana')
  await give(id, 12)
  // Eva enters so that somebody is left to eat and send after Ana is forgotten.
  await enter(eva)
  await eat(12)
  await cashback(ana, 12, randomUUID(), 'movil-de-ana')
  await sql(`select private.forget_member('${email}', '${restaurant}')`)
  await sql(`delete from carrito_compartido where item_data ->> 'nombre' = 'Arroz' and mesa_id = '${table}'`)
  await eat(8)
  await send(eva)
  // Ana's 12 would have covered the 8 in full. That it is all due shows that her row went with
  // her.
  expect(await due()).toBe(8)
})

test('cashback that was spent stays spent, whatever somebody at another table calls a dish', async () => {
  const { id } = await enter(eva)
  await give(id, 10)
  await eat(20)
  await send(eva)
  // The key of the redemption is used again below as the id of a dish, to see whether a cancelled
  // line can be mistaken for the redemption.
  const key = randomUUID()
  // The till takes 4 of the 10, so 6 is what must remain to the end.
  await callFunction(db, await staff(db, restaurant, 'Cajero'), 'rpc_canjear_club', {
    p_mesa_id: table,
    p_sesion_id: (
      await sql<{ id: string }>(`select sesion_actual_id as id from mesas where id = '${table}'`)
    )[0].id,
    p_cliente_id: id,
    p_clave: key,
    p_tipo: 'cashback',
    p_importe: 4,
  })
  // First another table of the same restaurant, then one of another restaurant, since the helpers
  // follow the replaced variable.
  for (const isElsewhere of [false, true]) {
    if (isElsewhere) restaurant = await aRestaurant(db)
    table = await add('mesas', { numero_mesa: '2', qr_code_data: randomUUID() })
    const accomplice = await guest()
    await callFunction(db, accomplice, 'rpc_unirse_mesa', { p_nombre: 'Luis', p_device_id: 'movil-de-luis' })
    await eat(5, 'movil-de-luis', key)
    expect(await send(accomplice)).toBe('OK')
    // Cancelling an order returns the benefits in it. Luis's line is an ordinary dish, so nothing
    // may come back to Eva.
    await sql(`update comandas set estado = 'cancelada' where mesa_id = '${table}'`)
    expect(await balance(id)).toMatchObject({ cashback: 6 })
  }
})

test('a prize costs its points once, and waits for its member when it leaves the cart or its bill', async () => {
  const { id } = await enter(eva)
  await give(id, 0, 250)
  const flan = await add('productos', { nombre: 'Flan', precio_base: 4, es_premio: true, puntos_coste: 100 })
  const rows = [1, 2, 3, 4].map(() => randomUUID())
  // Each of the four rows is asked for twice, all eight calls at once. 250 points pay for two
  // prizes of 100, whichever calls come first.
  const tries = await Promise.allSettled([...rows, ...rows].map(row => prize(eva, flan, row)))
  const refusals = tries.flatMap(one => (one.status === 'rejected' ? one.reason.message : []))
  // The set holds one message: the calls that fail do so for want of points and not because they
  // got in each other's way.
  expect(new Set(refusals)).toEqual(new Set(['Puntos insuficientes']))
  expect(await balance(id)).toMatchObject({ puntos: 50 })
  const rewards = () =>
    sql<{ id: string; estado: string }>(
      `select id, estado from recompensas_clientes where cliente_id = '${id}' order by estado`,
    )
  expect((await rewards()).map(({ estado }) => estado)).toEqual(['Canjeado', 'Canjeado'])

  const [first] = await sql<{ id: string }>(`select id from carrito_compartido where mesa_id = '${table}'`)
  await remove(eva, first.id)
  // Sorted by state, 'Canjeado' comes before 'Pendiente', so the second row is the one just taken
  // out.
  const [, waiting] = await rewards()
  expect(waiting.estado).toBe('Pendiente')
  // the others cannot have it any more
  await sql(`update productos set es_premio = false where id = '${flan}'`)
  // A new flan is refused, as it is no prize now. The one already paid for is still offered in
  // `premios`.
  await expect(prize(eva, flan, randomUUID())).rejects.toThrow()
  const { premios } = await callFunction<{ premios: Prize[] }>(db, eva, 'rpc_mi_club', {})
  expect(premios.map(({ pendiente }) => pendiente)).toEqual([waiting.id])
  // Three rows want the same waiting prize; it can be in the cart once only.
  const again = [1, 2, 3].map(() => prize(eva, flan, randomUUID(), waiting.id))
  expect((await Promise.allSettled(again)).filter(({ status }) => status === 'fulfilled')).toHaveLength(1)
  await send(eva)
  // the kitchen cooks them, the bill has them for nothing
  expect(
    await sql(`select line ->> 'nombre' as dish, line ->> 'estado_item' as state, total::int
    from comandas, jsonb_array_elements(items) line where mesa_id = '${table}'`),
  ).toEqual(Array(2).fill({ dish: 'Flan', state: 'en_cocina', total: 0 }))
  await sql(`update comandas set estado = 'cancelada' where mesa_id = '${table}'`)
  // The cancelled order puts both prizes back to waiting. The points stay at 50, because the
  // member keeps the prizes and not the points.
  expect((await rewards()).map(({ estado }) => estado)).toEqual(['Pendiente', 'Pendiente'])
  expect(await balance(id)).toMatchObject({ puntos: 50 })
})

test('a prize that has become dearer is not taken for more points than the phone or the till has shown', async () => {
  const { id } = await enter(eva)
  await give(id, 0, 500)
  await eat(20)
  await send(eva)
  const flan = await add('productos', { nombre: 'Flan', precio_base: 4, es_premio: true, puntos_coste: 200 })
  const cashier = await staff(db, restaurant, 'Cajero')
  const [{ seating }] = await sql(`select sesion_actual_id as seating from mesas where id = '${table}'`)
  // The till sends the cost it displayed as `p_importe`; the phone sends it as `puntos`. Both go
  // through the same pair of tries below.
  const atTill = (shown: number) =>
    callFunction(db, cashier, 'rpc_canjear_club', {
      ...{ p_mesa_id: table, p_sesion_id: seating, p_cliente_id: id, p_clave: randomUUID() },
      ...{ p_tipo: 'prize', p_producto_id: flan, p_importe: shown },
    })
  const onPhone = (shown: number) => prize(eva, flan, randomUUID(), undefined, shown)
  for (const take of [atTill, onPhone]) {
    // 100 was shown and the price is 200 now: the refusal names the new cost, so the guest can
    // decide again.
    await expect(take(100)).rejects.toThrow('«Flan» cuesta ahora 200 puntos.')
    await take(200)
  }
  // Two prizes at 200 leave 100 of the 500; the two refusals cost nothing.
  expect(await balance(id)).toMatchObject({ puntos: 100 })
})

test('a prize that waits unused ends on its day, and its points come back unless the restaurant keeps them', async () => {
  const { id } = await enter(eva)
  await give(id, 0, 300)
  const cost = { precio_base: 4, es_premio: true, puntos_coste: 100 }
  const over = await add('productos', {
    ...{ nombre: 'Turrón', ...cost },
    ...{ tipo_caducidad: 'fija', fecha_fija_caducidad: '2020-01-06' },
  })
  // The fixed day is long past, so the prize can't even be taken, and the 300 points stay whole.
  await expect(prize(eva, over, randomUUID())).rejects.toThrow('ha caducado')
  const kept = await add('productos', { nombre: 'Tarta', ...cost, dias_validez: 0 })
  const flan = await add('productos', { nombre: 'Flan', ...cost, dias_validez: 7 })
  // Put in the cart and taken out again, both prizes are paid for and waiting: 300 - 200 = 100
  // points left.
  for (const product of [kept, flan]) {
    const row = randomUUID()
    await prize(eva, product, row)
    await remove(eva, row)
  }
  const { premios } = await callFunction<{ premios: Prize[] }>(db, eva, 'rpc_mi_club', {})
  // 0 days of validity shows no end date to the member, 7 days shows one.
  expect(premios.map(({ nombre, pendiente, hasta }) => [nombre, !!pendiente, !!hasta])).toEqual([
    ['Flan', true, true],
    ['Tarta', true, false],
  ])
  // Moves the end of the waiting prizes back, instead of moving the clock forward.
  const wait = (days: number) =>
    sql(`update recompensas_clientes set fecha_expiracion = fecha_expiracion - interval '${days} days'
      where cliente_id = '${id}' and estado = 'Pendiente'`)
  /** Whoever looks after so many days. */
  const later = async (days: number) => {
    await wait(days)
    // It is called for all prizes of the member, so the function itself has to tell which have
    // ended.
    await sql(`select private.end_prize(id) from recompensas_clientes where cliente_id = '${id}'`)
    return (await balance(id)).puntos
  }
  // Six of the seven days are gone: nothing ends yet, and the balance stays at 100.
  expect(await later(6)).toBe(100)
  await wait(2)
  // it has ended for its member too, before anybody takes it back
  await expect(prize(eva, flan, randomUUID(), premios[0].pendiente as string)).rejects.toThrow('ha caducado')
  const then = await callFunction<{ premios: Prize[] }>(db, eva, 'rpc_mi_club', {})
  expect(then.premios.map(({ pendiente }) => !!pendiente)).toEqual([false, true])
  // Now the flan is ended and its 100 points return; the tart goes on waiting.
  expect(await later(0)).toBe(200)
  await sql(
    `insert into config_marketing (local_id, devolver_puntos_al_caducar) values ('${restaurant}', true)`,
  )
  // With the row in `config_marketing` an ended prize gives nothing back: the tart ends too, and
  // the balance stays at 200.
  expect(await later(36_000)).toBe(200)
  const states = await sql(`select estado from recompensas_clientes where cliente_id = '${id}'`)
  expect(states).toEqual([{ estado: 'Caducado' }, { estado: 'Caducado' }])
})

test('a prize that the office deletes gives its points back, whether it waits or leaves a cart later', async () => {
  const { id } = await enter(eva)
  await give(id, 0, 300)
  // what ends unused is lost here
  await sql(
    `insert into config_marketing (local_id, devolver_puntos_al_caducar) values ('${restaurant}', true)`,
  )
  const cost = { precio_base: 4, es_premio: true, puntos_coste: 100, dias_validez: 0 }
  const flan = await add('productos', { nombre: 'Flan', ...cost })
  const [waiting, inCart] = [randomUUID(), randomUUID()]
  // Two prizes leave 100 of the 300 points.
  for (const row of [waiting, inCart]) await prize(eva, flan, row)
  await remove(eva, waiting)
  const manager = await staff(db, restaurant, 'Manager')
  await db.as(manager, query => query('delete from productos'))
  const points = async () => {
    await sql(`select private.end_prize(id) from recompensas_clientes where cliente_id = '${id}'`)
    return (await balance(id)).puntos
  }
  // Just the waiting prize is paid back, 100 + 100. The other is still in the cart, where the
  // guest can have it.
  expect(await points()).toBe(200)
  await remove(eva, inCart)
  // Once out of the cart it can't wait for a product that is gone, so its points return as well,
  // in spite of the setting above.
  expect(await points()).toBe(300)
  const prizes = await sql(
    `select producto_nombre, estado from recompensas_clientes where cliente_id = '${id}'`,
  )
  // The prize keeps the name of its product, which can still be read after the deletion.
  expect(prizes).toEqual(Array(2).fill({ producto_nombre: 'Flan', estado: 'Caducado' }))
})

test('a full stamp card pays for one menu, and is full again when that leaves the cart', async () => {
  const { id } = await enter(eva)
  const menu = await add('menus', { nombre: 'Menú del día', precio_base: 14 })
  // Nine stamps make a full card, as the free menu below shows.
  await sql(`insert into menu_loyalty_cards (customer_id, restaurant_id, menu_id, current_stamps)
    values ('${id}', '${restaurant}', '${menu}', 9)`)
  const stamps = async () =>
    (
      await sql(
        `select current_stamps, total_redeemed_menus from menu_loyalty_cards where customer_id = '${id}'`,
      )
    )[0]
  /** Answers whether it was free. */
  const eatMenu = (row: string) =>
    forDiner(db, eva, async query => {
      // `parent_menu_id` is the id of the cart row, which makes the lines of one menu recognisable
      // later on the bill.
      const dish = {
        nombre: 'Lentejas',
        es_menu: true,
        menu_id: menu,
        parent_menu_id: row,
        precio_menu: 14,
        suplemento: 1,
      }
      const lines = JSON.stringify([{ ...dish, cantidad: 1, precio_unitario: 15, menu_pase_id: '1' }])
      // Answers the lines of a free menu, or null if the card isn't full. Stamps and cart row are
      // handled inside one `forDiner` call, so the card is spent together with the row that uses
      // it.
      const [{ free }] = await query<{ free: OrderLine[] | null }>(
        'select private.free_menu($1::text::uuid, $2::text::uuid, $3::text::jsonb) as free',
        [row, menu, lines],
      )
      await query('select private.put_in_cart($1, $2::text::uuid, 1, $3::text::jsonb, $4::text::jsonb)', [
        phone,
        row,
        JSON.stringify({ nombre: 'MENÚ', _loyalty_free: !!free }),
        free ? JSON.stringify(free) : lines,
      ])
      return !!free
    })
  const rows = [1, 2, 3].map(() => randomUUID())
  const free = await Promise.all(rows.map(eatMenu))
  // Three menus compete for one full card; exactly one gets it.
  expect(free.filter(Boolean)).toHaveLength(1)
  expect(await stamps()).toEqual({ current_stamps: 0, total_redeemed_menus: 1 })
  // Taking out the free row fills the card again and takes back the count of redeemed menus.
  await remove(eva, rows[free.indexOf(true)])
  expect(await stamps()).toEqual({ current_stamps: 9, total_redeemed_menus: 0 })
  const chosen = randomUUID()
  expect(await eatMenu(chosen)).toBe(true)
  await send(eva)
  // Two menus at 14 + 1 make 30; the chosen one adds nothing.
  expect(await due()).toBe(30)
  expect(await stamps()).toEqual({ current_stamps: 0, total_redeemed_menus: 1 })
  // the waiter takes off just this one, and the other guests pay for theirs
  await sql(`update comandas o set items = (select jsonb_agg(case when line ->> 'parent_menu_id' = '${chosen}'
      then line || '{"estado_item": "cancelado"}' else line end) from jsonb_array_elements(items) line)
    where local_id = '${restaurant}'`)
  // Only the lines of the chosen menu are cancelled. The sum stays at 30, so its discount has gone
  // with it instead of lowering what the others pay.
  expect(await due()).toBe(30)
  expect(await stamps()).toEqual({ current_stamps: 9, total_redeemed_menus: 0 })
})

test('a guest notes an allergy on a prize and on a free menu, and the kitchen reads it on every dish', async () => {
  const { id } = await enter(eva)
  await give(id, 0, 100)
  const flan = await add('productos', { nombre: 'Flan', precio_base: 6, es_premio: true, puntos_coste: 80 })
  const [dessert, menu] = [randomUUID(), randomUUID()]
  await prize(eva, flan, dessert)
  await eat(14, phone, menu)
  // Makes the row look like a free menu by hand: the mark on the cart row, and a club line of 14
  // behind the dish.
  await sql(`update carrito_compartido set item_data = item_data || '{"_loyalty_free": true}',
    lineas = lineas || private.club_line(id, 'Menú gratis', 14, '{"type": "free_menu"}') where id = '${menu}'`)
  const note = (p_id: string, p_nota: string) =>
    callFunction(db, eva, 'rpc_anotar_en_carrito', { p_device_id: phone, p_id, p_nota })
  // Each note replaces the one before, and the empty one clears it.
  for (const words of ['con nata', '', 'sin nueces']) await note(dessert, words)
  await note(menu, 'sin gluten')
  await send(eva)
  const [{ items }] = await sql<{ items: OrderLine[] }>(
    `select items from comandas where local_id = '${restaurant}'`,
  )
  // 'Premio Club' survives the three changes in front of the last note. The dish of the menu gets
  // the guest's words; the benefit line is nothing to cook and gets none.
  expect(items.map(({ nombre, notas }) => [nombre, notas])).toEqual([
    ['Flan', 'Premio Club · sin nueces'],
    ['Arroz', 'sin gluten'],
    ['Menú gratis', undefined],
  ])
})

test('whatever two phones of one member, other guests and a till do at once, no cent is lost or made', async () => {
  const other = 'otro-movil-de-eva'
  const { id } = await enter(eva)
  await enter(eva, other)
  await give(id, 20)
  await Promise.all([eat(40), eat(40, other)])
  const rows = Array.from({ length: 16 }, () => randomUUID())
  // The phones alternate. Each round starts at a multiple of four, so the place within the round
  // finds the same phone as the place in the whole list.
  const phones = rows.map((_, place) => (place % 2 ? phone : other))
  // Adds up where the money can be: on the balance, in the cart, or on orders that aren't
  // cancelled. Benefits have negative prices there, so the sign is turned.
  const everything = () =>
    sql<{ cashback: number; spent: number }>(
      `select saldo_cashback::float as cashback, (
         (select coalesce(sum(-(item_data ->> 'precio')::numeric), 0) from carrito_compartido
           where mesa_id = '${table}' and item_data ? 'is_cashback')
         + (select coalesce(sum(-(line ->> 'precio_unitario')::numeric), 0)
           from comandas o, jsonb_array_elements(items) line
           where mesa_id = '${table}' and estado <> 'cancelada' and line ? 'club_meta'))::float as spent
       from clientes where id = '${id}'`,
    )
  for (let round = 0; round < 4; round++) {
    // Four new rows a round, each asked for twice. The removals reach from the first row up to the
    // second of this round, so some hit rows that are being added at that moment and others repeat
    // earlier ones.
    const asked = rows.slice(round * 4, round * 4 + 4)
    const tries = await Promise.allSettled([
      ...asked.flatMap((row, place) => [
        cashback(eva, 7, row, phones[place]),
        cashback(eva, 7, row, phones[place]),
      ]),
      ...rows.slice(0, round * 4 + 2).map((row, place) => remove(eva, row, phones[place])),
      send(eva),
      send(eva),
      sql(`update comandas set estado = 'cancelada' where mesa_id = '${table}' and estado <> 'cancelada'`),
    ])
    // refused by a rule, never stuck in each other
    const codes = tries.flatMap(one => (one.status === 'rejected' ? one.reason.code : []))
    // P0001 is what a rule in the database raises itself. A deadlock has another code and would
    // fail here.
    expect(codes.filter(code => code !== 'P0001')).toEqual([])
    const [{ cashback: left, spent }] = await everything()
    expect(left).toBeGreaterThanOrEqual(0)
    // Two rows of 7 may be out, leaving 6: 6 + 14 = 20. A lost refund would give less, a double
    // one more.
    expect(left + spent).toBe(20)
    // New debt for the next round, since cashback is refused when the table owes too little.
    await eat(40)
  }
})
