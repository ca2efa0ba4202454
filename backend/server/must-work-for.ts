/** Stops an HTTP function unless its caller has this role in the restaurant, or manages it. */
import type { Caller, Database } from './database/index.ts'

export const mustWorkFor = (
  db: Database,
  caller: Caller,
  restaurant: string,
  role: 'Manager' | 'Cajero' | 'Cocina',
) =>
  db.as(caller, query => query('select access.must_work_for($1::text::uuid, $2::text)', [restaurant, role]))
