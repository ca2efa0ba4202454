/** An HTTP function's contract: what a page sends, how long that may be, and what it gets back. */
import type { Shape } from './shapes.ts'

export interface Contract<Body, Answer extends object> {
  body: Shape<Body>
  /** How many kB a body may have. */
  most: number
  answer?: [Answer]
}

/** Where a body holds no more than some lines of text. */
const usual = 100

/** Nobody checks an answer as it goes out: the compiler has done so. */
export const takes = <Body>(body: Shape<Body>, most = usual) => ({
  answers: <Answer extends object>(): Contract<Body, Answer> => ({ body, most }),
})

/** An empty answer: the work is done. */
export type Done = Record<string, never>
