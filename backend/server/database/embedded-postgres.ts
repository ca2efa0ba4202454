/** Asks the thread in which the embedded Postgres works: one question after the other. */
import { Worker } from 'node:worker_threads'
import { program } from './embedded-memory.mjs'
import type { Value } from './index.ts'

/** A statement with its values, a script without any, a channel to listen to, or nothing: then it closes. */
interface Question {
  sql?: string
  values?: Value[]
  channel?: string
}

interface Reply {
  rows?: unknown[]
  error?: { message: string; code?: string; detail?: string; hint?: string; where?: string }
  channel?: string
  payload?: string
}

interface Waiting {
  number: number
  answer: (rows: never) => void
  fail: (error: Error) => void
  /** Why and when it was told to stop. */
  stopped?: { reason: Error; at: number }
}

/** What the thread says once it is ready: its memory, and where in it Postgres looks whether to stop. */
interface Ready {
  memory: Int32Array
  flags: number[]
}

/** A question without an answer through no fault of its own. Unless it was a `commit`, nothing of it is stored. */
export class Interrupted extends Error {}

/** The code with which the thread ends when a question was nested too deeply for it. */
const tooDeep = 54

/** A question that goes on for this long after it was told to stop takes the thread with it. */
const deafSeconds = 2

/** Compiled once in this process: what is learnt about its busy parts serves every database that is opened here. */
let compiled: ReturnType<typeof program> | undefined

export class EmbeddedPostgres {
  #thread: Worker
  #waiting: Waiting[] = []
  #asked = new Int32Array(new SharedArrayBuffer(4))
  #count = 0
  #ready: Ready | undefined
  #ended = false

  private constructor(folder: string, program: object, hear: (channel: string, payload: string) => void) {
    this.#thread = new Worker(new URL('./embedded-thread.mjs', import.meta.url), {
      workerData: { folder, program, asked: this.#asked },
      // Postgres measures only part of what a nested question takes, and must be the first to find it too much
      resourceLimits: { stackSizeMb: 64 },
    })
    this.#thread.on('message', ({ rows, error, channel, payload }: Reply) => {
      if (channel) return hear(channel, payload as string)
      const waiting = this.#waiting.shift()
      if (error) waiting?.fail(waiting.stopped?.reason ?? Object.assign(new Error(error.message), error))
      else waiting?.answer(rows as never)
    })
    let problem: Error | undefined
    this.#thread.on('error', error => {
      problem = error
    })
    this.#thread.on('exit', code => this.#end(code === tooDeep ? nestedTooDeeply() : problem))
  }

  /** Fails when the folder cannot be opened. */
  static async open(folder: string, hear: (channel: string, payload: string) => void) {
    compiled ??= program()
    const postgres = new EmbeddedPostgres(folder, await compiled, hear)
    const [ready] = await new Promise<Ready[]>((answer, fail) =>
      postgres.#waiting.push({ number: 0, answer, fail }),
    )
    postgres.#ready = ready
    return postgres
  }

  get ended() {
    return this.#ended
  }

  /** How many questions there have been. */
  get count() {
    return this.#count
  }

  /** Whether a question from before that number is still being answered. */
  isBefore(number: number) {
    return this.#waiting.length > 0 && this.#waiting[0].number < number
  }

  ask<Row>(question: Question): Promise<Row[]> {
    return new Promise((answer, fail) => {
      if (this.#ended) return fail(new Interrupted())
      this.#waiting.push({ number: ++this.#count, answer, fail })
      this.#thread.postMessage(question)
    })
  }

  /** Stops what is being answered, unless it was asked before the question of that number. */
  stop(first: number, reason: Error) {
    const [current] = this.#waiting
    if (!current || this.isBefore(first)) return
    if (!current.stopped) {
      if (this.#raiseFlags(current.number)) current.stopped = { reason, at: performance.now() }
    } else if (performance.now() - current.stopped.at > deafSeconds * 1000) {
      void this.#thread.terminate()
    }
  }

  /** Only while that question is being answered. The thread waits until the flags are raised before it goes on. */
  #raiseFlags(number: number) {
    if (!this.#ready || Atomics.compareExchange(this.#asked, 0, number, -number) !== number) return false
    for (const flag of this.#ready.flags) Atomics.store(this.#ready.memory, flag, 1)
    Atomics.store(this.#asked, 0, 0)
    return true
  }

  async close() {
    await this.ask({})
    await this.#thread.terminate()
  }

  /** Whoever was being answered is told why; the others were only behind it. */
  #end(reason = new Error('The embedded database has ended')) {
    this.#ended = true
    const [current, ...others] = this.#waiting.splice(0)
    current?.fail(current.stopped?.reason ?? reason)
    for (const { fail } of others) fail(new Interrupted())
  }
}

const nestedTooDeeply = () => Object.assign(new Error('stack depth limit exceeded'), { code: '54001' })
