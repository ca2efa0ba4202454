/**
 * Uploaded files: `/files/<bucket>/<path>` is read by anybody, unless its bucket is private, and written by whom the bucket
 * lets in.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { isStranger, type Query, turnOf } from './database/index.ts'
import { RequestError } from './errors.ts'
import { callerOf, callerOrStranger, type Ground } from './ground.ts'

interface Place {
  Params: { bucket: string; '*': string }
  Body: Buffer | undefined
}

interface StoredFile {
  media_type: string
  hash: string
  content: string | null
}

const readHeaders = {
  'Cache-Control': 'public, max-age=3600',
  // pages elsewhere draw logos onto their own pictures
  'Access-Control-Allow-Origin': '*',
  'Cross-Origin-Resource-Policy': 'cross-origin',
  // an uploaded drawing may hold scripts; opened by its address it must not run them as this site
  'Content-Security-Policy': "sandbox; default-src 'none'; img-src data:; style-src 'unsafe-inline'",
  'X-Content-Type-Options': 'nosniff',
}

/** The bucket says how much of it a file may take. */
const longest = 12 * 1024 * 1024

export default async function files(app: FastifyInstance, { ground }: { ground: Ground }) {
  app.removeAllContentTypeParsers()
  app.addContentTypeParser('*', { parseAs: 'buffer' }, (_request, body, done) => done(null, body))

  app.get<Place>('/:bucket/*', async (request, reply) => {
    const known = request.headers['if-none-match']?.replace(/^W\/|"/g, '') ?? ''
    const { bucket, '*': path } = request.params
    const caller = await callerOrStranger(request, ground)
    const [open] = await ground.db.withAllRights(
      query => readFile(query, bucket, path, known),
      turnOf(caller, true),
    )
    const [file] =
      open || isStranger(caller)
        ? [open]
        : await ground.db.as(caller, query => readPrivateFile(query, bucket, path, known))
    if (!file) throw new RequestError(404, 'P0002', 'El archivo no existe.')
    reply.headers({ ...readHeaders, ETag: `"${file.hash}"` })
    if (!open) reply.header('Cache-Control', 'private, no-cache')
    if (file.content === null) return reply.status(304).send()
    return reply.type(file.media_type).send(Buffer.from(file.content, 'base64'))
  })

  // POST adds a file, PUT also replaces one
  app.route<Place>({
    method: ['POST', 'PUT'],
    url: '/:bucket/*',
    bodyLimit: longest,
    // before its content is read: whoever may not store it must not fill the memory with it
    onRequest: async request => {
      const size = request.headers['content-length']
      if (!size) throw new RequestError(411, 'no_length', 'Falta decir cuánto ocupa el archivo.')
      await ground.db.as(await callerOf(request, ground), query =>
        query('select access.place_for_file($1, $2, $3, $4::text::integer)', [...placeOf(request), size]),
      )
    },
    async handler(request) {
      const content = request.body?.toString('base64') ?? ''
      await ground.db.as(await callerOf(request, ground), query =>
        query('select access.store_file($1, $2, $3, $4, $5::text::boolean)', [
          ...placeOf(request),
          content,
          String(request.method === 'PUT'),
        ]),
      )
      return { path: request.params['*'] }
    },
  })

  /** Removes a list of paths. */
  app.delete<Place>('/:bucket', { bodyLimit: 200_000 }, async request => {
    const [answer] = await ground.db.as(await callerOf(request, ground), query =>
      query<{ removed: number }>(
        `select access.remove_files($1, array(select jsonb_array_elements_text($2::text::jsonb))) as removed`,
        [request.params.bucket, request.body?.toString() ?? '[]'],
      ),
    )
    return answer
  })
}

function placeOf({ params, headers }: FastifyRequest<Place>) {
  const mediaType = headers['content-type']?.split(';')[0].trim().toLowerCase() ?? ''
  return [params.bucket, params['*'], mediaType]
}

/** The content is left out when it is in the reader's cache. */
function readFile(query: Query, bucket: string, path: string, known: string) {
  return query<StoredFile>(
    `select media_type, hash, case when hash <> $3 then encode(content, 'base64') end as content
    from private.files where bucket = $1 and path = $2
      and bucket in (select name from private.buckets where not is_private)`,
    [bucket, path, known],
  )
}

const readPrivateFile = (query: Query, bucket: string, path: string, known: string) =>
  query<StoredFile>('select * from access.read_private_file($1, $2, $3)', [bucket, path, known])
