/** The service for AI models, as far as documents are read: it knows one model, and refuses those whose maker has switched them off. */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'

export async function openAiService(model: string, answer: object) {
  const server = createServer(async (request, reply) => {
    let body = ''
    for await (const part of request) body += part
    const isKnown = JSON.parse(body).model === model
    reply.writeHead(isKnown ? 200 : 404, { 'content-type': 'application/json' })
    reply.end(
      JSON.stringify(
        isKnown
          ? { choices: [{ message: { content: JSON.stringify(answer) } }] }
          : { error: { code: 404, message: 'No endpoints found for this model.' } },
      ),
    )
  })
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    close: () => void server.close(),
  }
}
