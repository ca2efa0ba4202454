/** The JSON that pages send. Reading it is work that holds up everybody, so what is long has bounds. */
import { setTimeout as pause } from 'node:timers/promises'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { turnOf } from './database/index.ts'
import { takeTurns } from './database/turns.ts'
import { RequestError } from './errors.ts'
import { callerOrStranger, type Ground } from './ground.ts'

/** JSON that nests deeper takes the whole service seconds. */
const deepest = 50
/** Four times what a menu of 400 products has. */
const mostParts = 100_000
/** Reading less takes no time to speak of. */
const short = 20_000

/** Long texts are read one at a time, and for three times as long as each took, others have their turn. */
const reading = takeTurns()
const rests = 3

export function readJson(app: FastifyInstance, ground: Ground) {
  const parse = app.getDefaultJsonParser('error', 'error')
  app.addContentTypeParser(
    'application/json',
    { parseAs: 'string' },
    async (request: FastifyRequest, body: string) => {
      const read = () => {
        refuseUnreadable(body)
        return new Promise((resolve, reject) =>
          parse(request, body, (error, value) => (error ? reject(error) : resolve(value))),
        )
      }
      if (body.length < short) return read()
      return reading.take(turnOf(await callerOrStranger(request, ground)), async () => {
        const from = performance.now()
        try {
          return await read()
        } finally {
          await pause(rests * (performance.now() - from))
        }
      })
    },
  )
}

function refuseUnreadable(json: string) {
  let depth = 0
  let parts = 0
  let isText = false
  for (let at = 0; at < json.length; at++) {
    const letter = json[at]
    if (letter === '\\') at++
    else if (letter === '"') isText = !isText
    else if (isText) continue
    else if (letter === ',') parts++
    else if (letter === '[' || letter === '{') {
      parts++
      depth++
    } else if (letter === ']' || letter === '}') depth--
    if (depth > deepest)
      throw new RequestError(400, 'too_deep', 'Los datos tienen demasiados niveles, uno dentro de otro.')
    if (parts > mostParts)
      throw new RequestError(413, 'too_many_parts', 'Son demasiados datos para una vez. Envíalos en partes.')
  }
}
