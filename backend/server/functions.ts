/** The HTTP functions: `POST /functions/<name>` runs `backend/functions/<name>.ts`. */
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import type { FastifyInstance } from 'fastify'
import { type Caller, turnOf } from './database/index.ts'
import { RequestError } from './errors.ts'
import { callerOf, type Ground, inTurn } from './ground.ts'

/**
 * A function gets what the page sent and who sent it, and answers with the body of the reply. What it asks of the database
 * waits for its caller's turn.
 */
export type HttpFunction<Body = Record<string, unknown>> = (
  body: Body,
  caller: Caller,
  ground: Ground,
) => Promise<unknown>

/** How many kB a function's body may have, where it holds more than some lines of text. */
const longest: Record<string, number> = {
  // letters take up to three bytes, and quotes in markup two
  'save-campaign': 700,
  'send-campaign': 700,
  // pictures and documents, which Base64 makes a third longer
  'process-menu': 2100,
  'read-expense': 7000,
  'store-expense': 11_500,
}
const usual = 100

const folder = join(import.meta.dirname, '../functions')

export default async function functions(app: FastifyInstance, { ground }: { ground: Ground }) {
  async function run(name: string, body: unknown, caller: Caller) {
    const { default: work } = await import(join(folder, `${name}.ts`))
    return (work as HttpFunction)((body ?? {}) as never, caller, inTurn(ground, turnOf(caller)))
  }

  for (const file of readdirSync(folder).filter(file => /^[a-z-]+\.ts$/.test(file))) {
    const name = file.replace('.ts', '')
    app.post(`/${name}`, { bodyLimit: (longest[name] ?? usual) * 1024 }, async (request, reply) =>
      reply.send((await run(name, request.body, await callerOf(request, ground))) ?? {}),
    )
  }
  app.post<{ Params: { name: string } }>('/:name', async ({ params }) => {
    throw new RequestError(404, 'PGRST202', `No existe la función «${params.name}».`)
  })
  // guests come from a link, without a sign-in: all that they ask stands in the address. A mail program that only
  // checks such an address changes nothing
  app.get('/v1/reserva-confirm', { exposeHeadRoute: false }, async (request, reply) => {
    reply.header('cache-control', 'no-store')
    return reply.send(await run('reserva-confirm', request.query, await callerOf(request, ground)))
  })
}
