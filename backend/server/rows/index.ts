/** Rows and functions of the database over HTTP, after PostgREST's conventions. */
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
import { RequestError } from '../errors.ts'
import { callerOf, type Ground } from '../ground.ts'
import { type Condition, one, readOrder, readSelection, type Search } from './address.ts'
import { callSql, findFunction } from './calls.ts'
import { readCatalogue } from './catalogue.ts'
import { Statement } from './sql.ts'
import {
  changeSql,
  countSql,
  deleteSql,
  type Found,
  insertSql,
  type NewRow,
  readSql,
  updateSql,
} from './statements.ts'

type RowsRequest = FastifyRequest<{ Params: { table: string }; Querystring: Search }>

export default async function rows(app: FastifyInstance, { ground }: { ground: Ground }) {
  const catalogue = await ground.db.own(readCatalogue)

  /** What every request for rows begins with. */
  async function read(request: RowsRequest) {
    const table = catalogue.tables.get(request.params.table)
    if (!table) throw new RequestError(404, 'PGRST205', `No existe la tabla «${request.params.table}».`)
    const caller = await callerOf(request, ground)
    const search = request.query
    const prefer = new Set(String(request.headers.prefer ?? '').split(/\s*,\s*/))
    return {
      table,
      caller,
      statement: new Statement(caller.role),
      selection: readSelection(search, table, catalogue),
      order: readOrder(one(search.order), table),
      limit: one(search.limit),
      offset: one(search.offset),
      count: prefer.has('count=exact'),
      returned: prefer.has('return=representation'),
      merge: prefer.has('resolution=merge-duplicates'),
      single: !!request.headers.accept?.includes('application/vnd.pgrst.object+json'),
    }
  }

  app.head('/:table', async (request: RowsRequest, reply) => {
    const { caller, statement, selection } = await read(request)
    const sql = countSql(statement, selection)
    const [{ total }] = await ground.db.as(caller, query => query<Found>(sql, statement.values))
    return reply.header('Content-Range', `*/${total}`).send()
  })

  app.get('/:table', { exposeHeadRoute: false }, async (request: RowsRequest, reply) => {
    const asked = await read(request)
    const sql = readSql(asked.statement, asked.selection, asked)
    const [found] = await ground.db.as(asked.caller, query => query<Found>(sql, asked.statement.values))
    if (asked.single) checkSingle(found)
    if (found.total) reply.header('Content-Range', contentRange(found, Number(asked.offset ?? 0)))
    return send(reply, found, asked.single)
  })

  app.post('/:table', async (request: RowsRequest, reply) => {
    const asked = await read(request)
    const given = [request.body].flat().map(asObject)
    const conflict = one(request.query.on_conflict)
    if (!given.length) return send(reply.status(201), { body: '[]', rows: 0 }, asked.single)
    const merged = asked.merge ? (conflict?.split(',').map(column => column.trim()) ?? []) : null
    return change(reply.status(201), asked, insertSql(asked.statement, asked.table, given, merged))
  })

  app.patch('/:table', async (request: RowsRequest, reply) => {
    const asked = await read(request)
    return change(reply, asked, updateSql(asked.statement, asked.selection, asObject(request.body)))
  })

  app.delete('/:table', async (request: RowsRequest, reply) => {
    const asked = await read(request)
    return change(reply, asked, deleteSql(asked.statement, asked.selection))
  })

  /** What is refused here is undone with the transaction. */
  async function change(reply: FastifyReply, asked: Awaited<ReturnType<typeof read>>, sql: string) {
    if (asked.limit ?? asked.offset)
      throw new RequestError(400, 'PGRST100', 'Un cambio no admite límite de filas.')
    const whole = changeSql(asked.statement, asked.selection, sql, asked)
    const found = await ground.db.as(asked.caller, async query => {
      const [changed] = await query<Found>(whole, asked.statement.values)
      if (!changed.rows && isOneById(asked.selection.conditions)) throw nothingChanged()
      if (asked.single && asked.returned) checkSingle(changed)
      return changed
    })
    if (asked.count) reply.header('Content-Range', `*/${found.rows}`)
    if (asked.returned) return send(reply, found, asked.single)
    return reply.status(reply.statusCode === 201 ? 201 : 204).send()
  }

  app.post<{ Params: { name: string } }>('/rpc/:name', async (request, reply) => {
    const args = asObject(request.body ?? {})
    const fn = findFunction(catalogue.functions, request.params.name, Object.keys(args))
    const caller = await callerOf(request, ground)
    const statement = new Statement(caller.role)
    const sql = callSql(statement, fn, args)
    const [found] = await ground.db.as(caller, query => query<{ body: string | null }>(sql, statement.values))
    return sendJson(reply, found.body || 'null')
  })
}

function asObject(given: unknown): NewRow {
  if (typeof given === 'object' && given !== null && !Array.isArray(given)) return given as NewRow
  throw new RequestError(400, 'PGRST102', 'Se esperaba un objeto JSON.')
}

/** `?id=eq.…` and nothing else: the one row that the page holds must be there. */
function isOneById(conditions: Condition[]) {
  const [only, ...others] = conditions
  return (
    !others.length &&
    only &&
    'place' in only &&
    only.place.column === 'id' &&
    only.operator === 'eq' &&
    !only.not
  )
}

const nothingChanged = () =>
  new RequestError(
    404,
    'PGRST116',
    'No se ha guardado: ya no existe o no tienes permiso.',
    'The result contains 0 rows',
  )

function checkSingle({ rows }: Found) {
  if (rows === 1) return
  const message = rows ? 'Se esperaba una sola fila.' : 'No se ha encontrado.'
  throw new RequestError(406, 'PGRST116', message, `The result contains ${rows} rows`)
}

const contentRange = ({ rows, total }: Found, offset: number) =>
  `${rows ? `${offset}-${offset + rows - 1}` : '*'}/${total}`

const send = (reply: FastifyReply, { body }: Found, single: boolean) =>
  sendJson(reply, single ? body.slice(1, -1) : body)

const sendJson = (reply: FastifyReply, body: string) =>
  reply.header('Content-Type', 'application/json; charset=utf-8').send(body)
