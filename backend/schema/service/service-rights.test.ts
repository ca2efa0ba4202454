/**
 * Calls everything that reaches over all restaurants, as everybody who might try. The functions come from the database: a new one
 * is called by itself, and has to refuse whom it is not for before it looks at anything else.
 */
import { beforeAll, expect, test } from 'vitest'
import { account, aRestaurant, callFunction, nobody, staff } from '../../../tests/support/callers.ts'
import { db, sql, startService } from '../../../tests/support/site.ts'
import type { Caller } from '../../server/database/index.ts'

// The second address is used below by an account that has not confirmed it.
startService({ settings: { OPERATORS: 'operadora@zantivo.test, otra@zantivo.test' } })

let operator: Caller
beforeAll(async () => {
  operator = await account(db, 'operadora@zantivo.test')
})

/** Values of the right types that name nothing. */
const functionsOf = (owners: string) =>
  sql<{ name: string; call: string }>(
    `select proname::text as name, format('select * from public.%I(%s)', proname, (
       select string_agg(format('%I => %s::%s', proargnames[n],
         case format_type(proargtypes[n - 1], null) when 'uuid' then 'gen_random_uuid()' when 'text' then '''x'''
           when 'jsonb' then '''{}''' when 'boolean' then 'true' else '1' end,
         format_type(proargtypes[n - 1], null)), ', ')
       from generate_series(1, pronargs) n)) as call
     from pg_proc where pronamespace = 'public'::regnamespace and proname ~ $1 order by 1`,
    owners,
  )

/**
 * Only the code for missing rights counts as refused. Any other error, such as an id that does not
 * exist, means that the call got past the question of who is asking.
 */
async function refused(caller: Caller, call: string) {
  try {
    await db.as(caller, query => query(call))
    return false
  } catch (error) {
    return (error as { code?: string }).code === '42501'
  }
}

test('only operators reach over all restaurants, and only reps what is theirs', async () => {
  const house = await aRestaurant(db, 'duena@paca.test')
  await sql(`insert into comerciales (nombre, email) values ('Berta', 'berta@zantivo.test')`)
  const rep = await account(db, 'berta@zantivo.test')
  const others: Record<string, Caller> = {
    nobody,
    'an owner': await account(db, 'duena@paca.test'),
    'a manager with a PIN': await staff(db, house, 'Manager'),
    'an account that has not shown that the operator’s address is its own': await account(
      db,
      'otra@zantivo.test',
      { confirmed: false },
    ),
  }
  const forOperators = await functionsOf('^(superadmin|crm)_')
  const forReps = await functionsOf('^comercial_')
  // If the pattern found nothing, the loops below would run over nothing and the test would pass
  // without having called a function.
  expect(forOperators.length).toBeGreaterThan(5)

  // Collected rather than checked one by one, so that a failure names every caller and function at
  // once.
  const letIn: string[] = []
  for (const [who, caller] of Object.entries({ ...others, 'a rep': rep }))
    for (const { name, call } of forOperators)
      if (!(await refused(caller, call))) letIn.push(`${who}: ${name}`)
  // The separation holds both ways: an operator is refused what belongs to the reps.
  for (const [who, caller] of Object.entries({ ...others, 'an operator': operator }))
    for (const { name, call } of forReps) if (!(await refused(caller, call))) letIn.push(`${who}: ${name}`)
  expect(letIn).toEqual([])

  // The counterpart: a function that refused everybody would pass the checks above, so the
  // operator has to get in everywhere.
  const shutOut: string[] = []
  for (const { name, call } of forOperators) if (await refused(operator, call)) shutOut.push(name)
  expect(shutOut).toEqual([])
})

test('a rep manages the restaurants that were sold, until somebody else does, and owns none', async () => {
  const [sold, other] = [await aRestaurant(db), await aRestaurant(db)]
  // The account comes before the entry as a rep; the two are linked by the address.
  const caller = await account(db, 'carlos@zantivo.test')
  const [{ id: rep }] = await sql<{ id: string }>(
    `insert into comerciales (nombre, email) values ('Carlos', 'carlos@zantivo.test') returning id::text`,
  )
  const [plan] = await sql<{ nombre: string }>(`select nombre from planes where tipo = 'gratis'`)
  // Asks as the rep which restaurants may be managed, and for each whether it is owned too.
  const managed = () =>
    db.as(caller, query =>
      query('select id::text, id in (select access.owned()) as owns from access.managed() id'),
    )
  const sell = (p_plan: string) =>
    callFunction(db, operator, 'superadmin_assign_venta', {
      p_local_id: sold,
      p_comercial_id: rep,
      p_plan,
      p_periodo: 'mensual',
    })
  // The free plan cannot be sold, so a priced one has to be added before the sale goes through.
  await expect(sell(plan.nombre)).rejects.toThrow('no se vende')
  await sql(`insert into planes (nombre, orden, tipo, precio_mensual) values ('Básico', 1, 'fijo', 39)`)
  await sell('Básico')
  // The whole list is compared, so the restaurant that was never sold would be noticed here.
  expect(await managed()).toEqual([{ id: sold, owns: false }])
  expect(other).not.toBe(sold)
  await sql(`update comerciales set activo = false, fecha_baja = now() where id = $1::text::uuid`, rep)
  // Leaving ends the access at once, although the sale itself is still recorded.
  expect(await managed()).toEqual([])
})

