/** The HTTP functions: `POST /functions/<name>` runs `backend/functions/<name>.ts`. */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { FastifyInstance } from 'fastify'
import type { Caller } from './database/index.ts'
import { RequestError } from './errors.ts'
import { callerOf, type Ground } from './ground.ts'

/** A function gets what the page sent and who sent it, and answers with the body of the reply. */
export type HttpFunction<Body = Record<string, unknown>> = (
  body: Body,
  caller: Caller,
  ground: Ground,
) => Promise<unknown>

const folder = join(import.meta.dirname, '../functions')

export default async function functions(app: FastifyInstance, { ground }: { ground: Ground }) {
  app.post<{ Params: { name: string }; Body: Record<string, unknown> }>('/:name', async (request, reply) => {
    const run = await load(request.params.name)
    const answer = await run(request.body ?? {}, await callerOf(request, ground), ground)
    return reply.send(answer ?? {})
  })
  // guests come from a link, without a sign-in: all that they ask stands in the address. A mail program that only
  // checks such an address changes nothing
  app.get<{ Querystring: Record<string, unknown> }>(
    '/v1/reserva-confirm',
    { exposeHeadRoute: false },
    async (request, reply) => {
      const run = await load('reserva-confirm')
      reply.header('cache-control', 'no-store')
      return reply.send(await run(request.query, await callerOf(request, ground), ground))
    },
  )
}

async function load(name: string): Promise<HttpFunction> {
  const file = join(folder, `${name}.ts`)
  if (!/^[a-z][a-z0-9-]*$/.test(name) || !existsSync(file))
    throw new RequestError(404, 'PGRST202', `No existe la función «${name}».`)
  return (await import(file)).default
}
