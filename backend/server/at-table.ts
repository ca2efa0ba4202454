/** Work for a diner past the access rules: the database's functions still know the table and the phone. */
import { type Caller, type Database, type Query, turnOf } from './database/index.ts'

export const forDiner = <Result>(
  db: Database,
  caller: Caller,
  work: (query: Query) => Promise<Result>,
): Promise<Result> =>
  db.withAllRights(async query => {
    await query(
      `select set_config('request.table_token', $1, true), set_config('request.claims', $2, true),
         set_config('request.address', $3, true)`,
      [caller.tableToken ?? '', JSON.stringify(caller.claims), caller.address ?? ''],
    )
    return work(query)
  }, turnOf(caller))
