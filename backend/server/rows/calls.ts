/** Calls of the database's functions: `POST /rest/rpc/<function>` with the arguments by name. */
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
import { type Caller, standingOf } from '../database/index.ts'
import { RequestError } from '../errors.ts'
import { callerOf, type Ground } from '../ground.ts'
import { boundWriting } from '../strangers.ts'
import { sendJson } from './answers.ts'
import { asObject, latest, untilStored } from './asking.ts'
import type { Catalogue, DatabaseFunction, Table } from './catalogue.ts'
import { rememberNothingNew } from './nothing-new.ts'
import { literal, quote } from './sql.ts'

type CallRequest = FastifyRequest<{ Params: { name: string } }>

interface Call {
  fn: DatabaseFunction
  sql: string
}

interface Answer {
  body: string | null
}

/** Devices ask it every few seconds. */
const news = 'rpc_novedades'

export async function takeCalls(app: FastifyInstance, ground: Ground, { functions, tables }: Catalogue) {
  const { db } = ground
  const remembered = await rememberNothingNew(db)
  // pages call the same again and again
  const calls = latest<Call>(500)
  const readers = functions.filter(({ onlyReads }) => onlyReads)

  app.post('/rpc/:name', (request: CallRequest, reply) => take(request, reply, functions))
  // a page that has waited in vain asks here once more: what it wants may be done already, unless it only reads
  app.post('/reading/:name', (request: CallRequest, reply) => take(request, reply, readers))

  async function take(request: CallRequest, reply: FastifyReply, functions: DatabaseFunction[]) {
    const args = asObject(request.body ?? {})
    const names = Object.keys(args)
    const call = calls(JSON.stringify([request.url, names]), () => {
      const fn = findFunction(functions, request.params.name, names)
      return { fn, sql: callSql(fn, names, tables.get(fn.returnsRow ?? '')) }
    })
    const values = names.length ? [JSON.stringify(args)] : []
    const caller = await callerOf(request, ground)
    const count = call.fn.onlyReads ? undefined : boundWriting(caller, values.join().length)
    const answer = () => ask(caller, call, values)
    const body = await (call.fn.name === news ? unlessNothingNew(caller, args, answer) : answer())
    count?.()
    return sendJson(reply, body ?? 'null')
  }

  async function ask(caller: Caller, { fn, sql }: Call, values: string[]) {
    const isSmall = fn.name === news && standingOf(caller) === 'staff'
    const [{ body }] = fn.onlyReads
      ? await db.list<Answer>(caller, () => ({ sql, values, prepared: true }), { isSmall })
      : await untilStored(db, caller, query => query<Answer>(sql, values))
    return body || null
  }

  function unlessNothingNew(
    caller: Caller,
    args: Record<string, unknown>,
    ask: () => Promise<string | null>,
  ) {
    const question = (given: object) => JSON.stringify([caller.role, caller.claims.session, given])
    const next = (body: string) => question({ ...args, p_marcas: [JSON.parse(body).marca] })
    return remembered(String(args.p_local_id), question(args), ask, next)
  }
}

/** The function of that name that takes these arguments; some functions exist in several forms. */
function findFunction(functions: DatabaseFunction[], name: string, given: string[]) {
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
function callSql(fn: DatabaseFunction, names: string[], table?: Table) {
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
