/** Who owns a restaurant, who changes its settings, and where its secrets stay. */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { account, aRestaurant, nobody, staff } from '../../tests/support/callers.ts'
import { testService } from '../../tests/support/service.ts'
import type { Caller, Database } from '../server/database/index.ts'

/**
 * Runs SQL as owners, staff and strangers and checks which rows they see, which changes are
 * refused and what is stored in the end. The tests share one service, started before them and
 * closed after them, but make their own restaurants. Nearly everything goes through `rows`, with
 * the rights of the caller; `withAllRights` is kept for what no caller here does, such as reading
 * the stored secrets or marking a restaurant as deleted.
 */
let service: Awaited<ReturnType<typeof testService>>
let db: Database
beforeAll(async () => {
  service = await testService()
  db = service.ground.db
})
afterAll(() => service.close())

/**
 * Values travel as strings, which is why the statements cast them through text, as in
 * `$1::text::uuid`.
 */
const rows = (caller: Caller, sql: string, ...values: string[]) =>
  db.as(caller, query => query<Record<string, unknown>>(sql, values))

test('an account owns what it makes, under its own address, and reads it back at once', async () => {
  const ana = await account(db, 'ana@example.com', { confirmed: false })
  // The insert names Eva as owner, but the row is stored under Ana's address. `returning` also
  // needs the right to read the new row, so this shows that Ana has it within the same statement,
  // even with her address unconfirmed.
  const [made] = await rows(
    ana,
    `insert into locales (nombre, owner_email) values ('Bar Ana', 'eva@example.com') returning id, owner_email`,
  )
  expect(made.owner_email).toBe('ana@example.com')
  const eva = await account(db, 'eva@example.com')
  expect(await rows(eva, 'select id from locales')).toEqual([])
})

test('rights by e-mail wait for the address to be confirmed', async () => {
  const restaurant = await aRestaurant(db, 'owner@example.com')
  const owner = await account(db, 'owner@example.com')
  const letIn = 'insert into locales_accesos (local_id, email_usuario) values ($1::text::uuid, $2)'
  await rows(owner, letIn, restaurant, 'luis@example.com')
  // Luis and Mar are let in the same way and differ only in whether their address is confirmed, so
  // that alone explains why one sees the restaurant and the other does not.
  await rows(owner, letIn, restaurant, 'mar@example.com')
  const luis = await account(db, 'luis@example.com')
  const mar = await account(db, 'mar@example.com', { confirmed: false })
  expect(await rows(luis, 'select id from locales')).toEqual([{ id: restaurant }])
  expect(await rows(mar, 'select id from locales')).toEqual([])
  // Being let in does not include letting others in: the same insert that works for the owner
  // fails for Luis.
  await expect(rows(luis, letIn, restaurant, 'eva@example.com')).rejects.toThrow('row-level security')
})

test('two devices that save keys of one settings object keep each other’s', async () => {
  const restaurant = await aRestaurant(db)
  const manager = await staff(db, restaurant, 'Manager')
  // Sends just the keys that changed, as a device would that knows nothing of the others. What
  // comes back is the whole stored object.
  const save = (object: string, keys: object, caller = manager) =>
    rows(
      caller,
      'select guardar_ajustes($1::text::uuid, $2, $3::text::jsonb) as stored',
      restaurant,
      object,
      JSON.stringify(keys),
    )
  await save('config_impresoras', { bar: '10.0.0.5' })
  // This save does not mention `bar`, yet both keys are there afterwards. Had it replaced the
  // object, only `kitchen` would be left.
  const [{ stored }] = await save('config_impresoras', { kitchen: '10.0.0.6' })
  expect(stored).toEqual({ bar: '10.0.0.5', kitchen: '10.0.0.6' })
  await expect(save('nombre', { a: 1 })).rejects.toThrow('No hay ajustes')

  const cashier = await staff(db, restaurant, 'Cajero')
  // Rights differ by settings object: a cashier may pause a service but not touch the fiscal
  // settings, and a waiter may not even pause.
  await save('pausa_servicios', { llevar: { pausado: true } }, cashier)
  await expect(save('config_fiscal', { iva: 0 }, cashier)).rejects.toThrow('Solo un encargado')
  const waiter = await staff(db, restaurant, 'Camarero')
  await expect(save('pausa_servicios', {}, waiter)).rejects.toThrow('No puedes cambiar')
})

