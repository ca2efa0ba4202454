/** The pages: built ones from `dist`, or straight from their sources while developing. */
import type { FastifyInstance } from 'fastify'
import type { Ground } from './ground.ts'

export default async function site(app: FastifyInstance, { ground }: { ground: Ground; dev: boolean }) {
  app.get('/settings.json', async () => ({ backendUrl: '', backendAnonKey: ground.tokens.anonKey }))
}
