/** The export of every file in `backend/functions`: its work, behind the check of what a page has sent. */
import {
  type AnswerOf,
  type BodyOf,
  type HttpFunctionName,
  httpFunctions,
} from '../../domain/http-functions/index.ts'
import type { Caller } from './database/index.ts'
import { RequestError } from './errors.ts'
import type { Ground } from './ground.ts'

/** The work gets what the page sent and who sent it, and answers with the body of the reply. */
export const httpFunction =
  <Name extends HttpFunctionName>(
    name: Name,
    work: (body: BodyOf<Name>, caller: Caller, ground: Ground) => Promise<AnswerOf<Name>>,
  ) =>
  async (body: unknown, caller: Caller, ground: Ground) => {
    const wrong = httpFunctions[name].body(body)
    if (wrong !== null) throw new RequestError(400, 'not_understood', notUnderstood, wrong || null)
    return work(body as BodyOf<Name>, caller, ground)
  }

/** Only a page of an older version sends something else. */
const notUnderstood = 'No se entiende lo que envía esta página. Recárgala e inténtalo de nuevo.'
