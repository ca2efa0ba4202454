/** For what the service does past the access rules with orders that somebody names: that person has to work where they are. */
import type { Caller, Query } from './database/index.ts'

/** Refuses unless the caller has one of these roles in the restaurants of all these orders, or manages them. Answers those. */
export async function mustWorkWith(query: Query, caller: Caller, orders: string[], roles: string[]) {
  await query(`select set_config('request.claims', $1, true)`, [JSON.stringify(caller.claims)])
  const restaurants = await query<{ local_id: string }>(
    `select local_id::text, access.must_work_for(local_id, variadic $2::text::text[])
     from public.comandas where id = any ($1::text::uuid[]) group by local_id`,
    [`{${orders}}`, `{${roles}}`],
  )
  return restaurants.map(({ local_id }) => local_id)
}
