/** Sends answers, and as little of them as the browser needs. */
import { createHash } from 'node:crypto'
import { promisify } from 'node:util'
import { brotliCompress, brotliCompressSync, constants, gzip, gzipSync } from 'node:zlib'
import type { FastifyReply, FastifyRequest } from 'fastify'

export const sendJson = (reply: FastifyReply, body: string) =>
  reply.header('Content-Type', 'application/json; charset=utf-8').send(body)

/** Longer ones are read once, and comparing them would hold up everybody. */
const longestKnown = 5_000_000

/** Pages read their lists again and again. One that still is as the browser has it stays at home. */
export async function leaveOutKnown(request: FastifyRequest, reply: FastifyReply, body: unknown) {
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
export async function compress(request: FastifyRequest, reply: FastifyReply, body: unknown) {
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
