/*
 * Checks what `request` and `callFunction` make of refused tokens, of answers from something
 * between page and backend, and of silence, all against a stubbed `fetch`. `page` builds a
 * connection whose token changes only through `renew`, and `asked` records what reached `fetch`,
 * so that tests count repeats as well as results. Two tests lay their own `fetch` over that of
 * `page`, which works because the global is looked up at each call.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { request } from './request.ts'
import { callFunction } from './rows.ts'

afterEach(() => vi.unstubAllGlobals())

/** A backend that takes one token only, and a page that holds another. */
function page({ signedIn }: { signedIn: boolean }) {
  const asked: string[] = []
  let token = 'old'
  vi.stubGlobal('fetch', async (_path: string, { headers }: { headers: Record<string, string> }) => {
    asked.push(headers.Authorization)
    return headers.Authorization === 'Bearer new'
      ? Response.json({ ok: true })
      : Response.json({ code: 'PGRST301', message: 'El acceso ha caducado.' }, { status: 401 })
  })
  const renew = async () => {
    // A failed renewal changes the token too, to `anon`, so a wrongful repeat would show up in
    // `asked` as `Bearer anon`.
    token = signedIn ? 'new' : 'anon'
    return { data: signedIn ? {} : null, error: null }
  }
  const auth = { accessToken: async () => token, renew } as never
  return { asked, connection: { settings: { backendUrl: '', backendAnonKey: 'anon' }, auth } }
}

test('a refused token is renewed once and the request repeated', async () => {
  const { asked, connection } = page({ signedIn: true })
  expect(await request(connection, '/rest/mesas')).toMatchObject({ data: { ok: true }, error: null })
  expect(asked).toEqual(['Bearer old', 'Bearer new'])
})

test('when the sign-in is over, the request is not repeated as nobody', async () => {
  const { asked, connection } = page({ signedIn: false })
  expect((await request(connection, '/rest/mesas')).error?.code).toBe('PGRST301')
  expect(asked).toEqual(['Bearer old'])
})

test.each([
  [502, '<h1>502</h1>', 'network'],
  [502, '', 'network'],
  [504, '<h1>504</h1>', 'network'],
  [200, '<h1>Wi-Fi del hotel</h1>', 'network'],
  [413, '<h1>413</h1>', '413'],
])('of what a proxy answers by itself, only a refusal is an answer: %i %s', async (status, text, code) => {
  const { connection } = page({ signedIn: true })
  vi.stubGlobal('fetch', async () => new Response(text, { status }))
  const { error } = await request(connection, '/rest/mesas')
  expect(error).toMatchObject({
    code,
    message: expect.stringContaining(code === '413' ? 'demasiado grande' : 'conexión'),
  })
  // 413 lies below 500, so `asError` leaves `inDoubt` out; the others end in `noAnswer`, which
  // carries it.
  expect(error?.inDoubt).toBe(code === '413' ? undefined : true)
})

test('a read that nobody answers is sent once more beside the first; a write is done once, and waited for', async () => {
  vi.useFakeTimers()
  const { connection } = page({ signedIn: true })
  const asked: string[] = []
  vi.stubGlobal('fetch', async (path: string) => {
    asked.push(path)
    if (path === '/rest/reading/rpc_carta_mesa') return Response.json('another process')
    if (path.startsWith('/rest/reading/')) return Response.json({}, { status: 404 })
    await new Promise(resolve => setTimeout(resolve, 8000))
    return Response.json('late')
  })
  const read = callFunction(connection, 'rpc_carta_mesa')
  // 4900 ms stays just under the 5000 of `silence`. The next 200 pass it, and the second request
  // is answered at once, long before the first would be at 8000.
  await vi.advanceTimersByTimeAsync(4900)
  expect(asked).toHaveLength(1)
  await vi.advanceTimersByTimeAsync(200)
  expect((await read).data).toBe('another process')
  const written = callFunction(connection, 'rpc_abrir_mesa')
  await vi.advanceTimersByTimeAsync(8000)
  expect((await written).data).toBe('late')
  // The write is also asked for under `/rest/reading/`, where the 404 sends it back to waiting for
  // its first request. Only the address that writes is counted here.
  expect(asked.filter(path => path === '/rest/rpc/rpc_abrir_mesa')).toHaveLength(1)
  vi.useRealTimers()
})
