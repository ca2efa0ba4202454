/** A service that is told to stop (SIGTERM) takes nobody new in, and lets what it is answering end. */
import type { IncomingMessage, Server, ServerResponse } from 'node:http'
import { setTimeout as pause } from 'node:timers/promises'

/** Supervisors mostly kill a process after ten. */
const patienceSeconds = 5

/** Graceful shutdown. Call the answer once, before the connections are closed. */
export function answerToTheEnd(server: Server) {
  const unanswered = new Set<ServerResponse>()
  let isStopping = false
  let nothingLeft = () => {}

  server.prependListener('request', (_request: IncomingMessage, response: ServerResponse) => {
    unanswered.add(response)
    // a proxy would send the next request on the same connection
    if (isStopping) response.shouldKeepAlive = false
    response.once('close', () => {
      unanswered.delete(response)
      if (!unanswered.size) nothingLeft()
    })
  })

  return async () => {
    isStopping = true
    // closes connections on which nothing is asked, too
    server.close()
    for (const response of unanswered) response.shouldKeepAlive = false
    if (!unanswered.size) return
    const answered = new Promise<void>(resolve => {
      nothingLeft = resolve
    })
    await Promise.race([answered, pause(patienceSeconds * 1000, undefined, { ref: false })])
  }
}
