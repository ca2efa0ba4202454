/*
 * Signs people in by PIN against a running service and its database, and checks who gets in, how
 * wrong tries are limited and what ends a sign-in. A PIN entered through the database yields a
 * renewal token, which is traded over HTTP for an access token and a refresh token; the code
 * 'signed_out' at that point shows that the sign-in is over. The owner's account is made once,
 * while each test gets a new restaurant with the master PIN 9999. Time is not waited for: the
 * noted tries are moved into the past instead.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { account, aRestaurant, nobody, staff } from '../../../tests/support/callers.ts'
import { db, service, sql, startService } from '../../../tests/support/site.ts'
import type { Caller } from '../../server/database/index.ts'
import { startService as startProcess } from '../../server/server.ts'

startService()

let restaurant: string
let owner: Caller
beforeAll(async () => {
  owner = await account(db, 'paca@casa.es')
})
// The restaurant comes first, because changeMaster reads the shared variable when it is called.
beforeEach(async () => {
  restaurant = await aRestaurant(db, 'paca@casa.es')
  await changeMaster('9999')
})

/**
 * A PIN that is not accepted gives no row, so the result is undefined and nothing is thrown; being
 * locked out looks just the same. Unless a test says otherwise, the caller is not signed in, sits
 * at one fixed address and names no device.
 */
const enter = async (
  pin: string,
  { caller = nobody, place = '1.1.1.1', at = restaurant, device = null as string | null } = {},
) =>
  (
    await db.as({ ...caller, address: place }, query =>
      query<{ es_master: boolean; id: string | null; nombre: string; renewal_token: string | null }>(
        'select * from public.rpc_verificar_pin($1::text::uuid, $2, $3)',
        [at, pin, device],
      ),
    )
  )[0]

/**
 * This ages the tries of all restaurants, not only those of the current one.
 */
const later = (span: string) => sql('update private.tries set at = at - $1::text::interval', span)

/**
 * The default is read at each call, so it finds the owner although beforeAll sets that variable
 * long after this line has run.
 */
const changeMaster = (pin: string, caller = owner) =>
  db.as(caller, query =>
    query('select public.rpc_cambiar_pin_maestro($1::text::uuid, $2)', [restaurant, pin]),
  )

async function hire(nombre: string, pin: string | null) {
  const [person] = await db.as(owner, query =>
    query<{ id: string }>(
      `insert into public.employees (local_id, nombre, rol, pin) values ($1::text::uuid, $2, 'Camarero, Cajero', $3)
       returning id`,
      [restaurant, nombre, pin],
    ),
  )
  return person.id
}

test('a PIN signs its person in on a device, with that person’s rights there', async () => {
  const ana = await hire('Ana', '1234')
  const found = await enter('1234')
  expect(found).toMatchObject({ es_master: false, id: ana, nombre: 'Ana', rol: 'Camarero, Cajero' })
  const signIn = await renew(found.renewal_token)
  const { role, claims } = await service.ground.tokens.callerOf(signIn.access_token)
  // The one text 'Camarero, Cajero' has become a list of two roles in the token, without the blank
  // after the comma.
  expect({ role, ...claims }).toMatchObject({
    role: 'staff',
    local_id: restaurant,
    employee_id: ana,
    roles: ['Camarero', 'Cajero'],
  })
  await db.as(owner, query =>
    query(`update public.employees set estado = 'baja' where id = $1::text::uuid`, [ana]),
  )
  // Dismissal has to close both ways in: the PIN finds nobody any more, and the refresh token
  // handed out earlier is refused.
  expect(await enter('1234')).toBeUndefined()
  expect((await renew(signIn.refresh_token)).code).toBe('signed_out')
})

test('whoever loses a role has to enter anew, and whoever gets another one works on', async () => {
  const eva = await hire('Eva', '2580')
  const become = (roles: string) =>
    db.as(owner, query =>
      query('update public.employees set rol = $2 where id = $1::text::uuid', [eva, roles]),
    )
  let { refresh_token } = await renew((await enter('2580')).renewal_token)
  await become('Camarero,Cajero,Manager')
  // Each renewal returns another refresh token, and the test goes on with the newest one.
  refresh_token = (await renew(refresh_token)).refresh_token
  expect(refresh_token).toEqual(expect.any(String))
  // She ends with the very roles she had on entering, and is signed out all the same: what counts
  // is that Manager was taken away since.
  await become('Camarero,Cajero')
  expect((await renew(refresh_token)).code).toBe('signed_out')
})

