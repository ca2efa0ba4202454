/** Asks the thread in which the embedded Postgres works: one question after the other. */
import { Worker } from 'node:worker_threads'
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
  answer: (rows: never) => void
  fail: (error: Error) => void
  patience?: NodeJS.Timeout
}

export class EmbeddedPostgres {
  #thread: Worker
  #waiting: Waiting[] = []
  #ended: Error | null = null

  private constructor(folder: string, hear: (channel: string, payload: string) => void) {
    this.#thread = new Worker(new URL('./embedded-thread.mjs', import.meta.url), { workerData: folder })
    this.#thread.on('message', ({ rows, error, channel, payload }: Reply) => {
      if (channel) return hear(channel, payload as string)
      const waiting = this.#waiting.shift()
      // none: the answer has crossed the end
      clearTimeout(waiting?.patience)
      if (error) waiting?.fail(Object.assign(new Error(error.message), error))
      else waiting?.answer(rows as never)
    })
    this.#thread.on('error', error => this.#end(error))
    this.#thread.on('exit', () => this.#end(new Error('The embedded database has ended')))
  }

  /** Fails when the folder cannot be opened. */
  static async open(folder: string, hear: (channel: string, payload: string) => void) {
    const postgres = new EmbeddedPostgres(folder, hear)
    await new Promise<void>((answer, fail) => postgres.#waiting.push({ answer, fail }))
    return postgres
  }

  get ended() {
    return this.#ended !== null
  }

  /** Whoever asks for longer than that ends the thread: nothing else stops a question that is being answered. */
  ask<Row>(question: Question, longestSeconds?: number): Promise<Row[]> {
    return new Promise((answer, fail) => {
      if (this.#ended) return fail(this.#ended)
      const patience =
        longestSeconds === undefined ? undefined : setTimeout(() => this.#cutOff(), longestSeconds * 1000)
      this.#waiting.push({ answer, fail, patience })
      this.#thread.postMessage(question)
    })
  }

  async close() {
    await this.ask({})
    await this.#thread.terminate()
  }

  #cutOff() {
    this.#end(Object.assign(new Error('canceling statement due to statement timeout'), { code: '57014' }))
    void this.#thread.terminate()
  }

  #end(reason: Error) {
    this.#ended ??= reason
    for (const { fail, patience } of this.#waiting.splice(0)) {
      clearTimeout(patience)
      fail(this.#ended)
    }
  }
}
