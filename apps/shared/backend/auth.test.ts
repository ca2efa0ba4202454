/*
 * Drives the sign-in client against one running service, with browser globals that are made anew
 * before each test. A tab is played by calling `open`: two calls with one storage key are two
 * tabs, or a reload, that meet in the stubbed localStorage. The tests disturb things from outside,
 * in that storage, in `fetch` or in the database, and then look at what the tabs answer. The
 * service and its accounts last for the whole run, so tests must not count on an empty database.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { Service } from '../../../backend/server/server.ts'
import { testService } from '../../../tests/support/service.ts'
import { type Auth, openAuth } from './auth.ts'
import { kept } from './kept-sign-in.ts'
import { request } from './request.ts'
import { __zvInstallAuthSync, _zvAuthOpts, sharedKey } from './tab-sign-in.ts'

let service: Service
beforeAll(async () => {
  service = await testService()
})
afterAll(() => service.close())

/** What a browser gives its pages: storage, an address, events. */
function storage(): Storage {
  const values = new Map<string, string>()
  return {
    getItem: (key: string) => values.get(key) ?? null,
    setItem: (key: string, value: string) => void values.set(key, value),
    removeItem: (key: string) => void values.delete(key),
  } as Storage
}
/**
 * Unlike the storage, this target is shared by all tests, so listeners that one test adds are
 * still there in the next. The method is bound below because it is called as a bare global and
 * would otherwise lose its target.
 */
const events = new EventTarget()
beforeEach(() => {
  vi.stubGlobal('localStorage', storage())
  vi.stubGlobal('sessionStorage', storage())
  vi.stubGlobal('addEventListener', events.addEventListener.bind(events))
  // The stubbed location does not move by itself. Without this, an address that the page rewrites
  // would still show its token.
  vi.stubGlobal('history', { replaceState: (_state: null, _title: string, to: string) => openAddress(to) })
  openAddress('/admin-panel/login')
})
const openAddress = (path: string | URL) => vi.stubGlobal('location', new URL(path, service.url))

const open = (storageKey = 'tab'): Auth =>
  openAuth({ backendUrl: service.url, backendAnonKey: service.ground.tokens.anonKey }, storageKey)
const emailIn = async (auth: Auth) => (await auth.getUser()).data?.email
const password = 'abrete sesamo'

let accounts = 0
/**
 * The counter gives each account its own address, since those of earlier tests still exist.
 */
async function signedUp(storageKey?: string) {
  const auth = open(storageKey)
  const email = `tab${++accounts}@casa.es`
  expect((await auth.signUp({ email, password })).error).toBeNull()
  return { auth, email }
}

/** As if the access token were about to run out. */
function letExpire(key = 'tab') {
  // Changes only the stored copy, so tabs must be opened after it. With 0 no seconds are left, and
  // `ready` renews below 10.
  localStorage.setItem(key, JSON.stringify({ ...kept(key), expires_at: 0 }))
}

test('the sign-ins of tabs that were closed long ago do not fill the device', () => {
  const now = Date.now() / 1000
  const signIn = (expires_at?: number) => JSON.stringify({ access_token: 'a', expires_at })
  const memory = {
    'zantivo-auth-old': signIn(now - 200 * 86_400),
    'zantivo-auth-late': signIn(now - 86_400),
    'zantivo-auth-token': signIn(),
    terminal_id: 'Caja 1',
  }
  // The entries are own properties and the methods sit on the prototype, so that `Object.keys`
  // lists just the entries, as in a browser.
  vi.stubGlobal('localStorage', Object.assign(Object.create(storage()), memory))
  Object.assign(Object.getPrototypeOf(localStorage), {
    getItem: (key: keyof typeof memory) => localStorage[key] ?? null,
    removeItem: (key: string) => delete localStorage[key],
  })
  _zvAuthOpts()
  // Gone is the sign-in that ran out 200 days ago. One day past its end, without an end, or under
  // a foreign key, an entry stays.
  expect(Object.keys(localStorage)).toEqual(['zantivo-auth-late', 'zantivo-auth-token', 'terminal_id'])
})

test('the sign-in outlives the page, and ends for good when it is ended', async () => {
  const { auth, email } = await signedUp()
  const reloaded = open()
  expect(await emailIn(reloaded)).toBe(email)
  await reloaded.signOut()
  expect(await open().accessToken()).toBe(service.ground.tokens.anonKey)
  // The first tab never signed out itself, but the sign-in it shared is over.
  expect((await auth.renew()).data).toBeNull()
})

