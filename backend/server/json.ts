/** The JSON that pages send. It nests no deeper than theirs does: reading a deep one takes the whole service seconds. */
import type { FastifyInstance } from 'fastify'
import { RequestError } from './errors.ts'

const deepest = 50

export function readJson(app: FastifyInstance) {
  const read = app.getDefaultJsonParser('error', 'error')
  app.addContentTypeParser('application/json', { parseAs: 'string' }, (request, body: string, done) => {
    if (nestsTooDeep(body))
      done(new RequestError(400, 'too_deep', 'Los datos tienen demasiados niveles, uno dentro de otro.'))
    else read(request, body, done)
  })
}

function nestsTooDeep(json: string) {
  let depth = 0
  let isText = false
  for (let at = 0; at < json.length; at++) {
    const letter = json[at]
    if (letter === '\\') at++
    else if (letter === '"') isText = !isText
    else if (isText) continue
    else if (letter === '[' || letter === '{') depth++
    else if (letter === ']' || letter === '}') depth--
    if (depth > deepest) return true
  }
  return false
}
