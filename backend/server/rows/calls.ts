/** Calls of the database's functions: `POST /rest/rpc/<function>` with the arguments by name. */
import { RequestError } from '../errors.ts'
import type { DatabaseFunction, Table } from './catalogue.ts'
import { literal, quote } from './sql.ts'

/** The function of that name that takes these arguments; some functions exist in several forms. */
export function findFunction(functions: DatabaseFunction[], name: string, given: string[]) {
  const found = functions.find(
    ({ name: known, args }) =>
      known === name &&
      given.every(key => args.some(arg => arg.name === key)) &&
      args.every(arg => arg.optional || given.includes(arg.name)),
  )
  if (found) return found
  // most likely it is called by a page that has been open since before an update
  const message = `Recarga la página: no existe la función «${name}» con los argumentos (${given.join(', ')}).`
  throw new RequestError(404, 'PGRST202', message)
}

/** The call with these arguments, which come as one JSON object. `table` is the one whose rows it answers with, if any. */
export function callSql(fn: DatabaseFunction, names: string[], table?: Table) {
  const given = fn.args.filter(arg => names.includes(arg.name))
  const types = given.map(arg => `${quote(arg.name)} ${arg.type}`).join(', ')
  const from = given.length ? `jsonb_to_record($1::text::jsonb) as _given (${types})` : ''
  const passed = given.map(arg => `${quote(arg.name)} => _given.${quote(arg.name)}`).join(', ')
  const call = `public.${quote(fn.name)}(${passed})`
  const rowsOf = `from ${from && `${from}, `}${call} _row`
  const partly = Object.entries(table?.partlyShown ?? {}).map(
    ([column, shown]) => `${literal(column)}, ${shown}`,
  )
  const seenRow = partly.length && `to_jsonb(_row) || jsonb_build_object(${partly})`
  if (fn.returnsSet) {
    // the database takes the rows of a table with one column for bare values
    const [column, ...others] = fn.columns
    const row = column && !others.length ? `json_build_object(${literal(column.name)}, _row)` : '_row'
    return `select access.fitting_answer(coalesce(json_agg(${seenRow || row}), '[]')::text) as body ${rowsOf}`
  }
  // a function that finds none answers with a row of nulls here
  if (seenRow)
    return `select access.fitting_answer((case when not _row is null then ${seenRow} end)::text) as body ${rowsOf}`
  const answer = fn.returns === 'void' ? `${call}::text` : `access.fitting_answer(to_json(${call})::text)`
  return `select ${answer} as body${from && ` from ${from}`}`
}
