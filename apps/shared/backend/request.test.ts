import { afterEach, expect, test, vi } from 'vitest'
import { request } from './request.ts'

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

test('a page of something in between is no answer of the backend', async () => {
  const { connection } = page({ signedIn: true })
  vi.stubGlobal('fetch', async () => new Response('<h1>502</h1>', { status: 502 }))
  expect((await request(connection, '/rest/mesas')).error?.code).toBe('network')
})
