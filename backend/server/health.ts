/** For load balancers and supervisors, which ask every few seconds, without a sign-in. */
import { setTimeout as pause } from 'node:timers/promises'
import type { FastifyInstance } from 'fastify'
import { isDiskFull } from './disk.ts'
import type { Ground } from './ground.ts'

const patienceSeconds = 3

interface State {
  ready: boolean
  /** The work that is impossible meanwhile. */
  problem?: string
}

const away: State = { ready: false }

export default async function health(app: FastifyInstance, { ground }: { ground: Ground }) {
  /** The answer is cached for a second: one query for all who ask. */
  let answer: Promise<State> | undefined
  const state = () => {
    answer ??= Promise.race([
      look().catch(() => away),
      pause(patienceSeconds * 1000, away, { ref: false }),
    ]).finally(() => {
      setTimeout(() => {
        answer = undefined
      }, 1000).unref()
    })
    return answer
  }

  async function look(): Promise<State> {
    const [{ writes }] = await ground.db.withAllRights(
      query =>
        query<{ writes: boolean }>(`select current_setting('transaction_read_only') = 'off' as writes`),
      { rank: 0, seconds: patienceSeconds },
    )
    const problem = !writes
      ? 'No se puede guardar nada: la base de datos es de solo lectura.'
      : (await isDiskFull(ground))
        ? 'No se puede guardar nada: el disco está lleno.'
        : undefined
    return { ready: true, problem }
  }

  app.addHook('onRequest', async (_request, reply) => {
    reply.header('cache-control', 'no-store')
  })
  /** Liveness: this process runs. */
  app.get('/alive', async () => ({ alive: true }))
  /** Readiness: process and database can serve. Where all can still be read, nobody is better off without it. */
  app.get('/ready', async (_request, reply) => {
    const now = await state()
    return reply.status(now.ready ? 200 : 503).send(now)
  })
}
