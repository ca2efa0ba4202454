/** What one of many who know the demo's printed password can do to the others, and to strangers. */
import { randomUUID } from 'node:crypto'
import { describe, expect, test } from 'vitest'
import { db, service, sql, startService } from '../../tests/support/site.ts'
import { readSettings } from '../server/settings.ts'
import { leaveDemo, shareDemo } from './index.ts'
import { owner, pins, restaurantId } from './restaurant.ts'

/**
 * A missing token falls back to the anonymous key, and so does an explicit undefined. A reply that
 * isn't JSON gives a null body, so callers can still compare the status.
 */
async function ask(path: string, body: object, token = service.ground.tokens.anonKey, method = 'POST') {
  const answer = await fetch(service.url + path, {
    method,
    headers: { 'content-type': 'application/json', authorization: `Bearer ${token}` },
    body: JSON.stringify(body),
  })
  return { status: answer.status, body: await answer.json().catch(() => null) }
}

const signIn = async (password = owner.password) =>
  (await ask('/auth/sign-in', { email: owner.email, password })).body.access_token as string | undefined

const changePassword = (token?: string) => ask('/auth/user', { password: 'solo mía' }, token, 'PUT')
const changePin = (token?: string) =>
  ask('/rest/rpc/rpc_cambiar_pin_maestro', { p_local_id: restaurantId, p_pin: '9876' }, token)
/**
 * Goes in with the anonymous key, as someone typing a PIN would. No row in the answer counts as
 * false, the same as a row without es_master.
 */
const entersWith = async (p_pin: string) =>
  (await ask('/rest/rpc/rpc_verificar_pin', { p_local_id: restaurantId, p_pin })).body[0]?.es_master === true

/**
 * Shares the demo again on the same database under another address. What visitors have changed in
 * between stays, which the test below relies on.
 */
const openAt = (SITE_URL: string) => shareDemo(db, readSettings({ SITE_URL }))

// each does away with its demo
describe('the pages of a demo', () => {
  startService({ demo: true })

  test('nobody shuts the others out of a demo that is there for all; whoever tries it at home may', async () => {
    await openAt('https://zantivo.test')
    const token = await signIn()
    const shutOut = {
      p_local_id: restaurantId,
      p_persona: randomUUID(),
      p_pines: [restaurantId],
      p_pin_maestro: '9876',
    }
    // The three calls run one after another while the list is built, so all of them have been made
    // before the first answer is checked.
    for (const refused of [
      await changePassword(token),
      await changePin(token),
      await ask('/rest/rpc/rpc_retirar_acceso', shutOut, token),
    ])
      expect(refused).toMatchObject({
        status: 403,
        body: { message: expect.stringContaining('es de todos') },
      })
    // The refusals must also have changed nothing: the printed master PIN still opens.
    expect(await entersWith(pins.master)).toBe(true)
    // Signs out everywhere with a second sign-in to the same account; the first token has to
    // outlive it, or one visitor could throw out the rest.
    await ask('/auth/sign-out-everywhere', {}, await signIn())
    expect((await ask('/rest/rpc/cuenta_suspendida', {}, token)).status).toBe(200)

    await openAt('http://localhost:3000')
    expect((await changePassword(token)).status).toBe(200)
    // it is that person's own from here on, wherever it is open
    await openAt('https://zantivo.test')
    // The address is public again, yet the PIN may change: the account no longer has the printed
    // password, but the one that changePassword set.
    expect((await changePin(await signIn('solo mía'))).status).toBeLessThan(300)
    expect(await entersWith('9876')).toBe(true)
  })
})

describe('a further restaurant', () => {
  startService({ demo: true })

  test('what its owner adds is there to be tried, too, and writes to nobody', async () => {
    const [{ session }] = await sql<{ session: string }>(
      `insert into private.sign_ins (account_id) select id from private.accounts where email = $1 returning id::text as session`,
      owner.email,
    )
    const id = randomUUID()
    // The token's subject is the restaurant about to be made, while its session is the owner's
    // sign-in inserted above; that ties the new restaurant to the owner's account.
    const token = await service.ground.tokens.sign('account', { sub: id, session })
    await ask(
      '/functions/create-further-restaurant',
      { id, nombre: 'Gana', pin: '1234', zona_horaria: 'Europe/Madrid' },
      token,
    )
    // The request said nothing of es_demo, so the service itself has to set it.
    expect(await sql('select es_demo from locales where id = $1::text::uuid', id)).toEqual([
      { es_demo: true },
    ])
    // Seven kinds of mail for two restaurants make 14 questions, each with the same refusal.
    for (const kind of [
      'order',
      'booking',
      'invoice',
      'campaign',
      'campaign test',
      'accountant',
      'invitation',
    ])
      for (const restaurant of [id, restaurantId])
        expect(
          await sql(
            `select refusal from private.ask_to_mail($1::text::uuid, $2, 'extrana@casa.es', true)`,
            restaurant,
            kind,
          ),
        ).toEqual([{ refusal: expect.stringContaining('no escribe a nadie') }])

    // as it is where nobody has chosen another password
    await sql('update private.accounts set password_hash = null where email = $1', owner.email)
    // Removal has to take the further restaurant along with the first: the query below finds every
    // one of this owner's that isn't marked as deleted.
    await leaveDemo(db, { remove: true })
    const left = 'select id from locales where eliminado_el is null and owner_email = $1'
    expect(await sql(left, owner.email)).toEqual([])
  })
})
