/** What it takes to say how 5,000 restaurants fare, and what keeping count of it costs each order. */
import { cpSync } from 'node:fs'
import { setTimeout as pause } from 'node:timers/promises'
import { restaurantId } from '../../backend/demo/restaurant.ts'
import { keepTrialTeam, team, teamsPassword } from '../../backend/demo/team.ts'
import type { Query } from '../../backend/server/database/index.ts'
import { openDatabase } from '../../backend/server/database/open.ts'
import { readSettings } from '../../backend/server/settings.ts'
import { type Figure, median } from './figures.ts'
import { demo } from './restaurant.ts'
import { ask, startService, temporaryFolder } from './service.ts'

/**
 * Fills a copy of the demo with restaurants and their past days, and times the storing and
 * counting of orders on the database directly. Then it closes the database and starts the service
 * on the same folder, where the operator of the trial team asks for the health of all restaurants.
 * That request is timed as a client sees it, with the way there and back.
 */
const rounds = 15

export async function measureHealth(): Promise<Figure[]> {
  const folder = temporaryFolder()
  // A copy, because thousands of restaurants are added below and orders deleted, which the demo
  // must not keep.
  cpSync(await demo(), folder, { recursive: true })
  const db = await openDatabase(readSettings({ DATA_DIR: folder }))
  await db.withAllRights(addRestaurants)
  const [without, counted] = await db.withAllRights(sendOrders)
  const recount = await db.withAllRights(countDay)
  const password = await db.withAllRights(async query => {
    await keepTrialTeam(query, true)
    return teamsPassword(query)
  })
  // Half a million rows are new. Without fresh statistics Postgres would plan the timed request by
  // outdated estimates.
  await db.withAllRights(query => query('analyze'))
  await db.close()

  const service = await startService(folder)
  const { access_token } = JSON.parse(
    await ask(service.url, '/auth/sign-in', undefined, { email: team.operator, password }),
  )
  const times: number[] = []
  for (let round = 0; round < rounds; round++) {
    // whoever asks without a pause has to let others go first
    await pause(1500)
    // Taken after the pause, which therefore does not count.
    const from = performance.now()
    await ask(service.url, '/rest/rpc/crm_health_scores_all', access_token, {})
    times.push(performance.now() - from)
  }
  await service.stop()
  return [
    { what: 'La salud de 5.000 restaurantes', measured: median(times), most: 1000, unit: 'ms' },
    { what: 'Guardar una comanda, sin contarla', measured: without, unit: 'ms' },
    { what: 'Guardar una comanda, que se ha de contar', measured: counted, most: 1.2 * without, unit: 'ms' },
    { what: 'Contar el día de un restaurante con 100 comandas', measured: recount, unit: 'ms' },
  ]
}

/** As a hundred days with 100 orders each have left them. */
async function addRestaurants(query: Query) {
  await query(
    `insert into public.locales (nombre, owner_email, ciudad)
     select 'Casa ' || n, 'casa' || n || '@casas.test', 'Sevilla' from generate_series(1, 5000) n`,
  )
  // Pairs every restaurant with 100 days, today included: 5,000 new ones give 500,000 rows. The
  // restaurants have to be there first.
  await query(
    `insert into private.days_of_work
     select id, current_date - day, 100, 2500, 100, 1 from public.locales, generate_series(0, 99) day`,
  )
}

/** By turns, so that whatever else the machine does slows both down. */
async function sendOrders(query: Query) {
  const times: [without: number[], counted: number[]] = [[], []]
  for (let round = 0; round < 400; round++) {
    // 0 or 1, which serves as a condition and as the index into `times`. Each side gets 200
    // rounds, and the last one, 399, is odd, so the trigger is left enabled.
    const isCounted = round % 2
    await query(`alter table public.comandas ${isCounted ? 'enable' : 'disable'} trigger count_day`)
    const from = performance.now()
    await query(
      `insert into public.comandas (local_id, items) values ($1::text::uuid, '[{"id": "1", "nombre": "Caña", "cantidad": 2}]')`,
      [restaurantId],
    )
    times[isCounted].push(performance.now() - from)
  }
  // In the order that the caller unpacks, without the count first. If that takes 2 ms, the counted
  // one may take 2.4.
  return times.map(median)
}

async function countDay(query: Query) {
  const times: number[] = []
  // Not timed: whatever the orders sent before have left to count would otherwise fall into the
  // first round.
  await query('select private.count_days($1::text::uuid)', [restaurantId])
  // Keeps the 100 newest orders, the number that the figure names.
  await query(
    `delete from public.comandas where local_id = $1::text::uuid and id not in (
       select id from public.comandas where local_id = $1::text::uuid order by creado_el desc limit 100)`,
    [restaurantId],
  )
  for (let round = 0; round < rounds; round++) {
    // Each round needs a new entry, or there would be nothing to count again. Adding it is not
    // part of the time.
    await query('insert into private.days_to_count values ($1::text::uuid, now())', [restaurantId])
    const from = performance.now()
    await query('select private.count_days($1::text::uuid)', [restaurantId])
    times.push(performance.now() - from)
  }
  return median(times)
}
