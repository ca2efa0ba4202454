/** A service for AI models as it answers over HTTP, well and badly. */
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import type { Database } from '../server/database/index.ts'
import { type Ai, askDocument, objectsIn, openAi, type Question } from './ai.ts'

/**
 * Runs openAi, askDocument and objectsIn, the first two against an HTTP server on this machine, so
 * that real requests, cut connections and time limits are tried without a real model. A test sets
 * answer to decide the reply; the server first notes the request in sent and then calls it. Before
 * each test sent is emptied and ai is opened anew with a stored key. Nothing resets answer, so a
 * test that expects a request sets its own first.
 */
let server: Server
let answer: (reply: ServerResponse) => void
let sent: { address?: string; key?: string; by: unknown[]; body: unknown }[] = []
let ai: Ai
let restaurants = 0

const says = (content: unknown) => JSON.stringify({ choices: [{ message: { role: 'assistant', content } }] })
/** Stands for the database. */
const account = (stored?: string, chosen?: string) =>
  ({
    // The query's text is ignored: it gets one row in which may is true, so the limit on questions
    // never refuses here. A stored or chosen that is left out is undefined, which counts as no key
    // and no choice.
    withAllRights: (work: (query: unknown) => unknown) => work(async () => [{ stored, chosen, may: true }]),
  }) as Database
const open = (key?: string, trialPrinters = false, chosen?: string, wait?: number) => {
  // The port is known only once the server listens, so this cannot run while the file is still
  // loading. A wait that is left out stays undefined and becomes the default of openAi.
  const { port } = server.address() as AddressInfo
  return openAi(
    {
      ai: { url: `http://127.0.0.1:${port}/v1`, model: 'casa/uno:free', key: null },
      siteUrl: 'https://zantivo.test',
      trialPrinters,
    },
    account(key, chosen),
    wait,
  )
}

beforeAll(async () => {
  server = createServer(async (request: IncomingMessage, reply) => {
    let body = ''
    for await (const part of request) body += part
    const { authorization: key, 'http-referer': site, 'x-title': title } = request.headers
    sent.push({ address: request.url, key, by: [site, title], body: JSON.parse(body) })
    // Comes after the push, since an answer may look in sent at the very request that it answers.
    answer(reply)
  })
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
})
afterAll(() => {
  // Ends connections that are still busy, for which close() would wait.
  server.closeAllConnections()
  server.close()
})
beforeEach(() => {
  sent = []
  restaurants++
  ai = open('sk-casa')
})

const ask = (more: Partial<Question> = {}, by = ai) =>
  by.ask({
    restaurant: `r${restaurants}`,
    task: 'Eres camarero.',
    longest: 100,
    trial: () => 'Prueba',
    talk: [{ role: 'user', text: '¿Hay paella?' }],
    ...more,
  })

test('the model gets the question, the picture and the restaurant’s key, or the one that is tried', async () => {
  // The blanks around the answer are trimmed, a creativity of 30 is sent as temperature 30 / 100 =
  // 0.3, and a model's name that ends in :free makes isFree true.
  answer = reply => reply.end(says(' Sí. '))
  expect(await ask({ creativity: 30, title: 'Zantivo Campaign AI' })).toEqual({
    text: 'Sí.',
    isFree: true,
    isTrial: false,
  })
  expect(await ask({ key: 'sk-otra', model: 'casa/dos', picture: 'QUJD' })).toMatchObject({ isFree: false })
  // Exactly two requests must be there, but each may hold more than is listed. The two empty
  // objects stand for the system prompt and the talk, which puts the picture third; without a type
  // it goes out as a JPEG.
  expect(sent).toMatchObject([
    {
      address: '/v1/chat/completions',
      key: 'Bearer sk-casa',
      by: ['https://zantivo.test', 'Zantivo Campaign AI'],
      body: {
        model: 'casa/uno:free',
        temperature: 0.3,
        max_tokens: 100,
        messages: [
          { role: 'system', content: 'Eres camarero.' },
          { role: 'user', content: '¿Hay paella?' },
        ],
      },
    },
    {
      key: 'Bearer sk-otra',
      body: {
        model: 'casa/dos',
        messages: [{}, {}, { content: [{ image_url: { url: 'data:image/jpeg;base64,QUJD' } }] }],
      },
    },
  ])
})

/**
 * The body repeats the key, so an error that passed on the service's words would fail the test
 * below.
 */
const refuse = (status: number) => (reply: ServerResponse) =>
  reply.writeHead(status).end('{"error": {"message": "Incorrect key: sk-casa"}}')