test('a rep knows no PIN that would still manage when somebody else takes care of the restaurant', async () => {
  const house = await aRestaurant(db, 'duena@olivar.test')
  const rep = await account(db, 'diana@zantivo.test')
  await sql(
    `with rep as (insert into comerciales (nombre, email) values ('Diana', 'diana@zantivo.test') returning id)
     insert into comercial_ventas (local_id, comercial_id, plan_vendido, precio_mensual)
     select $1::text::uuid, id, 'Básico', 39 from rep`,
    house,
  )
  const people = await sql<{ id: string }>(
    `insert into employees (local_id, nombre, rol) values
       ($1::text::uuid, 'Ana', 'Camarero'), ($1::text::uuid, 'Eva', 'Manager') returning id::text`,
    house,
  )
  // Ends of statements rather than ids. Rows come back in the order of the values, so the waiter
  // is first.
  const [waiter, manager] = people.map(({ id }) => `where id = '${id}'`)
  const add = (role: string, pin: number) =>
    `insert into employees (local_id, nombre, rol, pin) values ('${house}', 'Luis', '${role}', '${pin}')`
  // Tries each change as the given caller and returns the names of those not refused. What
  // succeeds stays, so every PIN differs: `pin`, `pin + 1` and `pin + 2` within a run, and a range
  // of its own for each caller.
  const outcomes = async (caller: Caller, pin: number) => {
    const does: Record<string, string> = {
      'adds a waiter': add('Camarero', pin),
      'adds a manager': `insert into employees (local_id, nombre, rol) values ('${house}', 'Rosa', 'Manager')`,
      'adds a manager with a PIN': add('Camarero, Manager', pin + 1),
      'changes a manager’s phone': `update employees set telefono = '600', rol = 'Manager' ${manager}`,
      'changes a manager’s PIN': `update employees set pin = '${pin + 2}' ${manager}`,
      'makes a waiter a manager': `update employees set rol = 'Manager' ${waiter}`,
    }
    const done: string[] = []
    for (const [what, change] of Object.entries(does)) if (!(await refused(caller, change))) done.push(what)
    return done
  }
  // A rep may give a waiter a PIN and may add or edit managers, but never where the result is a
  // manager whose PIN the rep knows. A waiter with a known PIN who is made a manager would be such
  // a case.
  expect(await outcomes(rep, 2000)).toEqual(['adds a waiter', 'adds a manager', 'changes a manager’s phone'])
  const owner = await account(db, 'duena@olivar.test')
  expect(await outcomes(owner, 3000)).toHaveLength(6)

  // waiters' PINs hold on: the owner hears who knows them, and takes back which she likes
  const ask = (caller: Caller) =>
    db.as(caller, query =>
      query<{ id: string; nombre: string }>('select * from rpc_antiguos_comerciales($1::text::uuid)', [
        house,
      ]),
    )
  // While the restaurant is still the rep's, nobody counts as a former one.
  expect(await ask(owner)).toEqual([])
  await sql('delete from comercial_ventas where local_id = $1::text::uuid', house)
  const [former] = await ask(owner)
  expect(former.nombre).toBe('Diana')
  // The former rep gets an empty list instead of an error.
  expect(await ask(rep)).toEqual([])
  const known = await db.as(owner, query =>
    query<{ id: string }>(
      'select id from rpc_pines_de_vuelta($1::text::uuid, $2::text::uuid) where conocido',
      [house, former.id],
    ),
  )
  // The one PIN is that of the waiter added with 2000. Those in the range from 3000 were set by
  // the owner, and the rep does not know them.
  expect(known).toHaveLength(1)
  await db.as(owner, query =>
    query('select rpc_retirar_acceso($1::text::uuid, null, $2::text::uuid[])', [house, `{${known[0].id}}`]),
  )
  // Once no PIN known to the former rep is left, there is nobody to tell the owner about.
  expect(await ask(owner)).toEqual([])
})

test('the pages of an operator whom the settings no longer name hear of it', async () => {
  const heard: string[] = []
  await db.listen('posts', signIn => void heard.push(signIn))
  const other = await account(db, 'ya-no@zantivo.test')
  // The address has to be kept as an operator first, as only a name that disappears from the list
  // is told.
  await sql(`select private.keep_operators('{operadora@zantivo.test,ya-no@zantivo.test}')`)
  await sql(`select private.keep_operators('{operadora@zantivo.test}')`)
  // The notice arrives in its own time, so the test waits for it. Only after that does it mean
  // something that the remaining operator's session was not named.
  await expect.poll(() => heard).toContain(other.claims.session)
  expect(heard).not.toContain(operator.claims.session)
})