test('the master PIN; who manages the restaurant already keeps the own sign-in', async () => {
  // The master PIN belongs to no employee, hence the null id. The owner, who is signed in already,
  // is recognised but gets no token, whereas a signed-in stranger gets one like anybody else.
  expect(await enter('9999')).toMatchObject({ es_master: true, id: null, renewal_token: expect.any(String) })
  expect(await enter('9999', { caller: owner })).toMatchObject({ es_master: true, renewal_token: null })
  const stranger = await account(db, 'stranger@casa.es')
  expect((await enter('9999', { caller: stranger })).renewal_token).toEqual(expect.any(String))
})

test('a new master PIN ends the sign-ins of the old one, and only the owner sets it', async () => {
  const { renewal_token } = await enter('9999')
  await expect(changeMaster('8888', await account(db, 'other@casa.es'))).rejects.toThrow('dueño')
  await changeMaster('8888')
  expect((await renew(renewal_token)).code).toBe('signed_out')
  expect(await enter('9999')).toBeUndefined()
})

test('PINs have four digits and belong to one person of a restaurant', async () => {
  const luis = await hire('Luis', '4321')
  for (const pin of ['123', '12345', '12a4', ''])
    await expect(hire('Eva', pin)).rejects.toThrow('cuatro cifras')
  // Employees and the master PIN share one set of numbers: 4321 is taken by Luis and 9999 by the
  // restaurant. The next line checks the opposite direction, a master PIN that an employee has.
  for (const pin of ['4321', '9999']) await expect(hire('Eva', pin)).rejects.toThrow('ya está en uso')
  await expect(changeMaster('4321')).rejects.toThrow('ya está en uso')
  await db.as(owner, query =>
    query(`update public.employees set pin = '5678', notas = 'x' where id = $1::text::uuid`, [luis]),
  )
  expect(await enter('4321')).toBeUndefined()
  expect((await enter('5678')).id).toBe(luis)
  // generate_series includes both ends, so this is 301 PINs in one statement. None of them is in
  // use here, which leaves their number as the reason for the refusal.
  await expect(
    db.as(owner, query =>
      query(
        `insert into public.employees (local_id, nombre, rol, pin)
         select $1::text::uuid, 'Eva', 'Cocina', n::text from generate_series(6000, 6300) n`,
        [restaurant],
      ),
    ),
  ).rejects.toThrow('tantos PIN a la vez')
  // A select without columns still returns a row for each match, so the empty list means that no
  // employee has a PIN in that column, although Luis has just got in with his.
  const stored = await sql('select from public.employees where pin is not null')
  expect(stored).toEqual([])
})

test('only managers hear that a PIN is in use', async () => {
  // 9999 is in use and 9998 is free, yet both must bring the same refusal; a different answer
  // would tell the caller which PINs exist. One caller has no part in the restaurant, the other is
  // a waiter without the right to hire.
  const callers = [await account(db, 'spy@casa.es'), await staff(db, restaurant, 'Camarero')]
  for (const caller of callers)
    for (const pin of ['9999', '9998'])
      await expect(
        db.as(caller, query =>
          query(
            `insert into public.employees (local_id, nombre, rol, pin) values ($1::text::uuid, 'Spy', 'Cocina', $2)`,
            [restaurant, pin],
          ),
        ),
      ).rejects.toThrow('No tienes permiso')
})

test('strangers everywhere share a few tries, and lock out neither the daily devices nor the house', async () => {
  // Entering the right PIN once is what makes this address and this device familiar; the later
  // steps rely on it.
  const bar = { place: '2.2.2.2', device: 'a word that the handset of the bar keeps' }
  expect(await enter('9999', bar)).toBeDefined()
  // Each of the ten guesses has its own address and its own device, so a limit counted by either
  // would not notice them; only the restaurant is common to all.
  const guess = (from: string, to: string) =>
    Array.from({ length: 10 }, (_, n) => enter(`000${n}`, { place: `${from}.${n}`, device: `${to} ${n}` }))
  await Promise.all(guess('6.6.6', 'stranger'))
  // Even the right PIN is refused at an unfamiliar address now, while a new handset at the address
  // of the bar still gets in.
  expect(await enter('9999', { place: '7.7.7.7' })).toBeUndefined()
  expect(await enter('9999', { place: bar.place, device: 'a new handset' })).toBeDefined()

  // a guest at the bar
  for (let n = 0; n < 10; n++) await enter(`000${n}`, { place: bar.place })
  expect(await enter('9999', { place: bar.place })).toBeUndefined()
  expect(await enter('9999', { place: bar.place, caller: owner })).toBeDefined()
  expect(await enter('9999', bar)).toBeDefined()

  await later('11 minutes')
  expect(await enter('9999', { place: '7.7.7.7' })).toBeDefined()
})

