/** Rows and functions of the database over HTTP, after PostgREST's conventions. */
import { createHash } from 'node:crypto'
import { promisify } from 'node:util'
import { brotliCompress, brotliCompressSync, constants, gzip, gzipSync } from 'node:zlib'
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
import { type Caller, type Query, standingOf, type Value } from '../database/index.ts'
import { RequestError } from '../errors.ts'
import { callerOf, type Ground } from '../ground.ts'
import { boundRows, boundWriting } from '../strangers.ts'
import { type Condition, one, readOrder, readSelection, type Search, unreadable } from './address.ts'
import { callSql, findFunction } from './calls.ts'
import { type DatabaseFunction, readCatalogue } from './catalogue.ts'
import { rememberNothingNew } from './nothing-new.ts'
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
  const catalogue = await ground.db.withAllRights(readCatalogue)
  const unlessNothingNew = await rememberNothingNew(ground.db)
  app.addHook('onSend', leaveOutKnown)
  app.addHook('onSend', compress)

  // pages ask the same again and again
  const built = latest<{ sql: string; values: Value[] }>(500)
  const calls = latest<{ fn: DatabaseFunction; sql: string }>(500)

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

  /** Two changes that wait for each other's rows stop both: the database undoes one of them, which is done again here. */
  async function untilStored<Answer>(
    caller: Caller,
    work: (query: Query) => Promise<Answer>,
    tries = 3,
  ): Promise<Answer> {
    try {
      return await ground.db.as(caller, work)
    } catch (error) {
      if (tries === 1 || (error as { code?: string }).code !== '40P01') throw error
      return untilStored(caller, work, tries - 1)
    }
  }

  app.head('/:table', async (request: RowsRequest, reply) => {
    const caller = await callerOf(request, ground)
    const { statement, selection } = read(request, caller.role)
    const sql = countSql(statement, selection)
    const [{ total }] = await ground.db.list<Found>(caller, () => ({ sql, values: statement.values }))
    return reply.header('Content-Range', `*/${total}`).send()
  })

  app.get('/:table', { exposeHeadRoute: false }, async (request: RowsRequest, reply) => {
    const caller = await callerOf(request, ground)
    const { count, single } = preferences(request)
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
    const given = [request.body].flat().map(asObject)
    if (!given.length) return sendJson(reply.status(201), '[]')
    const columns = one(request.query.on_conflict)
      ?.split(',')
      .map(column => column.trim())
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
    const sql = changeSql(asked.statement, asked.selection, write(asked), { ...asked, returned })
    const found = await untilStored(caller, async query => {
      const [changed] = await query<Found>(sql, asked.statement.values)
      if (!changed.rows && isOneById(asked.selection.conditions)) throw nothingChanged(request.method)
      if (single && returned) checkSingle(changed)
      boundRows(caller, changed.rows)
      return changed
    })
    if (count) reply.header('Content-Range', `*/${found.rows}`)
    if (returned) return send(reply, found, single)
    return reply.status(reply.statusCode === 201 ? 201 : 204).send()
  }

  app.post<{ Params: { name: string } }>('/rpc/:name', async (request, reply) => {
    const args = asObject(request.body ?? {})
    const names = Object.keys(args)
    const { fn, sql } = calls(JSON.stringify([request.params.name, names]), () => {
      const fn = findFunction(catalogue.functions, request.params.name, names)
      return { fn, sql: callSql(fn, names, catalogue.tables.get(fn.returnsRow ?? '')) }
    })
    const values = names.length ? [JSON.stringify(args)] : []
    const caller = await callerOf(request, ground)
    const count = fn.onlyReads ? undefined : boundWriting(caller, values.join().length)
    const ask = async () => {
      const [found] = fn.onlyReads
        ? await ground.db.list<{ body: string | null }>(caller, () => ({ sql, values, prepared: true }), {
            isSmall: isNews && standingOf(caller) === 'staff',
          })
        : await untilStored(caller, query => query<{ body: string | null }>(sql, values))
      return found.body || null
    }
    const isNews = fn.name === 'rpc_novedades'
    const question = (given: object) => JSON.stringify([caller.role, caller.claims.session, given])
    const body = isNews
      ? await unlessNothingNew(String(args.p_local_id), question(args), ask, news =>
          question({ ...args, p_marcas: [JSON.parse(news).marca] }),
        )
      : await ask()
    count?.()
    return sendJson(reply, body ?? 'null')
  })
}

/** Longer ones are read once, and comparing them would hold up everybody. */
const longestKnown = 5_000_000

/** Pages read their lists again and again. One that still is as the browser has it stays at home. */
async function leaveOutKnown(request: FastifyRequest, reply: FastifyReply, body: unknown) {
  if (request.method !== 'GET' || reply.statusCode !== 200 || typeof body !== 'string') return body
  if (body.length > longestKnown) return body
  const mark = `"${createHash('sha1').update(body).digest('base64url')}"`
  reply.headers({ ETag: mark, 'Cache-Control': 'private, no-cache' })
  if (request.headers['if-none-match'] !== mark) return body
  reply.status(304)
  return null
}

const longList = 200_000

/** Of two that take the same time, `br` leaves a sixth less. Browsers accept it over https only. */
const ways = {
  br: {
    now: brotliCompressSync,
    aside: promisify(brotliCompress),
    options: { params: { [constants.BROTLI_PARAM_QUALITY]: 4, [constants.BROTLI_PARAM_LGWIN]: 18 } },
  },
  gzip: { now: gzipSync, aside: promisify(gzip), options: { level: 5 } },
}

/** Lists shrink to a tenth, which counts on a handset at the far end of the terrace. */
async function compress(request: FastifyRequest, reply: FastifyReply, body: unknown) {
  if (typeof body !== 'string' || body.length < 2000) return body
  reply.header('Vary', 'Accept-Encoding')
  const accepted = String(request.headers['accept-encoding'])
  const name = /\bbr\b/.test(accepted) ? 'br' : accepted.includes('gzip') ? 'gzip' : null
  if (!name) return body
  reply.header('Content-Encoding', name)
  const { now, aside, options } = ways[name]
  // handing a short list to another thread takes longer than the work
  return body.length < longList ? now(body, options) : aside(body, options)
}

/** How the answer is wanted. */
function preferences({ headers }: FastifyRequest) {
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

/** Keeps what was made last, under keys of a reasonable length. */
function latest<Made>(most: number) {
  const kept = new Map<string, Made>()
  return (key: string, make: () => Made) => {
    const made = kept.get(key) ?? make()
    kept.delete(key)
    if (key.length < 2000) kept.set(key, made)
    if (kept.size > most) kept.delete(kept.keys().next().value as string)
    return made
  }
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

const send = (reply: FastifyReply, { body }: Found, single: boolean) =>
  sendJson(reply, single ? body.slice(1, -1) : body)

const sendJson = (reply: FastifyReply, body: string) =>
  reply.header('Content-Type', 'application/json; charset=utf-8').send(body)
