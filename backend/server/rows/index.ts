/** Rows and functions of the database over HTTP, after PostgREST's conventions. */
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
import type { Caller, Value } from '../database/index.ts'
import { RequestError } from '../errors.ts'
import { callerOf, type Ground } from '../ground.ts'
import { boundRows } from '../strangers.ts'
import { type Condition, one, readOrder, readSelection, type Search, unreadable } from './address.ts'
import { compress, leaveOutKnown, sendJson } from './answers.ts'
import { asObject, latest, untilStored } from './asking.ts'
import { takeCalls } from './calls.ts'
import { readCatalogue } from './catalogue.ts'
import { Statement } from './sql.ts'
import { changeSql, countSql, deleteSql, type Found, insertSql, readSql, updateSql } from './statements.ts'

type RowsRequest = FastifyRequest<{ Params: { table: string }; Querystring: Search }>

export default async function rows(app: FastifyInstance, { ground }: { ground: Ground }) {
  const catalogue = await ground.db.withAllRights(readCatalogue)
  // Must come before `compress`, which turns long texts into buffers: the mark is made from a
  // string, and a buffer would pass here without one. Both hooks also reach the routes that
  // `takeCalls` adds below.
  app.addHook('onSend', leaveOutKnown)
  app.addHook('onSend', compress)

  // pages ask the same again and again
  const built = latest<{ sql: string; values: Value[] }>(500)

  app.addHook('onRequest', async request => {
    // the database's texts hold none, and a statement would end there
    if (request.url.includes('%00')) throw unreadable('%00')
  })

  /** What the address of a request asks for. */
  function read({ params, query }: RowsRequest, role: Caller['role']) {
    const table = catalogue.tables.get(params.table)
    if (!table) throw new RequestError(404, 'PGRST205', `No existe la tabla «${params.table}».`)
    return {
      table,
      statement: new Statement(role),
      selection: readSelection(query, table, catalogue),
      order: readOrder(one(query.order), table),
      limit: one(query.limit),
      offset: one(query.offset),
    }
  }

  app.head('/:table', async (request: RowsRequest, reply) => {
    const caller = await callerOf(request, ground)
    const { statement, selection } = read(request, caller.role)
    const sql = countSql(statement, selection)
    const [{ total }] = await ground.db.list<Found>(caller, () => ({ sql, values: statement.values }))
    return reply.header('Content-Range', `*/${total}`).send()
  })

  // HEAD has its own route above, which counts without reading rows. The option keeps Fastify from
  // deriving another from this one.
  app.get('/:table', { exposeHeadRoute: false }, async (request: RowsRequest, reply) => {
    const caller = await callerOf(request, ground)
    const { count, single } = preferences(request)
    // The key holds what shapes the statement: the role, whether to count, and the address.
    // Callers of one role share the result, so nothing about a single caller may go into the SQL
    // or values here; `db.list` is told each time who asks. `single` is not in the key because it
    // alters the answer, not the statement.
    const { sql, values } = built(`${caller.role} ${count} ${request.url}`, () => {
      const asked = read(request, caller.role)
      return {
        sql: readSql(asked.statement, asked.selection, { ...asked, count }),
        values: asked.statement.values,
      }
    })
    const [found] = await ground.db.list<Found>(caller, () => {
      if (reply.raw.closed) throw new RequestError(499, 'gone', 'Nadie espera ya la respuesta.')
      return { sql, values }
    })
    if (single) checkSingle(found)
    if (found.total)
      reply.header('Content-Range', contentRange(found, Number(one(request.query.offset) ?? 0)))
    return send(reply, found, single)
  })

  app.post('/:table', async (request: RowsRequest, reply) => {
    // One object and a list of them are treated alike: `{…}` becomes a list of one, and `[{…},
    // {…}]` stays a list of two. A list within the list is no object and gets a 400.
    const given = [request.body].flat().map(asObject)
    if (!given.length) return sendJson(reply.status(201), '[]')
    const columns = one(request.query.on_conflict)
      ?.split(',')
      .map(column => column.trim())
    // Null means that merging duplicates was not asked for. An empty list means that it was, but
    // that `on_conflict` names no columns.
    const conflict = preferences(request).merge ? (columns ?? []) : null
    return change(request, reply.status(201), ({ statement, table }) =>
      insertSql(statement, table, given, conflict),
    )
  })

  app.patch('/:table', async (request: RowsRequest, reply) => {
    if (request.params.table === 'comandas') throw fromOldPage()
    const changes = asObject(request.body)
    return change(request, reply, ({ statement, selection }) => updateSql(statement, selection, changes))
  })

  app.delete('/:table', async (request: RowsRequest, reply) => {
    return change(request, reply, ({ statement, selection }) => deleteSql(statement, selection))
  })

  /** What is refused here is undone with the transaction. */
  async function change(
    request: RowsRequest,
    reply: FastifyReply,
    write: (asked: ReturnType<typeof read>) => string,
  ) {
    const caller = await callerOf(request, ground)
    const asked = read(request, caller.role)
    const { count, returned, single } = preferences(request)
    if (asked.limit ?? asked.offset)
      throw new RequestError(400, 'PGRST100', 'Un cambio no admite límite de filas.')
    // `write` runs before `changeSql` does, so what it adds to the shared statement comes first.
    // The values are read after both have run.
    const sql = changeSql(asked.statement, asked.selection, write(asked), { ...asked, returned })
    // This may run up to three times, as `untilStored` repeats it after a deadlock. So it sets no
    // header and sends nothing; that waits until it has succeeded.
    const found = await untilStored(ground.db, caller, async query => {
      const [changed] = await query<Found>(sql, asked.statement.values)
      // Zero rows are an error for a change by id alone. With other conditions they are a normal
      // result, unless a single row was to be returned.
      if (!changed.rows && isOneById(asked.selection.conditions)) throw nothingChanged(request.method)
      if (single && returned) checkSingle(changed)
      boundRows(caller, changed.rows)
      return changed
    })
    if (count) reply.header('Content-Range', `*/${found.rows}`)
    if (returned) return send(reply, found, single)
    // The POST route sets 201 beforehand, and that stays. PATCH and DELETE arrive with 200 and
    // leave with 204, as no body follows.
    return reply.status(reply.statusCode === 201 ? 201 : 204).send()
  }

  await takeCalls(app, ground, catalogue)
}

