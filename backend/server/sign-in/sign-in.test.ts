/*
 * Drives the sign-in routes over HTTP against one running service and checks what a page, a
 * mailbox and a stranger would see. Requests go through `ask`, which also sets the place they seem
 * to come from, since the limits count by place. Time is not waited for: SQL moves stored times
 * back instead. Mails are read from the files that the service writes, and their links and codes
 * are fed back into it. The tests share tables and limits, so most use addresses of their own, and
 * a new test should too.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { SignJWT } from 'jose'
import { describe, expect, test } from 'vitest'
import { service, sql, startService } from '../../../tests/support/site.ts'

startService({ settings: { GOOGLE_STAND_IN: '1', PROXIES: '1' } })

async function ask(
  path: string,
  body?: object,
  { token = '', method = body ? 'POST' : 'GET', from = '10.0.0.1' } = {},
) {
  const reply = await fetch(service.url + path, {
    method,
    headers: {
      ...(body && { 'content-type': 'application/json' }),
      authorization: `Bearer ${token}`,
      'x-forwarded-for': from,
    },
    body: body && JSON.stringify(body),
  })
  return { status: reply.status, ...(await reply.json()) }
}

const password = 'abrete sesamo'
const device = 'a word that the owner’s telephone keeps'
const signUp = (email: string) => ask('/auth/sign-up', { email, password })
/**
 * Sends no device, so these tries count against address and place. An undefined `from` falls back
 * to the default in `ask`.
 */
const signIn = (email: string, typed = password, from?: string) =>
  ask('/auth/sign-in', { email, password: typed }, { from })
const renew = (refresh_token: string, more = {}) => ask('/auth/renew', { refresh_token, ...more })
const isConfirmed = async (email: string) =>
  (await sql('select confirmed_at is not null as yes from private.accounts where email = $1', email))[0].yes

/** The mails to an address, the newest last. */
function mailsTo(email: string) {
  // The address stands between spaces in the file name, so one address does not match as the tail
  // of a longer one. The order rests on names that sort by time.
  const folder = join(service.ground.settings.dataDir, 'mail')
  return readdirSync(folder)
    .filter(file => file.includes(` ${email} `))
    .sort()
    .map(name => readFileSync(join(folder, name), 'utf8'))
}

const mailTo = (email: string) => mailsTo(email).at(-1) ?? ''

/**
 * Asks for a link and reads it from the newest mail at once, without polling, so the mail must be
 * written before the answer comes. Gives an empty text when that mail holds no link.
 */
async function recoveryToken(email: string) {
  await ask('/auth/recover', { email, return_to: `${service.url}/admin-panel/reset-password` })
  return /reset-password#type=recovery&token=(\w+)/.exec(mailTo(email))?.[1] ?? ''
}

