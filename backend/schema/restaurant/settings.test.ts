/** Who owns a restaurant, who changes its settings, and where its secrets stay. */
import { randomUUID } from 'node:crypto'
import { expect, test } from 'vitest'
import { account, aRestaurant, nobody, staff } from '../../../tests/support/callers.ts'
import { db, startService } from '../../../tests/support/site.ts'
import type { Caller } from '../../server/database/index.ts'

startService()

/**
 * Runs one statement with the rights of the caller, so row-level security decides what it sees and
 * changes. The values are all strings, which is why the statements cast them to uuid or jsonb.
 */
const rows = (caller: Caller, sql: string, ...values: string[]) =>
  db.as(caller, query => query<Record<string, unknown>>(sql, values))

test('rights by e-mail wait for the address to be confirmed', async () => {
  const restaurant = await aRestaurant(db, 'owner@example.com')
  const owner = await account(db, 'owner@example.com')
  const letIn = 'insert into locales_accesos (local_id, email_usuario) values ($1::text::uuid, $2)'
  // Both rights are given to bare addresses before either person has an account. The accounts made
  // next must pick them up by e-mail.
  await rows(owner, letIn, restaurant, 'luis@example.com')
  await rows(owner, letIn, restaurant, 'mar@example.com')
  const luis = await account(db, 'luis@example.com')
  const mar = await account(db, 'mar@example.com', { confirmed: false })
  expect(await rows(luis, 'select id from locales')).toEqual([{ id: restaurant }])
  expect(await rows(mar, 'select id from locales')).toEqual([])
  // Being let in does not carry the right to let others in.
  await expect(rows(luis, letIn, restaurant, 'eva@example.com')).rejects.toThrow('row-level security')
})

test('a right that the owner hands over opens that restaurant to the one who was meant, and confirms no address', async () => {
  const [restaurant, other] = [await aRestaurant(db, 'ines@example.com'), await aRestaurant(db)]
  const owner = await account(db, 'ines@example.com')
  const letIn = `insert into locales_accesos (local_id, email_usuario) values ($1::text::uuid, 'leo@example.com') returning id`
  const [{ id }] = await rows(owner, letIn, restaurant)
  // The same address is also invited to a second restaurant, and that invitation is never
  // accepted. It shows later whether accepting one right has opened more than that one.
  await db.withAllRights(query => query(letIn, [other]))
  const [leo, eva] = [
    await account(db, 'leo@example.com', { confirmed: false }),
    await account(db, 'eva@example.com'),
  ]
  // Both send the id of the same invitation. For the account with another address the call raises
  // no error but opens nothing, as the next line shows.
  for (const caller of [eva, leo]) await rows(caller, 'select aceptar_acceso($1::text::uuid)', id as string)
  expect(await rows(eva, 'select id from locales')).toEqual([])
  // Had accepting confirmed the address, the second restaurant would be listed here too.
  expect(await rows(leo, 'select id from locales')).toEqual([{ id: restaurant }])
  // The right is withdrawn by the id it was created with, and access ends although it had been
  // accepted.
  await rows(
    owner,
    `select rpc_retirar_acceso($1::text::uuid, $2::text::uuid, '{}')`,
    restaurant,
    id as string,
  )
  expect(await rows(leo, 'select id from locales')).toEqual([])
})

test('managers change only what other views than the settings do, with an account or a PIN', async () => {
  const restaurant = await aRestaurant(db, 'nora@example.com')
  const owner = await account(db, 'nora@example.com')
  const manager = await account(db, 'raul@example.com')
  await rows(
    owner,
    `insert into locales_accesos (local_id, email_usuario) values ($1::text::uuid, 'raul@example.com')`,
    restaurant,
  )
  const withPin = await staff(db, restaurant, 'Manager')
  // An update that row-level security filters out raises no error and returns no rows. Returning
  // the id lets the test tell a change that was made from one that was silently skipped.
  const set = (caller: Caller, change: string) =>
    rows(caller, `update locales set ${change} where id = $1::text::uuid returning id`, restaurant)
  // Builds an assignment that merges keys into the stored object. The merge is shallow: a key
  // given here replaces its whole old value, and keys not given stay.
  const add = (object: string, keys: object) => `${object} = ${object} || '${JSON.stringify(keys)}'`
  // Some of these touch the same columns as the owner's list below: address and phone in
  // datos_fiscales are open to managers, razon_social is not. The right hangs on the key, not on
  // the column.
  const forBoth = [
    `nombre = 'Casa Nora', ${add('datos_fiscales', { address: 'Calle 1', phone: '600' })}`,
    add('config_servicio', { metodos_pago_web: ['Tarjeta'] }),
    add('config_impresoras', { kitchen: '10.0.0.5', integraciones: { bank_enabled: false } }),
    'reparto_activo = true, bot_active = false, tiempo_preparacion_min = 20',
  ]
  const forOwners = [
    add('datos_fiscales', { razon_social: 'Otra S.L.' }),
    add('config_servicio', { reservas: false }),
    add('config_fiscal', { iva: 0 }),
    add('horarios', { lunes: {} }),
    `color_primario = '#ff0000'`,
  ]
  for (const caller of [manager, withPin]) {
    for (const change of forBoth) expect(await set(caller, change)).toHaveLength(1)
    for (const change of forOwners) await expect(set(caller, change)).rejects.toThrow('Solo quien es dueño')
  }
  // The same changes pass for the owner, so the refusals above were about who asked and not about
  // the values.
  for (const change of forOwners) expect(await set(owner, change)).toHaveLength(1)
  const another = `insert into locales (nombre) values ('Otra')`
  // Here the refusal is a missing privilege on the table, not the message about owners.
  await expect(rows(manager, another)).rejects.toThrow('permission denied')
})

