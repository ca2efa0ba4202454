/*
 * Runs the invitation against the test database with a mail sender that only collects what it is
 * given. A manager and the invited person are refused first, then the owner asks four times, and
 * the collected mails show how many went out and what the first one says.
 */
import { expect, test } from 'vitest'
import { account, aRestaurant, staff } from '../../tests/support/callers.ts'
import { service, sql, startService } from '../../tests/support/site.ts'
import type { Mail } from '../outside/mail.ts'
import type { Caller } from '../server/database/index.ts'
import inviteManager from './invite-manager.ts'

startService()

test('only the owner has a manager told, with no words of theirs in it, and nobody is flooded', async () => {
  const { db, settings } = service.ground
  const restaurant = await aRestaurant(db, 'ana@casa.es')
  const [{ id }] = await sql<{ id: string }>(
    `insert into locales_accesos (local_id, email_usuario) values ($1::text::uuid, 'eva@casa.es') returning id`,
    restaurant,
  )
  const sent: Mail[] = []
  // Without a mailUrl the answer would be false even for a mail that was handed over.
  const ground = {
    ...service.ground,
    settings: { ...settings, mailUrl: 'smtp://mail.test' },
    mail: { isKept: false, send: async (one: Mail) => void sent.push(one) },
  }
  const invite = (caller: Caller) => inviteManager({ acceso_id: id }, caller, ground)
  for (const caller of [await staff(db, restaurant, 'Manager'), await account(db, 'eva@casa.es')])
    await expect(invite(caller)).rejects.toThrow()

  const owner = await account(db, 'ana@casa.es')
  // The fourth call is refused inside, which the handler answers with false instead of an error.
  for (const enviado of [true, true, true, false]) expect(await invite(owner)).toEqual({ enviado })
  expect(sent).toHaveLength(3)
  expect(sent[0].to).toBe('eva@casa.es')
  expect(sent[0].text).toContain(`/admin-panel/login?encargado=${restaurant}\n`)
  expect(sent[0].text).not.toMatch(/Paca|ana@/)
})
