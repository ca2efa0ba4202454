import type { FastifyInstance } from 'fastify'
import type { Ground } from './ground.ts'

export default async function files(_app: FastifyInstance, _options: { ground: Ground }) {}
