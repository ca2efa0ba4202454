/** Some rules stand twice, for pages and for the database: both must judge alike, whatever they are given. */
import { expect, test } from 'vitest'
import { fullCard } from '../../../domain/club.ts'
import { getCosteLineaEscandallo } from '../../../domain/costing.ts'
import { fold } from '../../../domain/fold.ts'
import type { OrderLine } from '../../../domain/orders/order-line.ts'
import { isOwed, lineAmount } from '../../../domain/orders/prices.ts'
import { isDish, isToBeChosen, laterDessert } from '../../../domain/orders/readers.ts'
import { isDone } from '../../../domain/orders/states.ts'
import { usualThresholds } from '../../../domain/segments.ts'
import { aRestaurant } from '../../../tests/support/callers.ts'
import { dice } from '../../../tests/support/dice.ts'
import { db, sql, startService } from '../../../tests/support/site.ts'

startService()

const { upTo, often, one } = dice(20270103)
/**
 * Each rule is tried on 500 things.
 */
const many = <T>(make: () => T) => Array.from({ length: 500 }, make)
/**
 * A throw of 12345 divided by 1000 gives 12.345, half a cent that both sides have to round alike.
 */
const amount = () => upTo(100_000) / one([1, 10, 100, 1000])
/**
 * JSON.stringify drops a key whose value is undefined, so the database meets a missing key where
 * the pages meet undefined.
 */
const sometimes = <T>(value: T) => (often(0.4) ? value : undefined)

/**
 * The fields are thrown independently, so a line may contradict itself, as one that is 'servido'
 * and also _cancelled. For pagado_el null survives as a JSON null while undefined loses its key,
 * and both sides must read the two alike.
 */
const line = (): OrderLine => ({
  nombre: one(['Sopa', laterDessert]),
  cantidad: one([undefined, 1, 2, 3, 0.25, 1.333]),
  precio_unitario: sometimes(amount()),
  precio: sometimes(amount()),
  precio_base: sometimes(amount()),
  estado_item: one([
    undefined,
    'en_espera',
    'en_cocina',
    'en_pase',
    'servido',
    'listo',
    'entregado',
    'cancelado',
  ]),
  pagado_el: one([undefined, null, '2027-01-03T12:00:00Z']) as string | undefined,
  _cancelled: one([undefined, false, true]),
  es_descuento: one([undefined, false, true]),
  es_club_discount: one([undefined, false, true]),
})
/**
 * The last two entries are a letter followed by a combining accent. They stand outside the spread
 * string because spreading would split them into two separate characters.
 */
const word = () =>
  Array.from({ length: 6 }, () => one([...'aAñÑçÁéÍöÜèŠčő&ßł7 ', 'n\u0303', 'E\u0301'])).join('')
const used = () => ({
  coste_unidad: amount(),
  merma_pct: one([null, 0, 12.5, 99, 100, 250, -5]),
  cantidad: one([null, 0, upTo(1000) / 1000]),
})

test.each([
  {
    rule: 'a line of an order',
    make: line,
    // The order of this list must match the one in the SQL below. lineAmount without a second
    // argument is held against two decimals in the database.
    here: (it: OrderLine) => [
      isOwed(it),
      isDone(it),
      isDish(it),
      isToBeChosen(it),
      lineAmount(it),
      lineAmount(it, 0),
    ],
    there: `jsonb_build_array(private.is_owed(it), private.is_done(it), private.is_dish(it), private.is_to_be_chosen(it),
      private.amount(it, 2), private.amount(it, 0))`,
  },
  { rule: 'a word that is searched', make: word, here: fold, there: `private.folded(it #>> '{}')` },
  {
    rule: 'what an ingredient costs in a dish',
    make: used,
    // Both sides are compared as text with six decimals, because JavaScript reckons in binary
    // fractions and Postgres in exact numerics: a sum of 0.30000000000000004 and one of 0.3 both
    // become 0.300000.
    here: ({ cantidad, ...ingrediente }: ReturnType<typeof used>) =>
      getCosteLineaEscandallo({ cantidad_necesaria: cantidad, ingrediente }).toFixed(6),
    there: `round(private.cost_of(jsonb_populate_record(null::public.ingredientes, it), (it ->> 'cantidad')::numeric), 6)::text`,
  },
])('$rule is the same on the pages and in the database', async ({ make, here, there }) => {
  // The cases take different inputs, and never is the type that lets one body serve them all.
  const things = many<never>(make as () => never)
  const judge: (thing: never) => unknown = here
  // One query judges the whole list, and the ordinality keeps the answers in the order of the
  // things.
  const stored = await sql<{ said: unknown }>(
    `select to_jsonb(${there}) as said from jsonb_array_elements($1::text::jsonb) with ordinality things (it, place) order by place`,
    JSON.stringify(things),
  )
  // The input travels with its verdict, so a failing comparison shows which thing was judged
  // differently.
  const told = (said: unknown, place: number) => ({ of: things[place], said })
  expect(stored.map(({ said }, place) => told(said, place))).toEqual(things.map(judge).map(told))
})

test('the club’s usual limits are those that the pages name', async () => {
  expect(await sql('select private.full_card() as full')).toEqual([{ full: fullCard }])
  const id = await aRestaurant(db, 'duena@limites.test')
  // Points run from 0 to 700, visits from 0 to 4 and the last visit from 0 to 57 days back. The
  // remainders repeat after 40 members, so 200 rows hold each mixture five times.
  await sql(
    `insert into clientes (local_id, nombre, email, puntos, visitas, ultima_visita)
     select $1::text::uuid, 'Socia ' || n, n || '@socias.test', 100 * (n % 8), n % 5, now() - make_interval(days => 3 * (n % 20))
     from generate_series(1, 200) n`,
    id,
  )
  const segments = () =>
    sql(
      `select segmento, count(*)::integer from private.club_segments($1::text::uuid) group by 1 order by 1`,
      id,
    )
  // This has to be counted before the restaurant gets its own row of limits, for only then do the
  // database's own defaults decide.
  const usual = await segments()
  const names = Object.keys(usualThresholds).join(', ')
  await sql(
    `insert into config_segmentos (local_id, ${names}) select $1::text::uuid, ${names}
     from jsonb_populate_record(null::config_segmentos, $2::text::jsonb)`,
    id,
    JSON.stringify(usualThresholds),
  )
  // Four segments must be filled, or two equal counts would prove little about the limits between
  // them.
  expect(usual).toHaveLength(4)
  expect(await segments()).toEqual(usual)
})