describe('passwords', () => {
  test('a new account is signed in at once and keeps what it said of itself', async () => {
    const made = await ask('/auth/sign-up', { email: ' Ana@Casa.ES', password, metadata: { nombre: 'Ana' } })
    // Typed with a space in front and capitals, the address comes back trimmed and in lower case;
    // the sign-up and sign-in below must find the same account in either spelling.
    const user = { id: made.user.id, email: 'ana@casa.es', metadata: { nombre: 'Ana' } }
    expect(made.user).toEqual(user)
    expect(await ask('/auth/user', undefined, { token: made.access_token })).toEqual({ status: 200, ...user })
    expect((await signUp('ana@casa.es')).message).toContain('already registered')
    expect((await signIn('ANA@casa.es')).user.id).toBe(made.user.id)
  })

  test('an unknown address is told the same as a wrong password, until both have tried too often', async () => {
    await signUp('limit@casa.es')
    for (const email of ['limit@casa.es', 'nobody@casa.es']) {
      // Sent side by side, so a limit that was checked first and counted later would let more than
      // 10 through. For the address without an account the numbers must be the same, or they would
      // tell which accounts exist.
      const answers = await Promise.all(Array.from({ length: 12 }, () => signIn(email, 'adivina')))
      expect(answers.filter(answer => answer.message === 'Invalid login credentials')).toHaveLength(10)
      expect(answers.filter(answer => answer.status === 429)).toHaveLength(2)
    }
    // Even the right password is refused now, because the try is counted before the password is
    // looked at.
    expect((await signIn('limit@casa.es')).status).toBe(429)
    // guesses over the network of the restaurant do not lock its owner out at home
    expect((await signIn('limit@casa.es', password, '10.0.0.2')).status).toBe(200)
    // Just past the window of 10 minutes, so the tries no longer count.
    await sql(`update private.tries set at = at - interval '11 minutes'`)
    expect((await signIn('limit@casa.es')).status).toBe(200)
  })

  test('whoever tried a forgotten password too often gets in with the new one', async () => {
    await signUp('tired@casa.es')
    // Uses up the 10 tries of this address from this place. Without `forget_tries` in the change
    // of password, the sign-in at the end would get 429.
    for (let n = 0; n < 10; n++) await signIn('tired@casa.es', `era ${n}`)
    const { access_token: token } = await ask('/auth/verify', {
      type: 'recovery',
      token: await recoveryToken('tired@casa.es'),
    })
    await ask('/auth/user', { password: 'otra cosa' }, { token, method: 'PUT' })
    expect((await signIn('tired@casa.es', 'otra cosa')).status).toBe(200)
  })

  test('a new password ends the other sign-ins of the account', async () => {
    const here = await signUp('change@casa.es')
    const there = await signIn('change@casa.es')
    // The spaces around the new password are part of it: the last line signs in with them.
    const changed = await ask(
      '/auth/user',
      { password: ' otra cosa ' },
      { token: here.access_token, method: 'PUT' },
    )
    expect(changed.status).toBe(200)
    // The access token has not run out, but its sign-in is deleted, and both this route and the
    // data's look for it.
    expect((await ask('/auth/user', undefined, { token: there.access_token })).status).toBe(401)
    expect((await ask('/rest/locales', undefined, { token: there.access_token })).status).toBe(401)
    // The sign-in that made the change is spared.
    expect((await renew(here.refresh_token)).status).toBe(200)
    expect((await signIn('change@casa.es')).status).toBe(400)
    expect((await signIn('change@casa.es', ' otra cosa ')).status).toBe(200)
  })
})

describe('strangers who try at somebody else’s account', () => {
  // `besiege` uses places 0 to 7 and the owner 9, so what the owner meets is not the limit of a
  // shared place.
  const from = (place: number) => ({ from: `10.1.0.${place}` })
  const later = (span: string) => sql('update private.tries set at = at - $1::text::interval', span)
  /** From more places than a person has, until nothing more is let through. */
  const besiege = (path: string, body: object, length = 80) =>
    Promise.all(Array.from({ length }, (_, n) => ask(path, { ...body, device: `x${n}` }, from(n % 8))))

  // The sign-up makes `device` known to this account. The devices `x0` to `x79` are not, so those
  // guesses count as strangers'.
  test('shut nobody out on a device that has signed in before, and guess no more than they could', async () => {
    const email = 'besieged@casa.es'
    const signIn = (more: object) => ask('/auth/sign-in', { email, password, ...more }, from(9))
    await ask('/auth/sign-up', { email, password, device })
    const guesses = await besiege('/auth/sign-in', { email, password: 'adivina' })
    // Eight places with 10 tries each would make 80; the account's own limit stops them at 50.
    expect(guesses.filter(answer => answer.code === 'invalid_credentials')).toHaveLength(50)
    // A fresh place does not help a stranger's device: the 50 tries of the account are spent.
    expect((await signIn({ device: 'never seen here' })).status).toBe(429)
    // Counted for the device alone, and forgiven as the password is right. So the 12 guesses that
    // follow find all 10 tries unspent, and 2 are refused.
    expect((await signIn({ device })).status).toBe(200)

    // whoever finds that telephone has no more tries on it than at home
    const found = await Promise.all(Array.from({ length: 12 }, () => signIn({ device, password: 'adivina' })))
    expect(found.filter(answer => answer.status === 429)).toHaveLength(2)
  })

  test('neither flood a mailbox nor keep its owner from a link or a code', async () => {
    const email = 'mailbox@casa.es'
    const return_to = `${service.url}/admin-panel/reset-password`
    await ask('/auth/sign-up', { email, password, device })
    // The mail that confirms the address is sent without the sign-up waiting for it. Were it not
    // waited for here, the count below could be off by one.
    await expect.poll(() => mailsTo(email)).toHaveLength(1)
    // Seven rounds of six requests make 42 of each kind, spread over seven minutes by moving the
    // tries back.
    for (let minute = 0; minute < 7; minute++) {
      await besiege('/auth/recover', { email, return_to }, 6)
      await besiege('/auth/send-code', { email }, 6)
      await later('1 minute')
    }
    // One mail to confirm the address, then 5 links and 5 codes out of the 42 requests for each.
    expect(mailsTo(email)).toHaveLength(1 + 5 + 5)

    // who asks now is told that the mail is there, and it opens the account on a device never seen
    expect(await ask('/auth/recover', { email, return_to }, from(9))).toMatchObject({ ya_estaba: true })
    // Codes were mailed in between, so the newest mail need not hold a link; this takes the newest
    // that does.
    const link = mailsTo(email).findLast(mail => mail.includes('#type=recovery'))
    const token = /token=(\w+)/.exec(link ?? '')?.[1]
    expect((await ask('/auth/verify', { type: 'recovery', token }, from(9))).status).toBe(200)
    // and has new ones sent
    expect((await ask('/auth/send-code', { email }, from(9))).ya_estaba).toBeUndefined()
  })

  test('fill no table once their place has no tries left, whomever they name', async () => {
    const place = '10.2.0.1'
    // Fills the limit of 100 for one place directly, which spares the test a hundred slow hashes.
    await sql(
      `insert into private.tries (what, who) select 'password', $1 from generate_series(1, 100)`,
      place,
    )
    const tries = () => sql(`select count(*)::int from private.tries where who like '%' || $1`, place)
    for (const name of ['ana', 'eva', 'luz'])
      expect((await signIn(`${name}@anywhere.es`, 'adivina', place)).status).toBe(429)
    expect(await tries()).toEqual([{ count: 100 }])
  })

  test('guess at one code, however many were mailed', async () => {
    const email = 'codes@casa.es'
    for (let n = 0; n < 3; n++) {
      await ask('/auth/send-code', { email })
      await later('1 minute')
    }
    // The code stands on a line of its own, which the `m` flag lets `^` and `$` match.
    const codes = mailsTo(email).map(mail => /^\d{6}$/m.exec(mail)?.[0])
    const answers = []
    for (const token of codes)
      answers.push((await ask('/auth/verify', { type: 'email', email, token })).status)
    // Tried one after another, from the oldest: a newer code has replaced the first two, so there
    // is a single one to guess at.
    expect(answers).toEqual([400, 400, 200])
  })
})

