/**
 * For what must be done once, as a payment. Without an answer nobody knows whether it was, so the same call, with the same
 * key, is retried until there is one; nothing else may be charged meanwhile. `tellWaiting` says so on the screen.
 */
import type { BackendError } from '../backend/request.ts'

export async function untilAnswered<Answer extends { error: BackendError | null }>(
  ask: () => PromiseLike<Answer>,
  tellWaiting: () => void = () => {},
): Promise<Answer> {
  let answer = await ask()
  while (answer.error?.inDoubt) {
    tellWaiting()
    await new Promise(resolve => setTimeout(resolve, 2000))
    answer = await ask()
  }
  return answer
}
