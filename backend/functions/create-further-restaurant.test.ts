/*
 * Runs the function against the test database, with a mail sender that only collects what it is
 * given. One test goes through refusals, success and a second owner in turn, and its steps lean on
 * each other: the id that Ana uses in the middle is the one that Luis tries at the end.
 */
import { randomUUID } from 'node:crypto'
import { expect, test } from 'vitest'
import { account, aRestaurant, staff } from '../../tests/support/callers.ts'
import { db, service, sql, startService } from '../../tests/support/site.ts'
import type { Mail } from '../outside/mail.ts'
import type { Caller } from '../server/database/index.ts'
import create from './create-further-restaurant.ts'

startService()

test('only an owner adds a restaurant, once for each id, and is told its PIN by mail', async () => {
  const sent: Mail[] = []
  const ground = {
    ...service.ground,
    mail: { isKept: false, send: async (one: Mail) => void sent.push(one) },
  }
  const id = randomUUID()
  const add = (caller: Caller, given = {}) =>
    create({ id, nombre: 'Casa Dos', pin: '0420', ...given }, caller, ground)

  const first = await aRestaurant(db, 'ana@casa.es')
  const owner = await account(db, 'ana@casa.es')
  const manager = await account(db, 'eva@casa.es')
  await sql(
    `insert into locales_accesos (local_id, email_usuario) values ($1::text::uuid, 'eva@casa.es')`,
    first,
  )
  // Neither way of being a manager is enough: Eva has access through locales_accesos, the other
  // caller is on the staff.
  for (const caller of [manager, await staff(db, first, 'Manager')])
    await expect(add(caller)).rejects.toThrow('Solo quien es dueño')
  await expect(add(owner, { pin: 'PREMIO' })).rejects.toThrow('cuatro cifras')

  // Both calls carry the same id at the same time. Neither may reject, or Promise.all would, and
  // the list must still hold a single Casa Dos.
  await Promise.all([add(owner), add(owner)])
  expect(await db.as(owner, query => query('select nombre from locales order by nombre'))).toEqual([
    { nombre: 'Casa Dos' },
    { nombre: 'Casa Paca' },
  ])
  expect(sent[0]).toMatchObject({ to: 'ana@casa.es', text: expect.stringMatching(/Casa Dos.*0420/s) })
  // somebody else's restaurant stays as it is
  await aRestaurant(db, 'luis@casa.es')
  await expect(add(await account(db, 'luis@casa.es'), { nombre: 'Robada' })).rejects.toThrow()
})