test('only the owner’s account changes the tax id and where card payments go', async () => {
  const restaurant = await aRestaurant(db, 'sol@example.com')
  const owner = await account(db, 'sol@example.com')
  // The merge replaces integraciones as a whole, so a caller who means to change one key in it has
  // to send the others along.
  const change = (caller: Caller, column: string, keys: object) =>
    rows(
      caller,
      `update locales set ${column} = ${column} || $2::text::jsonb where id = $1::text::uuid returning id`,
      restaurant,
      JSON.stringify(keys),
    )
  const accounts = { stripe_key: 'sk_sol', mypos_tid: '1' }
  await change(owner, 'datos_fiscales', { nif: 'B1' })
  await change(owner, 'config_impresoras', { integraciones: accounts })
  // A sign-in that belongs to the restaurant but names no member of staff. Its session is used
  // below as the second caller who is not the owner's account.
  const [{ id: master }] = await db.withAllRights(query =>
    query<{ id: string }>('insert into private.sign_ins (local_id) values ($1::text::uuid) returning id', [
      restaurant,
    ]),
  )
  const others: Caller[] = [
    await staff(db, restaurant, 'Manager'),
    { role: 'staff', claims: { session: master } },
  ]
  // Emptying a value counts as changing it, and so does printing another tax id on the bill. The
  // last three entries repeat the stored accounts and alter one key each, so only that key can be
  // the cause of the refusal.
  const theirs: [string, object][] = [
    ['datos_fiscales', { nif: 'B2' }],
    ['datos_fiscales', { nif: '' }],
    ['config_impresoras', { ticket_design: { cif: 'B2' } }],
    ['config_impresoras', { integraciones: { ...accounts, mypos_tid: '2' } }],
    ['config_impresoras', { integraciones: { ...accounts, stripe_key: 'sk_mine' } }],
    ['config_impresoras', { integraciones: { ...accounts, stripe_key: '' } }],
  ]
  for (const caller of others) {
    for (const [column, keys] of theirs)
      await expect(change(caller, column, keys)).rejects.toThrow('solo quien es dueño')
    // the bill's head takes over the tax id that is there
    await change(caller, 'config_impresoras', { ticket_design: { cif: 'b1 ' } })
  }
  for (const [column, keys] of theirs) expect(await change(owner, column, keys)).toHaveLength(1)
})

test('two devices that save keys of one settings object keep each other’s', async () => {
  const restaurant = await aRestaurant(db)
  const manager = await staff(db, restaurant, 'Manager')
  // Sends just the keys that changed. The database merges them into the stored object and answers
  // with the result, so no device has to know what another has saved.
  const save = (object: string, keys: object, caller = manager) =>
    rows(
      caller,
      'select guardar_ajustes($1::text::uuid, $2, $3::text::jsonb) as stored',
      restaurant,
      object,
      JSON.stringify(keys),
    )
  await save('config_impresoras', { bar: '10.0.0.5' })
  // This save does not mention bar, yet the answer must hold both keys. Writing the object as a
  // whole would have lost the first device's printer.
  const [{ stored }] = await save('config_impresoras', { kitchen: '10.0.0.6' })
  expect(stored).toEqual({ bar: '10.0.0.5', kitchen: '10.0.0.6' })
  // nombre is a column of the restaurant but not a settings object, so even a manager is refused.
  await expect(save('nombre', { a: 1 })).rejects.toThrow('No hay ajustes')

  const cashier = await staff(db, restaurant, 'Cajero')
  // A cashier may pause services but not touch the kitchen's settings; a waiter may do neither.
  // The waiter's empty object changes nothing and is still refused, so the role is what counts.
  await save('pausa_servicios', { llevar: { pausado: true } }, cashier)
  await expect(save('config_kds', { a: 1 }, cashier)).rejects.toThrow('Solo un encargado')
  const waiter = await staff(db, restaurant, 'Camarero')
  await expect(save('pausa_servicios', {}, waiter)).rejects.toThrow('No puedes cambiar')
})

