/**
 * Work that keeps a processor busy is done in a worker thread: orders go on meanwhile. `works.ts` says what can be done there.
 */
import { once } from 'node:events'
import { Worker } from 'node:worker_threads'
import { type Caller, shareOf } from '../database/index.ts'
import { takeTurns } from '../database/turns.ts'
import { RequestError } from '../errors.ts'
import type * as works from './works.ts'

type Works = typeof works

/** A thread's answer once it has done its work. */
type Outcome = { answer: unknown } | { refusal: Pick<RequestError, 'status' | 'code' | 'message'> }

/** No caller gets both, so others always find one. */
const threads = 2
/** A year's books take a fraction of it, also on a busy machine. */
const most = { seconds: 10, megabytes: 512 }

const turns = takeTurns(threads)
const idle: Worker[] = []

/** Does one of the works. Callers take turns; the service's own work has no caller. */
export const aside = <Name extends keyof Works>(
  caller: Caller | null,
  name: Name,
  ...given: Parameters<Works[Name]>
) =>
  turns.take({ rank: 0, who: caller ? shareOf(caller) : undefined }, async () => {
    const thread = idle.pop() ?? startThread()
    const outcome = await askThread(thread, { name, given })
    idle.push(thread)
    if ('answer' in outcome) return outcome.answer as Awaited<ReturnType<Works[Name]>>
    const { status, code, message } = outcome.refusal
    throw new RequestError(status, code, message)
  })

function startThread() {
  const thread = new Worker(new URL('./thread.mjs', import.meta.url), {
    resourceLimits: { maxOldGenerationSizeMb: most.megabytes },
  })
  thread.unref()
  return thread
}

/** Work past its timeout or its memory ends with its thread. */
async function askThread(thread: Worker, question: { name: string; given: unknown[] }): Promise<Outcome> {
  const clock = setTimeout(() => thread.terminate(), most.seconds * 1000)
  const over = new AbortController()
  thread.postMessage(question)
  try {
    const ended = once(thread, 'exit', over).then(() => Promise.reject(tooMuch()))
    const [outcome] = await Promise.race([once(thread, 'message', over), ended])
    return outcome
  } catch (error) {
    throw (error as { code?: string }).code === 'ERR_WORKER_OUT_OF_MEMORY' ? tooMuch() : error
  } finally {
    clearTimeout(clock)
    over.abort()
  }
}

const tooMuch = () =>
  new RequestError(413, 'too_much_work', 'Es demasiado para hacerlo de una vez. Envía menos, o en partes.')
