import type { FastifyInstance } from 'fastify'
import type { Ground } from '../ground.ts'

export default async function live(_app: FastifyInstance, _options: { ground: Ground }) {}
