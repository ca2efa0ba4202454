/*
 * Checks which identity tokens `person` accepts, with no request leaving the machine. A generated
 * key pair plays Google's, and a replaced `fetch` hands out its public half as well as the token
 * held in `answer`. Each check therefore has to set `answer` before it calls `person`.
 */
import { exportJWK, generateKeyPair, type JWTPayload, SignJWT } from 'jose'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { readSettings } from '../server/settings.ts'
import { openGoogle } from './google.ts'

const settings = readSettings({
  SITE_URL: 'https://zantivo.example',
  GOOGLE_CLIENT_ID: 'ours',
  GOOGLE_CLIENT_SECRET: 'secret',
})
const google = openGoogle(settings)

let answer: string
let googles: CryptoKey
let somebodys: CryptoKey
beforeAll(async () => {
  const pair = await generateKeyPair('RS256', { extractable: true })
  googles = pair.privateKey
  somebodys = (await generateKeyPair('RS256')).privateKey
  // The `kid` equals the one in the header `sign` writes, whichever key signs. A stranger's token
  // thus finds this key and fails on its signature.
  const keys = [{ ...(await exportJWK(pair.publicKey)), kid: 'k', alg: 'RS256' }]
  vi.stubGlobal('fetch', async (address: string) =>
    Response.json(String(address).includes('certs') ? { keys } : { id_token: answer }),
  )
})
afterAll(() => vi.unstubAllGlobals())

const person = {
  iss: 'https://accounts.google.com',
  aud: 'ours',
  nonce: 'n',
  email: 'ana@casa.es',
  email_verified: true,
  name: 'Ana Paz',
}
const sign = (claims: JWTPayload, key = googles) =>
  new SignJWT(claims).setProtectedHeader({ alg: 'RS256', kid: 'k' }).setExpirationTime('5m').sign(key)

test('only what Google signed for us and for this sign-in counts', async () => {
  answer = await sign(person)
  expect(await google?.person({ code: 'c', nonce: 'n' })).toEqual({
    email: 'ana@casa.es',
    metadata: { full_name: 'Ana Paz' },
  })
  // Each differs from the accepted token in one point, so no other check can account for its
  // refusal.
  const refused = [
    await sign(person, somebodys),
    await sign({ ...person, aud: 'another site' }),
    await sign({ ...person, iss: 'https://example.org' }),
    await sign({ ...person, nonce: 'of another sign-in' }),
    await sign({ ...person, email_verified: false }),
  ]
  // The loop assigns to the shared `answer`, so the replaced `fetch` returns the next token each
  // time.
  for (answer of refused) await expect(google?.person({ code: 'c', nonce: 'n' })).rejects.toThrow()
})

test('the stand-in believes anybody, so it stays on this machine', () => {
  expect(() => readSettings({ GOOGLE_STAND_IN: '1', SITE_URL: 'https://zantivo.example' })).toThrow(
    'GOOGLE_STAND_IN',
  )
})
