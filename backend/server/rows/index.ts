import type { FastifyInstance } from 'fastify'
import type { Ground } from '../ground.ts'

export default async function rows(_app: FastifyInstance, _options: { ground: Ground }) {}
