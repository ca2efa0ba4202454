/** The last weeks, day by day: they give the sales something to show. */
import type { Rows } from '../../domain/rows.ts'
import type { Query } from '../server/database/index.ts'
import { type Book, bookOf } from './books.ts'
import { dayBefore } from './clock.ts'
import { dice } from './dice.ts'
import { corrected, guestsOf, regretted } from './past-guests.ts'
import { restaurantId } from './restaurant.ts'
import { add } from './rows.ts'

const days = 35

/** Now and then some coins are missing or left over. */
const differences = [0, 0, 0, 0, -0.5, 0, 0.2, 0, -2, 0]

export async function addWeeks(query: Query, now: number) {
  const roll = dice(23)
  const lastNumbers: Record<string, number> = {}
  const books = Array.from({ length: days }, (_, place) => {
    const ago = days - place
    const day = dayBefore(now, ago)
    const year = day.date.slice(0, 4)
    const bills = guestsOf(day, roll)
    if (ago === 9) bills.push(regretted)
    if (ago === 3) bills.push(corrected)
    const book = bookOf(day, bills, lastNumbers[year] ?? 0, differences[roll(differences.length)])
    lastNumbers[year] = (lastNumbers[year] ?? 0) + book.tickets_fiscales.length
    return book
  })

  const store = <Table extends keyof Book>(table: Table) =>
    add(
      query,
      table,
      books.flatMap(book => book[table]),
    )

  // they are stored as they ended: nobody follows them, and no table is opened for them
  await query('alter table public.comandas disable trigger user')
  await store('mesa_sesiones')
  await store('comandas')
  // a trigger would have priced the dishes of set menus
  await query(
    `update public.comandas set items = private.with_menu_prices(items, '{}')
     where pagado and items @? '$[*].parent_menu_id'`,
  )
  // now and then it was a member of the club
  await query(
    `update public.comandas c set cliente_id = member.id
     from (select id, row_number() over (order by creado_el) as turn from public.comandas where pagado and tipo = 'Mesa') seated
     join (select id, ultima_visita, row_number() over (order by puntos desc) as place from public.clientes) member
       on turn % 40 = place
     where c.id = seated.id and c.creado_el < member.ultima_visita`,
  )
  await query('alter table public.comandas enable trigger user')
  await addTickets(
    query,
    books.flatMap(book => book.tickets_fiscales),
  )
  const series = Object.entries(lastNumbers).map(([year, ultimo_numero]) => ({
    local_id: restaurantId,
    codigo_serie: '001',
    ejercicio: Number(year),
    ultimo_numero,
  }))
  await add(query, 'series_fiscales', series)
  await store('apertura_caja')
  await store('pagos')
  await store('cierre_caja')
}

/** In the order in which they were issued: each carries the fingerprint of the one before in its year. */
const addTickets = (query: Query, tickets: Partial<Rows['tickets_fiscales']>[]) =>
  query(
    `with recursive drafts as materialized (
       select d, row_number() over (order by fecha_emision)::integer as place
       from jsonb_populate_recordset(null::public.tickets_fiscales, $1::text::jsonb) d
     ), chain as (
       select 0 as place, null::public.tickets_fiscales as ticket
       union all
       select drafts.place, signed
       from chain join drafts on drafts.place = chain.place + 1,
         jsonb_populate_record(d, jsonb_build_object('hash_anterior',
           case when (d).numero_ticket = 1 then '' else (ticket).hash_actual end)) linked,
         jsonb_populate_record(linked, jsonb_build_object('hash_actual', private.fingerprint(linked),
           'qr_contenido', private.qr_of(linked))) signed
     )
     insert into public.tickets_fiscales select (ticket).* from chain where place > 0`,
    [JSON.stringify(tickets)],
  )