describe('renewal', () => {
  test('two tabs that spend one token at the same time both stay signed in', async () => {
    const { refresh_token } = await signUp('tabs@casa.es')
    const tabs = await Promise.all([renew(refresh_token), renew(refresh_token)])
    // It is not enough that both renewals were answered: the token that each tab got must work in
    // its turn.
    for (const tab of tabs) expect((await renew(tab.refresh_token)).user.email).toBe('tabs@casa.es')
  })

  test('a token spent long ago is refused, and nobody else is signed out for it', async () => {
    const { refresh_token } = await signUp('old@casa.es')
    const next = await renew(refresh_token)
    // Moves the spending out of the time in which a second use still passes for another tab's. The
    // unspent `next` token has no such time, and null less an interval stays null.
    await sql(`update private.renewal_tokens set spent_at = spent_at - interval '6 minutes'`)
    expect(await renew(refresh_token)).toMatchObject({ status: 401, code: 'signed_out' })
    expect((await renew(next.refresh_token)).status).toBe(200)
  })

  test('signing out ends one sign-in; a copied one is a sign-in of its own', async () => {
    const shared = await signUp('out@casa.es')
    // `copied` opens a second sign-in from the token of the first, so that signing out of the one
    // leaves the other.
    const tab = await renew(shared.refresh_token, { copied: true })
    await ask('/auth/sign-out', { refresh_token: tab.refresh_token })
    expect((await renew(tab.refresh_token)).status).toBe(401)
    // Shows that copying did not spend the shared token: a spent one would be refused after six
    // minutes, as in the test above.
    await sql(`update private.renewal_tokens set spent_at = spent_at - interval '6 minutes'`)
    expect((await renew(shared.refresh_token)).status).toBe(200)
  })
})

// Each guess has a place and an address of its own, so no limit stops it and all of them queue for
// the two turns of the slow hash. The known device has the better rank and goes ahead of those
// that wait.
test('guesses from a hundred places do not hold up a device that has signed in before', async () => {
  const email = 'pronto@casa.es'
  await ask('/auth/sign-up', { email, password, device })
  let guessed = 0
  const guesses = Array.from({ length: 100 }, async (_, n) => {
    await signIn(`guess${n}@casa.es`, 'adivina', `10.0.3.${n}`)
    guessed++
  })
  // Once the first guess is answered the queue is in use, and the sign-in below has something to
  // overtake.
  await expect.poll(() => guessed).toBeGreaterThan(0)
  const before = guessed
  expect((await ask('/auth/sign-in', { email, password, device })).status).toBe(200)
  // In order of arrival, nearly all of the other guesses would be answered first. The margin
  // allows for those already under way and for slow machines.
  expect(guessed - before).toBeLessThan(30)
  // Lets the queue run empty, so that leftover guesses do not slow the tests that follow.
  await Promise.all(guesses)
})