test('two restaurants of one owner never issue the same number under one tax id', async () => {
  // A fresh address for each run, so the account owns just the three restaurants made here.
  const email = `${randomUUID()}@paca.test`
  const owner = await account(db, email)
  const [first, second, third, strangers] = await Promise.all(
    [email, email, email, 'otra@paca.test'].map(one => aRestaurant(db, one)),
  )
  // Returns the series after the update, which may be one that the database has filled in.
  const save = (id: string, changes: string) =>
    rows(
      owner,
      `update locales set ${changes} where id = '${id}' returning config_fiscal ->> 'serie' as serie`,
    )
  const inSeries = (serie: string) =>
    `nif_fiscal = 'B12345674', config_fiscal = config_fiscal || '{"serie": "${serie}"}'`
  // A restaurant of somebody else gets the same tax id first. The saves below must behave as if it
  // were not there.
  await db.withAllRights(query =>
    query(`update locales set nif_fiscal = 'B12345674' where id = '${strangers}'`),
  )
  await save(first, inSeries('001'))
  // The message names the restaurant that has the series and proposes a free one. The next save
  // takes that advice and passes.
  await expect(save(second, inSeries('001'))).rejects.toThrow(
    'La serie 001 ya la usa «Casa Paca» con este NIF. Pon otra, por ejemplo la 002.',
  )
  await save(second, inSeries('002'))
  // its profile shows no series: one is given
  expect(await save(third, `datos_fiscales = '{"nif": "b12345674"}'`)).toEqual([{ serie: '003' }])
  // A later save that leaves the series alone must not collide with the restaurant's own 001.
  await save(first, `telefono = '600'`)
})

test('keys of outside services never come back from the database', async () => {
  const restaurant = await aRestaurant(db, 'luz@example.com')
  const manager = await account(db, 'luz@example.com')
  // Writes config_impresoras anew instead of merging, so a payload without stripe_key really
  // leaves it out. What comes back is the value the database is willing to show.
  const saveCardKey = (payments: object) =>
    rows(
      manager,
      `update locales set config_impresoras = $2::text::jsonb where id = $1::text::uuid
       returning config_impresoras #>> '{integraciones,stripe_key}' as shown`,
      restaurant,
      JSON.stringify({ integraciones: payments }),
    )
  // Reads the true values where they are kept, with all rights. They are ordered by name because
  // the results are compared as lists.
  const kept = () =>
    db.withAllRights(query =>
      query('select name, value from private.secrets where local_id = $1::text::uuid order by name', [
        restaurant,
      ]),
    )
  const cardKey = [{ name: 'stripe_key', value: 'sk_1' }]
  // The key is sent with spaces around it and must be stored without them, while the answer holds
  // nothing but dots.
  const [{ shown }] = await saveCardKey({ stripe_enabled: true, stripe_key: ' sk_1 ' })
  expect(shown).toMatch(/^•+$/)
  expect(await kept()).toEqual(cardKey)
  // the form sends back the dots it was given; another one does not know the key at all
  await saveCardKey({ stripe_key: shown })
  // Dots mixed with readable characters are neither the mask nor a whole key. Storing them would
  // destroy the real one, so the save is refused.
  await expect(saveCardKey({ stripe_key: 'sk_live_••••••1234' })).rejects.toThrow('no está entera')
  // The payload has no stripe_key, yet the stored one survives and the mask is shown again.
  // Leaving a key out does not delete it.
  expect(await saveCardKey({ bank_enabled: true })).toEqual([{ shown }])
  expect(await kept()).toEqual(cardKey)

  const [open] = await rows(nobody, 'select * from get_public_local($1::text::uuid)', restaurant)
  // The public gets the mask as well, and bank_enabled, which has just been saved, is not in its
  // answer.
  expect(open.config_impresoras).toEqual({ integraciones: { stripe_key: shown } })

  // The first call inserts the row and the later ones update it, so both ways of writing have to
  // hide the key.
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
  // A value of dots alone leaves the stored key as it was. The answer is the same mask as for the
  // card key.
  expect(await saveAiKey('••••••••')).toEqual([{ shown }])
  expect(await kept()).toEqual([{ name: 'openrouter_api_key', value: 'ai_1' }, ...cardKey])
  // An empty string is the one way here to delete a key. Afterwards an empty string is shown
  // instead of dots, so a form can tell that no key is set.
  expect(await saveAiKey('')).toEqual([{ shown: '' }])
  expect(await saveCardKey({ stripe_key: '' })).toEqual([{ shown: '' }])
  expect(await kept()).toEqual([])
})

test('a deleted restaurant is gone for its staff and for the public', async () => {
  const restaurant = await aRestaurant(db)
  const manager = await staff(db, restaurant, 'Manager')
  // The row stays and only gets a date of deletion, so the queries below have to leave it out by
  // themselves. The manager's session is older than the deletion and must not help.
  await db.withAllRights(query =>
    query('update public.locales set eliminado_el = now() where id = $1::text::uuid', [restaurant]),
  )
  expect(await rows(manager, 'select id from locales')).toEqual([])
  expect(await rows(nobody, 'select id from get_public_local($1::text::uuid)', restaurant)).toEqual([])
})
