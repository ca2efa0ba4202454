/** Balances of club members. */
import { expect, test } from 'vitest'
import { countries, dialled } from '../../../domain/countries.ts'
import { aRestaurant, callFunction, staff } from '../../../tests/support/callers.ts'
import { db, sql, startService } from '../../../tests/support/site.ts'

// Checks against a real database how customers are stored and found: who may change a balance and
// how often, which phone or e-mail leads to which row, and which restaurant may use it. Calls
// through `db.as` and `callFunction` run with the rights of a staff member, while plain `sql`
// prepares rows and asks the private functions directly. Each test makes its own restaurants, so
// the lookups of one aren't answered by customers of another.
startService()

test('a balance changes once for each key, never below 0, and only by a function', async () => {
  const restaurant = await aRestaurant(db)
  const manager = await staff(db, restaurant, 'Manager')
  const cashier = await staff(db, restaurant, 'Cajero')
  const [{ id, email }] = await db.as(cashier, query =>
    query<{ id: string; email: string }>(
      `insert into clientes (local_id, nombre, email) values ($1::text::uuid, 'Eva', ' Eva@Example.com') returning id, email`,
      [restaurant],
    ),
  )
  // The address was written with a leading space and capitals; it is tidied on the way in, so
  // lookups can compare plain lower case.
  expect(email).toBe('eva@example.com')
  // The key names one change. Sending it again with the same amounts must be harmless, as after a
  // lost answer.
  const add = async (key: string, points: number, cashback: number, caller = manager) =>
    (
      await db.as(caller, query =>
        query(
          'select puntos, saldo_cashback from sumar_saldo_cliente($1::text::uuid, $2, $3::text::int, $4::text::numeric)',
          [id, key, String(points), String(cashback)],
        ),
      )
    )[0]
  await add('a', 100, 2.5)
  // Still 100 and not 200: the second call with key 'a' answers the balance and adds nothing.
  expect(await add('a', 100, 2.5)).toEqual({ puntos: 100, saldo_cashback: '2.50' })
  // The same key with another amount is refused, not quietly ignored.
  await expect(add('a', 200, 2.5)).rejects.toThrow('ya se había guardado')
  // Points go from 100 to 70; 2.50 - 9 would be negative, so the cashback stops at 0.
  expect(await add('b', -30, -9)).toEqual({ puntos: 70, saldo_cashback: '0' })
  await expect(add('c', 1000, 0, cashier)).rejects.toThrow('No tienes permiso')
  // Even a manager, who may call the function, can't write the column directly. Otherwise the key
  // and the floor of 0 could be passed by.
  await expect(db.as(manager, query => query('update clientes set puntos = 1000'))).rejects.toThrow(
    'permission denied',
  )
})

test('one phone is one customer, however it is typed; else the e-mail tells', async () => {
  const [restaurant, elsewhere] = [await aRestaurant(db), await aRestaurant(db)]
  const keep = async (place: string, telefono: string | null, email: string | null) =>
    (
      await sql<{ id: string }>(
        `insert into clientes (local_id, telefono, email) values ($1::text::uuid, $2, $3) returning id::text`,
        place,
        telefono,
        email,
      )
    )[0].id
  // The same phone and e-mail at another restaurant: a lookup that forgot the restaurant could
  // answer this row.
  await keep(elsewhere, '600000311', 'eva@casa.es')
  const byMail = await keep(restaurant, '0', 'eva@casa.es')
  const byPhone = await keep(restaurant, '600 000 311', null)
  const cashier = await staff(db, restaurant, 'Cajero')
  const known = (p_telefono: string, p_email = '') =>
    callFunction(db, cashier, 'rpc_cliente_conocido', { p_local_id: restaurant, p_telefono, p_email })
  // The e-mail given here belongs to `byMail`, yet `byPhone` is expected: a phone that matches
  // wins over the address.
  for (const typed of ['600000311', '+34 600 000 311', '(0034) 600-000-311', '34600000311'])
    expect(await known(typed, 'eva@casa.es')).toBe(byPhone)
  expect(await known('+33 600 000 311')).toBeNull()
  // `byMail` has '0' stored as its phone, but that is no number to recognise anybody by. Only the
  // e-mail finds this customer, in the next call.
  expect(await known('0')).toBeNull()
  expect(await known('0', ' Eva@casa.es')).toBe(byMail)
})

test('a restaurant names its own customers only: what it gives or takes is theirs', async () => {
  const [here, elsewhere] = [await aRestaurant(db), await aRestaurant(db)]
  const [{ id }] = await sql<{ id: string }>(
    `insert into clientes (local_id) values ($1::text::uuid) returning id`,
    here,
  )
  const order = (restaurant: string) =>
    sql(
      `insert into comandas (local_id, cliente_id) values ($1::text::uuid, $2::text::uuid) returning 1`,
      restaurant,
      id,
    )
  expect(await order(here)).toHaveLength(1)
  // 23503 is the foreign key violation of PostgreSQL: the table itself refuses the pair of
  // customer and restaurant, whoever inserts.
  await expect(order(elsewhere)).rejects.toMatchObject({ code: '23503' })
})

test("phones are read by the rules of the restaurant's country, here as on the pages", async () => {
  const restaurant = await aRestaurant(db)
  for (const country of countries) {
    const { prefix, sample, mobile, formerMobile } = country.phone
    // A country without a mobile mark today may have had one, and people still type it.
    const mark = mobile || formerMobile
    const typed = [
      sample,
      `0${sample}`,
      `+${prefix} ${sample}`,
      `00${prefix}${mark}${sample}`,
      `${prefix}${sample}`,
    ]
    // Foreign, incomplete and empty input counts too: both sides must agree on what they turn
    // down, not just on good numbers.
    const others = ['+34 600 000 311', '600000311', '55 1234 5678', '+56987650001', '0', '']
    await sql(
      `update locales set config_fiscal = config_fiscal || jsonb_build_object('pais', $2::text) where id = $1::text::uuid`,
      restaurant,
      country.code,
    )
    // The answers come in the order of the typed list, which lets the next step compare them by
    // position with those of `dialled`.
    const answers = await sql<{ number: string }>(
      `select private.dialled(typed, phones) as number from private.phones_of($1::text::uuid) phones,
         jsonb_array_elements_text($2::text::jsonb) typed`,
      restaurant,
      JSON.stringify([...typed, ...others]),
    )
    expect(
      answers.map(({ number }) => number),
      country.name,
    ).toEqual([...typed, ...others].map(phone => dialled(phone, country)))
  }
})

test('in Chile +56 9 8765 0001 and 987650001 are one customer', async () => {
  const restaurant = await aRestaurant(db)
  await sql(
    `update locales set config_fiscal = config_fiscal || '{"pais": "CL"}' where id = $1::text::uuid`,
    restaurant,
  )
  await sql(
    `insert into clientes (local_id, nombre, telefono) values ($1::text::uuid, 'Rosa', '+56 9 8765 0001')`,
    restaurant,
  )
  // Stored with the country code and asked for without it.
  const known = await sql(
    `select nombre from clientes where id = private.known_customer($1::text::uuid, '987650001', '')`,
    restaurant,
  )
  expect(known).toEqual([{ nombre: 'Rosa' }])
})
