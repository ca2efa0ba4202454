/** The operators of the service, as HTTP functions and live channels know them. */
import type { Caller, Database } from './database/index.ts'
import { RequestError } from './errors.ts'

export async function isOperator(db: Database, caller: Caller) {
  const [{ operates }] = await db.as(caller, query =>
    query<{ operates: boolean }>('select access.operates() as operates'),
  )
  return operates
}

/** Refuses everybody but operators. */
export async function mustOperate(db: Database, caller: Caller) {
  if (!(await isOperator(db, caller)))
    throw new RequestError(403, '42501', 'Solo pueden hacerlo los operadores del servicio.')
}