test('who opens tabs without end fills no table', async () => {
  await signUp('many-tabs@casa.es')
  // The join calls the function 600 times for the one account. With the sign-up's own that makes
  // 601 sign-ins, of which 500 remain.
  await sql(
    `select private.start_sign_in(id) from private.accounts, generate_series(1, 600) where email = 'many-tabs@casa.es'`,
  )
  const kept = await sql(
    `select count(*)::int from private.sign_ins where account_id = (select id from private.accounts where email = 'many-tabs@casa.es')`,
  )
  expect(kept).toEqual([{ count: 500 }])
})

test('tidying up leaves the sign-ins in use', async () => {
  const used = await signUp('used@casa.es')
  const left = await signUp('left@casa.es')
  await ask('/auth/sign-out', { refresh_token: left.refresh_token })
  // Two days without renewal must not be enough for tidying to remove a sign-in that can still be
  // renewed.
  await sql(`update private.sign_ins set renewed_at = now() - interval '2 days'`)
  await sql('select private.tidy_sign_ins()')
  expect((await ask('/auth/user', undefined, { token: left.access_token })).status).toBe(401)
  expect((await renew(used.refresh_token)).status).toBe(200)
})

test('forged tokens are refused', async () => {
  const { access_token } = await signUp('forged@casa.es')
  const [head, claims, signature] = access_token.split('.')
  const altered = Buffer.from(JSON.stringify({ ...JSON.parse(atob(claims)), session: crypto.randomUUID() }))
  const unsigned = Buffer.from('{"alg":"none","typ":"JWT"}').toString('base64url')
  const other = new SignJWT(JSON.parse(atob(claims))).setProtectedHeader({ alg: 'HS256' })
  // In order: changed claims under the old signature, a header that asks for no signature at all,
  // the right claims signed with another key, and a note of our own. The last is sealed for
  // `google`, so its matching fields must not make it an access token.
  const forged = [
    [head, altered.toString('base64url'), signature].join('.'),
    `${unsigned}.${claims}.`,
    await other.sign(new Uint8Array(32)),
    // a note that we signed for another purpose
    await service.ground.tokens.seal('google', { role: 'account', session: crypto.randomUUID() }, '1h'),
  ]
  for (const token of forged) expect((await ask('/rest/locales', undefined, { token })).status).toBe(401)
})