test('keys of outside services never come back from the database', async () => {
  const restaurant = await aRestaurant(db)
  const manager = await staff(db, restaurant, 'Manager')
  // Writes the whole column anew, with nothing but `payments` in it. `shown` is what the column
  // gives back for the key, not what was sent.
  const saveCardKey = (payments: object) =>
    rows(
      manager,
      `update locales set config_impresoras = $2::text::jsonb where id = $1::text::uuid
       returning config_impresoras #>> '{integraciones,stripe_key}' as shown`,
      restaurant,
      JSON.stringify({ integraciones: payments }),
    )
  // Looks at the real values with all rights. Sorting by name keeps the comparison stable:
  // `openrouter_api_key` comes before `stripe_key`.
  const kept = () =>
    db.withAllRights(query =>
      query('select name, value from private.secrets where local_id = $1::text::uuid order by name', [
        restaurant,
      ]),
    )
  const cardKey = [{ name: 'stripe_key', value: 'sk_1' }]
  // The spaces around the key are cut off before it is stored, and the manager who has just typed
  // it gets back dots only.
  const [{ shown }] = await saveCardKey({ stripe_enabled: true, stripe_key: ' sk_1 ' })
  expect(shown).toMatch(/^•+$/)
  expect(await kept()).toEqual(cardKey)
  // the form sends back the dots it was given; another one does not know the key at all
  await saveCardKey({ stripe_key: shown })
  // A form without the key changes nothing about it: the dots still show and `sk_1` is still kept.
  expect(await saveCardKey({ bank_enabled: true })).toEqual([{ shown }])
  expect(await kept()).toEqual(cardKey)

  const [open] = await rows(nobody, 'select * from get_public_local($1::text::uuid)', restaurant)
  // The comparison is exact, so `bank_enabled`, saved just before, must not reach the public; of
  // the key they see the same dots.
  expect(open.config_impresoras).toEqual({ integraciones: { stripe_key: shown } })

  const saveAiKey = (key: string) =>
    rows(
      manager,
      `insert into ai_config (local_id, openrouter_api_key) values ($1::text::uuid, $2)
       on conflict (local_id) do update set openrouter_api_key = excluded.openrouter_api_key
       returning openrouter_api_key as shown`,
      restaurant,
      key,
    )
  await saveAiKey('ai_1')
  // Dots sent back count as no change for this table too, so `ai_1` stays.
  expect(await saveAiKey('••••••••')).toEqual([{ shown }])
  expect(await kept()).toEqual([{ name: 'openrouter_api_key', value: 'ai_1' }, ...cardKey])
  expect(await saveAiKey('')).toEqual([{ shown: '' }])
  expect(await saveCardKey({ stripe_key: '' })).toEqual([{ shown: '' }])
  expect(await kept()).toEqual([])
})

test('a deleted restaurant is gone for its staff and for the public', async () => {
  const restaurant = await aRestaurant(db)
  const manager = await staff(db, restaurant, 'Manager')
  // The row stays and only gets a date, so each way of reading has to leave it out: the table for
  // a manager already signed in, and the public function.
  await db.withAllRights(query =>
    query('update public.locales set eliminado_el = now() where id = $1::text::uuid', [restaurant]),
  )
  expect(await rows(manager, 'select id from locales')).toEqual([])
  expect(await rows(nobody, 'select id from get_public_local($1::text::uuid)', restaurant)).toEqual([])
})