test('a waiter gets no more tries at the manager’s PIN from more devices', async () => {
  await hire('Leo', '2222')
  const phones = Array.from({ length: 12 }, (_, n) => ({ place: `5.5.5.${n}`, device: `phone ${n}` }))
  // Leo's own PIN makes all twelve phones familiar, so that they no longer fall under the limit
  // for strangers.
  for (const phone of phones) expect(await enter('2222', phone)).toBeDefined()
  for (let day = 0; day < 7; day++) {
    // Twelve phones with two wrong PINs each make 24 tries a day and 168 in the week. The right
    // master PIN is refused on each day, so a day's pause does not give the phones a fresh
    // allowance.
    for (const phone of phones) for (const pin of ['0001', '0002']) await enter(pin, phone)
    expect(await enter('9999', phones[0])).toBeUndefined()
    await later('1 day')
  }
  const [{ tried }] = await sql<{ tried: number }>(
    `select count(*)::int as tried from private.tries where what = 'pin' and who like $1 || '%'`,
    restaurant,
  )
  // With 168 wrong PINs entered, this bound could not hold if each were noted as a try.
  expect(tried).toBeLessThanOrEqual(120)
  expect(await enter('9999', { device: 'the manager’s own', caller: owner })).toBeDefined()
})

test('a new PIN ends what was entered with the old one', async () => {
  const eva = await hire('Eva', '3333')
  const { renewal_token } = await enter('3333')
  await db.as(owner, query =>
    query(`update public.employees set pin = '3334' where id = $1::text::uuid`, [eva]),
  )
  expect((await renew(renewal_token)).code).toBe('signed_out')
})

// It takes a database that two processes can share, so the test runs only where the address of one
// is set.
test.runIf(process.env.TEST_DATABASE_URL)(
  'whoever is dismissed or loses a role is refused at once, by every process',
  async () => {
    // Port 0 lets the system choose a free port, so the second process does not collide with the
    // first.
    const other = await startProcess({ ...service.ground.settings, port: 0 })
    await sql('insert into mesas (local_id) values ($1::text::uuid)', restaurant)
    for (const change of [`estado = 'baja'`, `rol = 'Repartidor'`]) {
      const { role, claims } = await staff(db, restaurant, 'Camarero')
      // The access token is signed directly and stays the same throughout a round, so the later
      // 401 can only come from what has changed in the database. Each round needs a new waiter,
      // because the one before has lost the right.
      const authorization = `Bearer ${await service.ground.tokens.sign(role as 'staff', claims)}`
      const tables = async ({ url }: { url: string }) => {
        const answer = await fetch(`${url}/rest/mesas?select=estado`, { headers: { authorization } })
        return [answer.status, answer.ok && (await answer.json())]
      }
      const seen = [200, [{ estado: 'libre' }]]
      // Both processes answer once before the change, so whatever they keep about this sign-in
      // dates from when it was valid. Afterwards the other one is asked first and has to know of
      // the change without help.
      expect([await tables(service), await tables(other)]).toEqual([seen, seen])
      await sql(
        `update employees set ${change}
         where id = (select employee_id from private.sign_ins where id = $1::text::uuid)`,
        claims.session as string,
      )
      expect([await tables(other), await tables(service)]).toEqual([
        [401, false],
        [401, false],
      ])
    }
    await other.close()
  },
)

test('whoever signed up with somebody else’s address loses the restaurant made with it to that person', async () => {
  const stranger = await account(db, 'ana@casa.es', { confirmed: false })
  const [{ id }] = await sql<{
    id: string
  }>(`with made as (select id from private.accounts where email = 'ana@casa.es'),
         place as (insert into locales (auth_user_id) select id from made returning id)
       select id from place`)
  await sql(`select private.set_pin($1::text::uuid, null, '7777')`, id)
  const { renewal_token } = await enter('7777', { at: id })
  // Proving the address has to come after the PIN and the sign-in were made, since it must end
  // both, along with the session that the stranger already holds.
  await sql(`select private.prove_address(id) from private.accounts where email = 'ana@casa.es'`)
  expect(await enter('7777', { at: id })).toBeUndefined()
  expect((await renew(renewal_token)).code).toBe('signed_out')
  await expect(db.as(stranger, query => query('select 1'))).rejects.toThrow('Tu sesión ha terminado')
})