describe('mail', () => {
  // Sends what a browser sends for a form of type `text/plain`: name, equals sign, value and a
  // line break. Without `typed` the body is empty, as from a page that has just the button.
  const press = (link: string, typed?: string) =>
    fetch(link, {
      method: 'POST',
      headers: { 'content-type': 'text/plain' },
      body: typed === undefined ? '' : `password=${typed}\r\n`,
    })

  test('the link confirms the address by its button and the password of the account, not by being opened', async () => {
    await signUp('confirm@casa.es')
    await expect.poll(() => mailTo('confirm@casa.es')).toContain('/auth/confirm')
    const link = /http\S+/.exec(mailTo('confirm@casa.es'))?.[0] as string
    expect(await (await fetch(link)).text()).toMatch(/name="password".*Confirmar mi correo/s)
    // Mail programs may open links by themselves, so fetching the page must change nothing; the
    // button's POST does.
    expect(await isConfirmed('confirm@casa.es')).toBe(false)
    expect(await (await press(link, password)).text()).toContain('Correo confirmado')
    expect(await isConfirmed('confirm@casa.es')).toBe(true)
    // The link is spent by the first press, even with the right password.
    expect((await press(link, password)).status).toBe(400)
  })

  test('whoever registers somebody else’s address gets nothing that is hers, though she opens the link', async () => {
    const email = 'eva@otra.es'
    // The restaurant is tied to an address, not to an account. Whoever could confirm that address
    // would manage it, which is what the stranger must not reach.
    const [place] = await sql<{ id: string }>(
      `with place as (insert into locales (nombre) values ('Casa Paca') returning id)
       insert into locales_accesos (local_id, email_usuario) select id, $1 from place returning local_id::text as id`,
      email,
    )
    const manages = async ({ access_token: token }: { access_token: string }) =>
      (
        await fetch(`${service.url}/rest/locales?select=id`, {
          headers: { authorization: `Bearer ${token}` },
        })
      ).json()
    const stranger = await signUp(email)
    await expect.poll(() => mailTo(email)).toContain('/auth/confirm')
    const link = /http\S+/.exec(mailTo(email))?.[0] as string
    // She does not know the password that the stranger chose, so a missing, an empty and a wrong
    // one are refused, and the address stays unconfirmed.
    for (const typed of [undefined, '', 'la suya']) expect((await press(link, typed)).status).toBe(400)
    expect(await manages(stranger)).toEqual([])

    // what the page tells her to do instead
    const hers = await ask('/auth/verify', { type: 'recovery', token: await recoveryToken(email) })
    // The link in her mailbox proves that the address is hers, so the restaurant shows up now, as
    // it did not for the stranger.
    expect(await manages(hers)).toEqual([place])
    // the older link asks for a password that nobody has any more
    expect((await press(link)).status).toBe(200)
  })

  test('the mail leads guests back to the page that they came from, to no other site, and says nothing of theirs', async () => {
    const join = (return_to: string) => ask('/auth/sign-up', { email: 'guest@casa.es', password, return_to })
    // Refused before an account is written, so the same address can still sign up further down.
    expect(await join('https://example.org/')).toMatchObject({ code: 'invalid_return_address' })
    // The right site is not enough: a mail may lead to the pages for signing in and no others, or
    // a made-up path could carry a message.
    expect(await join(`${service.url}/gana-500-euros`)).toMatchObject({ code: 'invalid_return_address' })
    const page = `${service.url}/llevar/?local=${crypto.randomUUID()}`
    await join(`${page}&gana=500-euros`)
    await expect.poll(() => mailTo('guest@casa.es')).toContain('/auth/confirm')
    const link = /http\S+/.exec(mailTo('guest@casa.es'))?.[0] as string
    // `local` is kept because it is an id; `gana=500-euros` is dropped, being words chosen by
    // whoever typed the address.
    expect(new URL(link).searchParams.get('volver')).toBe(page)
    // Changes the link as its reader could, adding to the page in its last parameter something
    // that would break out of an HTML attribute.
    const changed = `${link}${encodeURIComponent('&x="><b>')}`
    const [, action] = /action="([^"]+)"/.exec(await (await fetch(changed)).text()) ?? []
    const done = await (await press(service.url + action, password)).text()
    // The addition survives as plain text: quote and brackets percent-encoded by the URL, the
    // ampersand escaped for HTML.
    expect(/<a href="([^"]+)">/.exec(done)?.[1]).toBe(`${page}&amp;x=%22%3E%3Cb%3E`)
  })

  test('a password link signs in once, within its hour', async () => {
    await signUp('forgot@casa.es')
    const token = await recoveryToken('forgot@casa.es')
    const back = await ask('/auth/verify', { type: 'recovery', token })
    expect(back.user.email).toBe('forgot@casa.es')
    expect((await ask('/auth/verify', { type: 'recovery', token })).code).toBe('invalid_code')
    const late = await recoveryToken('forgot@casa.es')
    // Expires the code at once instead of waiting an hour. The table holds hashes, so the row is
    // found by hashing the token.
    await sql(`update private.codes set expires_at = now() where hash = private.hash($1)`, late)
    expect((await ask('/auth/verify', { type: 'recovery', token: late })).code).toBe('invalid_code')
  })

  test('an address without an account gets the same answer', async () => {
    // The request itself gives no hint. Only the mailbox's owner reads that there is no account,
    // in a mail without a link.
    expect(await recoveryToken('stranger@casa.es')).toBe('')
    expect(mailTo('stranger@casa.es')).toContain('no hay ninguna cuenta')
  })

  test('links lead to this site only', async () => {
    // The later ones begin with the site's own address, so comparing origins lets them pass. A
    // parser drops `/.` and the tab and reads a backslash as a slash, which leaves a path of two
    // slashes: `//example.org/x` is another site once it is read as an address.
    for (const return_to of [
      'https://example.org/admin-panel/login',
      'com.zantivo.app://auth',
      'javascript:alert(1)',
      // what comes after the site's name would be read as another site's name
      `${service.url}//example.org/x`,
      `${service.url}/.//example.org/x`,
      `${service.url}/\\example.org/x`,
      `${service.url}/\t/example.org/x`,
    ]) {
      expect((await ask('/auth/recover', { email: 'ana@casa.es', return_to })).code).toBe(
        'invalid_return_address',
      )
      // The way through Google may end in the app, so its address is left out here. The proof has
      // 40 characters so that `weak_proof` is not what refuses the request.
      if (!return_to.startsWith('com.'))
        expect((await ask('/auth/google', { return_to, proof: 'x'.repeat(40) })).code).toBe(
          'invalid_return_address',
        )
    }
  })

  test('whoever took an address first loses the account to the one who reads its mail', async () => {
    const squatter = await signUp('encargada@casa.es')
    // Opening the mailed link shows who reads the mailbox: it confirms the address, ends the
    // sign-ins made before it and voids the password set before it.
    await ask('/auth/verify', { type: 'recovery', token: await recoveryToken('encargada@casa.es') })
    expect(await isConfirmed('encargada@casa.es')).toBe(true)
    expect((await renew(squatter.refresh_token)).status).toBe(401)
    expect((await signIn('encargada@casa.es')).status).toBe(400)
  })

  test('a code of six digits signs a new address in, once', async () => {
    const email = 'club@casa.es'
    const [{ id }] = await sql<{ id: string }>(
      `insert into locales (nombre) values ('Casa Paca') returning id`,
    )
    // Nobody has signed up with this address; the code alone makes the account. `local_id` puts
    // the restaurant's name in the mail.
    await ask('/auth/send-code', { email, local_id: id })
    const token = /^\d{6}$/m.exec(mailTo(email))?.[0]
    expect(mailTo(email)).toContain(`${token} es tu código de Casa Paca`)
    // Neither a wrong code nor the right one under another address spends it, as it still works
    // below, even with a space typed after it.
    expect((await ask('/auth/verify', { type: 'email', email, token: 'x' })).code).toBe('invalid_code')
    expect((await ask('/auth/verify', { type: 'email', email: 'ana@casa.es', token })).code).toBe(
      'invalid_code',
    )
    expect((await ask('/auth/verify', { type: 'email', email, token: `${token} ` })).user.email).toBe(email)
    expect((await ask('/auth/verify', { type: 'email', email, token })).code).toBe('invalid_code')
  })
})