/** How the answer is wanted. */
function preferences({ headers }: FastifyRequest) {
  // `return=representation, count=exact` becomes two wishes without their spaces, and each must
  // match in full. Without the header the list holds one empty text, which matches none.
  const prefer = String(headers.prefer ?? '')
    .split(',')
    .map(wish => wish.trim())
  return {
    count: prefer.includes('count=exact'),
    returned: prefer.includes('return=representation'),
    merge: prefer.includes('resolution=merge-duplicates'),
    single: !!headers.accept?.includes('application/vnd.pgrst.object+json'),
  }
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

/** Pages say what somebody did to an order. One that writes its row has been open since before an update. */
const fromOldPage = () =>
  new RequestError(403, '42501', 'Recarga la página: hay una versión nueva, y esta ya no puede guardar.')

const nothingChanged = (method: string) =>
  new RequestError(
    404,
    'PGRST116',
    method === 'DELETE'
      ? 'Ya no existe o no tienes permiso.'
      : 'No se ha guardado: ya no existe o no tienes permiso.',
    'The result contains 0 rows',
  )

function checkSingle({ rows }: Found) {
  if (rows === 1) return
  const message = rows ? 'Se esperaba una sola fila.' : 'Ya no existe o no tienes permiso.'
  throw new RequestError(406, 'PGRST116', message, `The result contains ${rows} rows`)
}

const contentRange = ({ rows, total }: Found, offset: number) =>
  `${rows ? `${offset}-${offset + rows - 1}` : '*'}/${total}`

/**
 * `body` is the text of a JSON list, so cutting off its ends turns `[{"id":7}]` into `{"id":7}`.
 * `checkSingle` must have run before: two rows would leave `{…},{…}`, which is not JSON.
 */
const send = (reply: FastifyReply, { body }: Found, single: boolean) =>
  sendJson(reply, single ? body.slice(1, -1) : body)
