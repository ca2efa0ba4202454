/** The HTTP functions: `POST /functions/<name>` runs `backend/functions/<name>.ts`. */
import { join } from 'node:path'
import type { FastifyInstance } from 'fastify'
import { httpFunctions } from '../../domain/http-functions/index.ts'
import { type Caller, turnOf } from './database/index.ts'
import { RequestError } from './errors.ts'
import { callerOf, type Ground, inTurn } from './ground.ts'
import type { httpFunction } from './http-function.ts'
import { placeOfVisitor } from './visitor-place.ts'

const folder = join(import.meta.dirname, '../functions')

export default async function functions(app: FastifyInstance, { ground }: { ground: Ground }) {
  /** Queries of the function wait for its caller's turn. */
  async function run(name: string, body: unknown, caller: Caller) {
    const file: { default: ReturnType<typeof httpFunction> } = await import(join(folder, `${name}.ts`))
    return file.default(body ?? {}, caller, inTurn(ground, turnOf(caller)))
  }

  for (const [name, { most }] of Object.entries(httpFunctions))
    app.post(`/${name}`, { bodyLimit: most * 1024 }, async (request, reply) =>
      reply.send(await run(name, request.body, await callerOf(request, ground))),
    )
  app.post<{ Params: { name: string } }>('/:name', async ({ params }) => {
    throw new RequestError(404, 'PGRST202', `No existe la función «${params.name}».`)
  })
  // asked while a new owner fills in the sign-up
  app.get('/v1/detect-geo', async (request, reply) => {
    reply.header('cache-control', 'no-store')
    return placeOfVisitor(request)
  })
  // guests come from a link, without a sign-in: all that they ask stands in the address. A mail program that only
  // checks such an address changes nothing
  app.get('/v1/reserva-confirm', { exposeHeadRoute: false }, async (request, reply) => {
    reply.header('cache-control', 'no-store')
    return reply.send(await run('reserva-confirm', request.query, await callerOf(request, ground)))
  })
}
