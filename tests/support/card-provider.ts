/** Stripe as it answers over HTTP. It refuses what the real one refuses: unknown and publishable keys, and accounts that are not active. */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'

interface Session {
  id: string
  url: string
  status: 'open' | 'complete' | 'expired'
  payment_status: 'paid' | 'unpaid'
  payment_intent: string | null
}

export type CardProvider = Awaited<ReturnType<typeof openCardProvider>>

export async function openCardProvider() {
  const sessions = new Map<string, Session>()
  const refunds: { payment_intent: string; status: string; amount: number }[] = []
  /** What it was sent to open checkouts. */
  const opened: URLSearchParams[] = []
  // Read anew on each request, so a test can flip a switch or change the lists while the server
  // runs.
  const behaviour = {
    losesAnswer: false,
    refusesRefunds: false,
    /** Those whose account may take money. */
    keys: ['sk_test_1'],
    inactive: [] as string[],
  }

  // Gives nothing for a key that may go on. Those in `inactive` pass here too: they can still look
  // up, expire and refund, and are turned away only when they open a checkout.
  const refusalOf = (key: string) => {
    const { keys, inactive } = behaviour
    if (key.startsWith('pk_'))
      return 'This API call cannot be made with a publishable API key. Please use a secret API key.'
    if (![...keys, ...inactive].includes(key)) return `Invalid API Key provided: ${key}`
  }

  const server = createServer(async (request, reply) => {
    let body = ''
    for await (const part of request) body += part
    const answer = (status: number, content: object) => {
      // By now the refund or session is already stored; the caller just never hears of it.
      // Refusals are lost the same way.
      if (behaviour.losesAnswer) return request.socket.destroy()
      reply.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(content))
    }
    const refuse = (status: number, message: string, code?: string) =>
      answer(status, { error: { type: 'invalid_request_error', code, message } })

    const key = (request.headers.authorization ?? '').replace('Bearer ', '')
    const refusal = refusalOf(key)
    if (refusal) return refuse(401, refusal)
    const given = new URLSearchParams(body)
    // `/v1/checkout/sessions/cs_a/expire` gives kind `checkout`, second `sessions`, id `cs_a` and
    // action `expire`. Splitting at the question mark too keeps a query out of the kind.
    const [, , kind, second, id, action] = (request.url ?? '').split(/[/?]/)
    if (kind === 'refunds') {
      if (request.method === 'GET')
        return answer(200, {
          data: refunds.filter(({ payment_intent }) => request.url?.includes(payment_intent)),
        })
      // Comes before the push, so a refused refund leaves no trace in `refunds`.
      if (behaviour.refusesRefunds) return refuse(400, 'Insufficient funds', 'balance_insufficient')
      const payment_intent = given.get('payment_intent') as string
      refunds.push({ payment_intent, status: 'succeeded', amount: Number(given.get('amount')) })
      return answer(200, refunds[refunds.length - 1])
    }
    if (kind !== 'checkout' || second !== 'sessions') return refuse(404, `Unrecognized request URL`)
    if (id && action === 'expire') (sessions.get(id) as Session).status = 'expired'
    if (id) return answer(200, sessions.get(id) as Session)
    if (behaviour.inactive.includes(key))
      return refuse(400, 'Your account cannot currently make live charges.')
    // The idempotency key names the session: sent twice with key `a`, both requests get `cs_a`,
    // and `opened` grows by one. The body of the second is ignored.
    const name = `cs_${request.headers['idempotency-key']}`
    if (!sessions.has(name)) {
      opened.push(given)
      const url = `https://checkout.stripe.test/${name}`
      sessions.set(name, { id: name, url, status: 'open', payment_status: 'unpaid', payment_intent: null })
    }
    answer(200, sessions.get(name) as Session)
  })
  // Port 0 lets the system pick a free one, which is known only once the server listens.
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  const { port } = server.address() as AddressInfo

  return {
    url: `http://127.0.0.1:${port}`,
    sessions,
    refunds,
    opened,
    behaviour,
    // Changes the stored session itself, so the next lookup shows it paid. `cs_a` gets the payment
    // intent `pi_cs_a`, the name by which a refund can then refer to it.
    guestPays: (session: string) =>
      Object.assign(sessions.get(session) as Session, {
        status: 'complete',
        payment_status: 'paid',
        payment_intent: `pi_${session}`,
      }),
    close: () => void server.close(),
  }
}
