/** The console's demo beside the demo restaurant: its other customers, and who sells to them. */
import type { Query } from '../../server/database/index.ts'
import { signContracts } from './contracts.ts'
import { addDeals, dealIds } from './deals.ts'
import { addPay } from './pay.ts'
import { addReps, repId, reps } from './reps.ts'
import { addCustomers, customerId, customers } from './restaurants.ts'
import { addSupportChats, chatIds } from './support.ts'

export async function addConsole(query: Query) {
  await addCustomers(query)
  await addReps(query)
  await signContracts(query)
  await addPay(query)
  await addSupportChats(query)
  await addDeals(query)
  // what was stored past its triggers
  await query(
    `insert into private.days_to_count (local_id, at) select id, now() - interval '31 days' from public.locales`,
  )
  await query('select private.count_days(id) from public.locales')
}

/** The restaurants go as any that an operator deletes: somebody may have tried them out, and their books stay. */
export async function removeConsole(query: Query) {
  const named = 'in (select jsonb_array_elements_text($1::text::jsonb)::uuid)'
  const restaurants = customers.map(({ nombre }) => customerId(nombre))
  await query(`update public.locales set eliminado_el = now() where eliminado_el is null and id ${named}`, [
    JSON.stringify(restaurants),
  ])
  const people = (Object.keys(reps) as (keyof typeof reps)[]).map(repId)
  for (const [table, ids] of Object.entries({
    comerciales: people,
    crm_deals: dealIds,
    soporte_chats: chatIds,
  }))
    await query(`delete from public.${table} where id ${named}`, [JSON.stringify(ids)])
}
