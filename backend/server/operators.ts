/** The operators of the service, as its HTTP functions know them. */
import type { Caller, Database } from './database/index.ts'
import { RequestError } from './errors.ts'

/** Stops everybody else. */
export async function mustOperate(db: Database, caller: Caller) {
  const [{ operates }] = await db.as(caller, query =>
    query<{ operates: boolean }>('select access.operates() as operates'),
  )
  if (!operates) throw new RequestError(403, '42501', 'Solo pueden hacerlo los operadores del servicio.')
}