test('two tabs on one sign-in renew it at the same time and both go on', async () => {
  const { email } = await signedUp()
  letExpire()
  // Both start from the same expired sign-in, so both want to renew it with the same token.
  const tabs = [open(), open()]
  await Promise.all(tabs.map(tab => tab.getSession()))
  for (const tab of tabs) {
    expect((await tab.renew()).error).toBeNull()
    expect(await emailIn(tab)).toBe(email)
  }
})

test('a tab takes over what another one has renewed, without asking the backend', async () => {
  const { auth: first } = await signedUp()
  const second = open()
  __zvInstallAuthSync({ auth: second })
  const { data: renewed } = await first.renew()
  // Set after the first tab's renewal, so that its request is not counted.
  const asked = vi.spyOn(globalThis, 'fetch')
  // A browser tells other tabs of a storage change; the stub tells nobody, so the event is made by
  // hand.
  events.dispatchEvent(
    Object.assign(new Event('storage'), { key: 'tab', newValue: localStorage.getItem('tab') }),
  )
  await expect.poll(() => second.accessToken()).toBe(renewed?.access_token)
  expect(asked).not.toHaveBeenCalled()
  asked.mockRestore()
})

test('a new tab starts with the shared sign-in and gets one of its own', async () => {
  const { auth: shared, email } = await signedUp(sharedKey)
  const { storageKey } = _zvAuthOpts()
  const tab = open(storageKey)
  expect(await emailIn(tab)).toBe(email)
  // `signOut` does not ask the backend while the sign-in is marked as copied. Waiting for the mark
  // to go makes the next step a real sign-out, which the shared one must survive.
  await expect.poll(() => kept(storageKey)?.copied).toBeUndefined()
  await tab.signOut()
  expect((await shared.renew()).data?.user?.email).toBe(email)
  sessionStorage.removeItem('zv_tab_id')
  expect(kept(_zvAuthOpts({ copyShared: false }).storageKey)).toBeNull()
})

test('without a connection the sign-in stays; when the backend has ended it, it goes', async () => {
  const { auth, email } = await signedUp()
  // A `TypeError` is what `fetch` rejects with when there is no connection.
  const offline = vi.spyOn(globalThis, 'fetch').mockRejectedValue(new TypeError('offline'))
  expect((await auth.renew()).error?.code).toBe('network')
  offline.mockRestore()
  expect(await emailIn(auth)).toBe(email)
  await service.ground.db.withAllRights(query => query('delete from private.sign_ins'))
  expect((await auth.renew()).data).toBeNull()
  expect(kept('tab')).toBeNull()
})

test('whoever was signed out still reaches what is for everybody, and is told at everything else', async () => {
  const { auth } = await signedUp()
  await service.ground.db.withAllRights(query => query('delete from private.sign_ins'))
  const settings = { backendUrl: service.url, backendAnonKey: service.ground.tokens.anonKey }
  const post = { method: 'POST', json: { p_local_id: crypto.randomUUID(), p_pin: '1234' } }
  expect((await request({ settings, auth }, '/rest/rpc/rpc_verificar_pin', post)).data).toEqual([])
  const { auth: other } = await signedUp()
  await service.ground.db.withAllRights(query => query('delete from private.sign_ins'))
  expect((await request({ settings, auth: other }, '/rest/mesas')).error?.message).toContain(
    'sesión ha terminado',
  )
})

test('a password link signs in; one that is used up leaves nobody signed in on its page', async () => {
  const { email } = await signedUp()
  const account = `(select id from private.accounts where email = $1)`
  // The database keeps the hash, while the link carries the plain 'abc'.
  await service.ground.db.withAllRights(query =>
    query(
      `insert into private.codes (hash, account_id, purpose, expires_at)
       values (private.hash('abc'), ${account}, 'recovery', now() + interval '1 hour')`,
      [email],
    ),
  )
  const link = '/admin-panel/reset-password#type=recovery&token=abc'
  openAddress(link)
  const page = open('other tab')
  expect((await page.getSession()).data?.user?.email).toBe(email)
  expect(location.hash).toBe('#type=recovery')
  expect((await page.updatePassword('otra cosa')).error).toBeNull()
  // The storage still holds the sign-in from the first visit. Null is expected because
  // `takeFromAddress` lets go of it before it tries the token.
  openAddress(link)
  expect((await open('other tab').getSession()).data).toBeNull()
})