test('a closed restaurant answers nothing', async () => {
  const closed = await aRestaurant(db)
  // The PIN itself is valid, and closing only sets a time on the row, which stays. So it is the
  // closing that must make the PIN useless.
  await db.withAllRights(async query => {
    await query(`select private.set_pin($1::text::uuid, null, '7777')`, [closed])
    await query('update public.locales set eliminado_el = now() where id = $1::text::uuid', [closed])
  })
  expect(await enter('7777', { at: closed })).toBeUndefined()
})

test('whoever is shut out does not come back with a PIN that she made, or knows', async () => {
  const [{ id: right }] = await db.as(owner, query =>
    query<{ id: string }>(
      `insert into locales_accesos (local_id, email_usuario) values ($1::text::uuid, 'eva@casa.es') returning id`,
      [restaurant],
    ),
  )
  const eva = await account(db, 'eva@casa.es')
  await sql(`select private.know_device(id, 'eva’s phone') from private.accounts where email = 'eva@casa.es'`)
  const make = async (caller: Caller, nombre: string, rol: string, pin: string) =>
    (
      await db.as(caller, query =>
        query<{ id: string }>(
          'insert into employees (local_id, nombre, rol, pin) values ($1::text::uuid, $2, $3, $4) returning id',
          [restaurant, nombre, rol, pin],
        ),
      )
    )[0].id
  // Sol is the control: the owner made this PIN and it is never entered on Eva's phone, so it must
  // not be listed as known and has to work to the end.
  const trusted = await make(owner, 'Sol', 'Manager', '7000')
  const second = await make(eva, 'Otra Eva', 'Manager', '7001')
  const phone = await renew((await enter('7001', { device: 'eva’s phone' })).renewal_token)
  // From here on the caller is 'Otra Eva', signed in by PIN, and no longer Eva's account. The next
  // two PINs are thus two steps away from her: she made 7001, and whoever entered with it made
  // 7002 and 7003.
  const onPhone = await service.ground.tokens.callerOf(phone.access_token)
  const third = await make(onPhone, 'Tercera Eva', 'Manager', '7002')
  const waiter = await make(onPhone, 'Pepe', 'Camarero', '7003')
  // her own, for the evenings on which she serves
  const serving = await make(owner, 'Eva', 'Camarero', '7004')
  // what made the others goes, and they are known all the same
  await db.as(onPhone, query => query('delete from employees where id = $1::text::uuid', [second]))
  // The next two PINs were not made by her; entering them on her phone is what makes them known.
  await enter('9999', { device: 'eva’s phone' })
  await enter('7004', { device: 'eva’s phone' })

  const ways = (caller: Caller) =>
    db.as(caller, query =>
      query<{ id: string; conocido: boolean }>(
        `select id, conocido from rpc_pines_de_vuelta($1::text::uuid, $2::text::uuid)`,
        [restaurant, right],
      ),
    )
  const known = (await ways(owner)).filter(pin => pin.conocido).map(pin => pin.id)
  // The id of the restaurant stands for its master PIN in this list. The deleted 'Otra Eva' is
  // gone from it, but what was made through her remains. Both sides are sorted because the order
  // of the rows is open.
  expect(known.toSorted()).toEqual([restaurant, third, waiter, serving].toSorted())
  expect(await ways(owner)).toContainEqual({ id: trusted, conocido: false })
  expect(await ways(eva)).toEqual([])

  // The ids found above are handed back as the PINs to withdraw, and 9990 becomes the master PIN
  // in place of the one she knows.
  const shutOut = (caller: Caller) =>
    db.as(caller, query =>
      query('select rpc_retirar_acceso($1::text::uuid, $2::text::uuid, $3::text::uuid[], $4)', [
        restaurant,
        right,
        `{${known}}`,
        '9990',
      ]),
    )
  // This sign-in is made while 7002 still works, so that the test can see it end together with the
  // PIN.
  const { renewal_token } = await enter('7002')
  await expect(shutOut(eva)).rejects.toThrow('Solo quien es dueño')
  await shutOut(owner)
  for (const pin of ['7002', '7003', '7004', '9999']) expect(await enter(pin)).toBeUndefined()
  expect((await renew(renewal_token)).code).toBe('signed_out')
  expect((await enter('7000')).id).toBe(trusted)
  expect(await enter('9990')).toMatchObject({ es_master: true })
  // Her account itself has lost its access too, so she sees no restaurant when signed in as
  // herself.
  expect(await db.as(eva, query => query('select id from locales'))).toEqual([])
})

/**
 * The status is not looked at: a renewal that succeeds brings access_token and refresh_token, a
 * refused one a `code`, and the tests tell them apart by these fields.
 */
async function renew(refresh_token: string | null) {
  const reply = await fetch(`${service.url}/auth/renew`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ refresh_token }),
  })
  return reply.json()
}