// A 404 is met twice, the second time with everything in one message, before the refusal comes
// through. The flood of a million letters passes the bound of 400,000, and the redirect fails
// inside fetch, which counts as away.
test.each<[string, typeof answer, string]>([
  ['refuses the key', refuse(401), 'ai_key_refused'],
  ['wants to be paid', refuse(402), 'ai_no_credit'],
  ['is too busy', refuse(429), 'ai_busy'],
  ['does not know the model', refuse(404), 'ai_refused'],
  ['is out of order', refuse(500), 'ai_away'],
  ['refuses with status 200', reply => reply.end('{"error": {"code": 402}}'), 'ai_no_credit'],
  ['sends a page', reply => reply.end('<html>'), 'ai_not_understood'],
  ['says nothing', reply => reply.end(says(null)), 'ai_not_understood'],
  ['never ends', reply => void reply.write('{"choices": ['), 'ai_too_slow'],
  ['floods us', reply => void reply.write(says('x'.repeat(1_000_000))), 'ai_not_understood'],
  ['hangs up', reply => reply.destroy(), 'ai_away'],
  ['leads elsewhere', reply => reply.writeHead(302, { location: 'http://localhost:1' }).end(), 'ai_away'],
])('when the service %s, the person is told what to do, and never the key', async (_what, bad, code) => {
  answer = bad
  // Only the answer that never ends has to run into the time limit, so it waits half a second
  // instead of 90 seconds.
  const patience = code === 'ai_too_slow' ? 500 : undefined
  // A question that was answered after all would give an object without a code and fail at the
  // next line.
  const refusal = await ask({}, open('sk-casa', false, undefined, patience)).catch(error => error)
  expect(refusal).toMatchObject({ code })
  // JSON leaves out an error's message, which is not enumerable, so it is added by hand.
  expect(JSON.stringify(refusal) + refusal.message).not.toContain('sk-casa')
})

// The 404 meets both forms of the question, so the refusal gets through with the model's name. An
// empty model is not null: it passes over the restaurant's choice and then gives way to the usual
// one.
test('a restaurant’s documents are read with the model that it has chosen, else with the usual one; a refusal names it', async () => {
  const document = { local_id: 'r1', image: 'QUJD', media_type: 'image/png' }
  const read = (by: Ai) => askDocument(by, document, { task: 'Lee.', trial: () => 'Prueba' })
  answer = refuse(404)
  await expect(read(ai)).rejects.toThrow('«casa/uno:free»')
  const withChoice = open('sk-casa', false, 'casa/retirado')
  await expect(read(withChoice)).rejects.toThrow('«casa/retirado»')
  // one that is tried before it is stored, also when that is the usual one
  await expect(ask({ model: '' }, withChoice)).rejects.toThrow('«casa/uno:free»')
})

test('a model that takes no instructions beside the talk gets everything in one message', async () => {
  answer = reply => {
    const hasInstructions = JSON.stringify(sent.at(-1)).includes('"system"')
    return hasInstructions ? refuse(400)(reply) : reply.end(says('Sí.'))
  }
  // The first round takes two requests, a 400 and then the single message; the second goes
  // straight to the single message, which makes three. What was learnt is kept by model for the
  // whole module, so a test that had used casa/simple before would change the count.
  for (const _again of [1, 2]) expect(await ask({ model: 'casa/simple' })).toMatchObject({ text: 'Sí.' })
  expect(sent).toHaveLength(3)
  expect(sent[2].body).toMatchObject({
    messages: [{ role: 'user', content: 'Eres camarero.\n\nuser: ¿Hay paella?' }],
  })
})

test('without a key a stand-in answers beside the trial printers; elsewhere it is said what is missing', async () => {
  expect(await ask({}, open(undefined, true))).toEqual({ text: 'Prueba', isFree: false, isTrial: true })
  await expect(ask({}, open())).rejects.toThrow('Falta la API Key')
  expect(sent).toEqual([])
})

// Braces and escaped quotes inside a string count for nothing. Each opening brace outside a string
// begins anew, so the objects in platos are found and not the one around them, and the third, cut
// off, is left out. In the next case {no} is not JSON, and the quote after it opens no string
// because no object has begun.
test.each([
  ['Claro:\n```json\n[{"a": "{1}"}, {"a": "\\"}"}]\n```', [{ a: '{1}' }, { a: '"}' }]],
  ['{"platos": [{"a": 1}, {"a": 2}, {"a": "sin fi', [{ a: 1 }, { a: 2 }]],
  ['{no} "{"a": 1}', [{ a: 1 }]],
  ['Lo siento.', []],
])('the objects in «%s»', (text, objects) => expect(objectsIn(text)).toEqual(objects))