describe('Google', () => {
  const returnTo = () => `${service.url}/demo?step=phone`
  const mine = 'a word that only the page that left knows'
  // Takes one redirect without following it, and gives an empty text when there is none. Relative
  // addresses are read against the service.
  const follow = async (address: string) =>
    (await fetch(new URL(address, service.url), { redirect: 'manual' })).headers.get('location') ?? ''
  const leave = async (return_to: string) =>
    (await ask('/auth/google', { return_to, proof: mine })).url as string

  test('the way back brings a code that only the page that left can use, once', async () => {
    // Two redirects: the first, given the address and name that a person would have at Google,
    // leads to the service's return route, and the second to the page that left.
    const back = new URL(
      await follow(await follow(`${await leave(returnTo())}&email=Bea@casa.es&name=Bea+Paz`)),
    )
    expect(back.href).toContain(`${returnTo()}&code=`)
    const code = back.searchParams.get('code')
    // A wrong proof is refused without spending the code, or a stranger who saw it could keep the
    // page from using it.
    expect((await ask('/auth/code', { code, proof: 'not mine' })).code).toBe('invalid_code')
    const { user } = await ask('/auth/code', { code, proof: mine })
    expect(user).toMatchObject({
      email: 'bea@casa.es',
      metadata: { full_name: 'Bea Paz', given_name: 'Bea' },
    })
    expect((await ask('/auth/code', { code, proof: mine })).code).toBe('invalid_code')
  })

  test('who turns back there returns with an error, to the app as well', async () => {
    // The state carries where to return to, so even a refusal finds its way back to the app.
    const state = new URL(await leave('com.zantivo.app://auth')).searchParams.get('state')
    expect(await follow(`/auth/google/return?error=access_denied&state=${state}`)).toBe(
      'com.zantivo.app://auth#error=access_denied',
    )
    // With a made-up state there is no page to go back to, so the answer is an error instead of a
    // redirect.
    expect((await fetch(`${service.url}/auth/google/return?code=x&state=made-up`)).status).toBe(400)
    expect((await ask('/auth/google', { return_to: 'https://example.org/', proof: mine })).code).toBe(
      'invalid_return_address',
    )
    expect((await ask('/auth/google', { return_to: returnTo(), proof: '' })).code).toBe('weak_proof')
  })
})
