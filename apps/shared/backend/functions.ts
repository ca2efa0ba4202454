/** Calls the backend's HTTP functions. What each of them takes and answers is told in `domain/http-functions`. */
import type { AnswerOf, BodyOf, HttpFunctionName } from '../../../domain/http-functions/index.ts'
import { type Answered, type Connection, request } from './request.ts'

export async function invoke<Name extends HttpFunctionName>(
  connection: Connection,
  name: Name,
  body: BodyOf<Name>,
  timeout?: number,
): Promise<Answered<AnswerOf<Name>>> {
  const { data, error } = await request(connection, `/functions/${name}`, {
    method: 'POST',
    json: body,
    timeout,
  })
  return error ? { data: null, error } : { data: data as AnswerOf<Name>, error: null }
}
