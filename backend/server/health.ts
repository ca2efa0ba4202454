/** For load balancers and supervisors, which ask every few seconds, without a sign-in. */
import { setTimeout as pause } from 'node:timers/promises'
import type { FastifyInstance } from 'fastify'
import type { Ground } from './ground.ts'

const patienceSeconds = 3

export default async function health(app: FastifyInstance, { ground: { db } }: { ground: Ground }) {
  /** One question to the database is for all who ask within a second. */
  let answer: Promise<boolean> | undefined
  const canServe = () => {
    answer ??= Promise.race([
      db
        .withAllRights(query => query('select'), { rank: 0, seconds: patienceSeconds })
        .then(
          () => true,
          () => false,
        ),
      pause(patienceSeconds * 1000, false, { ref: false }),
    ]).finally(() => {
      setTimeout(() => {
        answer = undefined
      }, 1000).unref()
    })
    return answer
  }

  app.addHook('onRequest', async (_request, reply) => {
    reply.header('cache-control', 'no-store')
  })
  /** This process lives. */
  app.get('/alive', async () => ({ alive: true }))
  /** It can serve, its database included. */
  app.get('/ready', async (_request, reply) => {
    const ready = await canServe()
    return reply.status(ready ? 200 : 503).send({ ready })
  })
}
