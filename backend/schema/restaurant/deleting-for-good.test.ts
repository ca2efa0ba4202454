/** The demo restaurant is deleted for good: its people go, its books stay, and nobody else notices. */
import { expect, test } from 'vitest'
import { sql, startService } from '../../../tests/support/site.ts'
import { restaurantId } from '../../demo/restaurant.ts'

startService({ demo: true })

/**
 * Finds each ordinary table in the public schema that has a local_id column, so a table added
 * later is checked without being listed here. The condition goes into each count as it stands and
 * has to hold for every one of those tables.
 */
const rowsOf = async (where: string) => {
  const tables = await sql<{ name: string }>(
    `select attrelid::regclass::text as name from pg_attribute join pg_class c on c.oid = attrelid
     where attname = 'local_id' and relkind = 'r' and relnamespace = 'public'::regnamespace`,
  )
  // Besides the count, each table gets one hash over its rows in sorted order, so a changed value
  // shows even where the number of rows is the same.
  const counted = tables.map(
    ({
      name,
    }) => `select '${name}' as name, count(*)::int as rows, md5(string_agg(t::text, '' order by t::text)) as all
      from ${name} t where ${where}`,
  )
  return sql<{ name: string; rows: number }>(counted.join(' union all '))
}

/**
 * The dates reach from 2020 to 2999 so that no entry falls outside. Invoices and tickets are
 * ordered by id, because two readings are compared as a whole.
 */
const books = () =>
  sql(`select
    (select jsonb_agg(b) from private.issued_book('${restaurantId}', '2020-01-01', '2999-01-01') b) as issued,
    (select jsonb_agg(b) from private.received_book('${restaurantId}', '2020-01-01', '2999-01-01') b) as received,
    (select jsonb_agg(f order by id) from facturas_clientes f where local_id = '${restaurantId}') as invoices,
    (select jsonb_agg(t order by id) from tickets_fiscales t where local_id = '${restaurantId}') as tickets,
    (select count(*) from private.files where bucket = 'facturas') as documents`)

/**
 * One call may leave work behind and says so in its answer, so it is repeated until it returns
 * false. The loop's body assigns that answer to the loop variable itself.
 */
const forget = async () => {
  for (let more = true; more; )
    [{ more }] = await sql<{ more: boolean }>(`select private.forget_restaurant('${restaurantId}') as more`)
}

test('a member is forgotten in one club alone; a restaurant with its people, but for its books', async () => {
  const elsewhere = `local_id <> '${restaurantId}'`
  // she is a member there too, and its owner
  await sql(`insert into locales (nombre, owner_email) values ('Casa Luis', 'marta.gil@clientes.test')`)
  await sql(`insert into clientes (local_id, nombre, email) select id, 'Marta', 'marta.gil@clientes.test' from locales
    where nombre = 'Casa Luis'`)
  // Both are read before anything is forgotten, and after the second club has its member, so that
  // her row there is part of what must not change.
  const [others, written] = [await rowsOf(elsewhere), await books()]
  // Empty books would equal empty books later on, and the comparisons below would prove nothing.
  expect(JSON.stringify(written).length).toBeGreaterThan(10_000)

  // The address has a space in front and capitals, unlike the stored one, and must still be
  // matched.
  const forgetMarta = () =>
    sql(`select private.forget_member(' Marta.Gil@clientes.test', '${restaurantId}') as done`)
  // The calls run one after the other: the first finds her and answers true, the second finds
  // nobody left and answers false.
  expect([await forgetMarta(), await forgetMarta()]).toEqual([[{ done: true }], [{ done: false }]])
  expect(await books()).toEqual(written)

  await forget()
  // Forgetting a restaurant that is already forgotten must end without an error and change nothing
  // more.
  await forget()
  expect(await books()).toEqual(written)
  expect(await rowsOf(elsewhere)).toEqual(others)
  const left = (await rowsOf(`local_id = '${restaurantId}'`))
    .filter(({ rows }) => rows)
    .map(({ name }) => name)
  // These tables alone may still hold rows of the restaurant. The names are sorted here because
  // the query gives them in no fixed order.
  expect(left.sort()).toEqual([
    'apertura_caja',
    'canales_reparto',
    'comandas',
    'gastos_categorias',
    'pagos',
    'retiradas_caja',
    'series_fiscales',
    'tickets_fiscales',
  ])
  const people = /@clientes\.test|600 000 3|Carmen Vidal|Iván Soto|Calle Ancha/
  const told = await sql(`select to_jsonb(o) as kept from comandas o where local_id = '${restaurantId}'
    union all select to_jsonb(p) from pagos p where local_id = '${restaurantId}'
    union all select to_jsonb(l) from locales l where id = '${restaurantId}'`)
  // The rows that still name somebody are kept, not counted, so a failure prints them.
  expect(told.filter(row => people.test(JSON.stringify(row)))).toEqual([])
})
