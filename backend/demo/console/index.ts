/** What those who run the service see beside the demo restaurant: its other customers, and who sells to them. */
import type { Query } from '../../server/database/index.ts'
import { addDeals, dealId, dealNames } from './deals.ts'
import { addPay } from './pay.ts'
import { addReps, reps } from './reps.ts'
import { addCustomers, customerId, customers } from './restaurants.ts'
import { addSupportChats } from './support.ts'

export async function addConsole(query: Query) {
  await addCustomers(query)
  await addReps(query)
  await addPay(query)
  await addSupportChats(query)
  await addDeals(query)
  // what was stored past its triggers
  await query(`insert into private.days_to_count select id, now() - interval '31 days' from public.locales`)
  await query('select private.count_days(id) from public.locales')
}

/** The restaurants go as any that an operator deletes: somebody may have tried them out, and their books stay. */
export async function removeConsole(query: Query) {
  const list = (values: string[]) => [JSON.stringify(values)]
  await query(
    `update public.locales set eliminado_el = now() where eliminado_el is null
       and id in (select jsonb_array_elements_text($1::text::jsonb)::uuid)`,
    list(customers.map(({ nombre }) => customerId(nombre))),
  )
  await query(
    `delete from public.comerciales where email in (select jsonb_array_elements_text($1::text::jsonb))`,
    list(Object.values(reps).map(({ email }) => email)),
  )
  await query(
    `delete from public.crm_deals where id in (select jsonb_array_elements_text($1::text::jsonb)::uuid)`,
    list(dealNames.map(dealId)),
  )
}
