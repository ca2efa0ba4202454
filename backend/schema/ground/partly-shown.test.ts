/** Who reads how to reach a customer, a table's code and the orders of past days, on each road by which rows get out. */
import { beforeAll, expect, test } from 'vitest'
import { WebSocket } from 'ws'
import { openChannels } from '../../../apps/shared/backend/channel.ts'
import { account, aRestaurant, staff } from '../../../tests/support/callers.ts'
import { db, service, sql, startService } from '../../../tests/support/site.ts'
import type { Caller } from '../../server/database/index.ts'

// Has to be in place before channelOf opens a channel.
Object.assign(globalThis, { WebSocket })

/** Words of the data that tell what was read. */
const secrets = {
  contact: ['600111222', 'ana@casa.test', 'Calle Mayor 3', 'pago-de-ana'],
  code: ['codigo-de-la-mesa'],
  past: ['Cena de otro mes'],
  phone: ['movil-de-ana'],
  gift: ['RG-7K3M-Q9XD'],
}
/**
 * These values are repeated in secrets.contact, and told searches for them there. Change one
 * without the other and a leak goes unnoticed.
 */
const contact = {
  telefono: '600111222',
  email: 'ana@casa.test',
  direccion: 'Calle Mayor 3',
  stripe_session_id: 'pago-de-ana',
}

let delivery: string
let table: string
/**
 * Filled in the order cook, waiter, rider, till, owner. Object.values gives them back in that
 * order, which is also the order of the expected columns in the table below.
 */
const callers: Record<string, Caller> = {}

const tokenOf = ({ role, claims }: Caller) => service.ground.tokens.sign(role as 'staff', claims)

startService()

// Runs once, so all roads read the same rows, and what one road changes is still there for the
// next. The changes they make leave the searched words alone.
beforeAll(async () => {
  const here = await aRestaurant(db, 'duena@casa.test')
  const bag = JSON.stringify({ nombre: 'Ana', comensales: 2, ...contact })
  ;[{ id: table }] = await sql(
    `insert into mesas (local_id, numero_mesa, qr_code_data) values ('${here}', '7', 'codigo-de-la-mesa') returning id::text`,
  )
  ;[{ id: delivery }] = await sql(
    `insert into comandas (local_id, tipo, datos_cliente, items) values
       ('${here}', 'Domicilio', '${bag}', '[{"nombre": "Sopa", "cantidad": 1}]') returning id::text`,
  )
  // A second order with the same contact, this time at a table, so that reading contacts of
  // deliveries can be told apart from reading those of all orders.
  await sql(
    `insert into comandas (local_id, mesa_id, datos_cliente) values ('${here}', '${table}', '${bag}')`,
  )
  // Forty days old and paid. Its note is the only word that gives it away, so finding the note
  // means that an order of past days was read.
  await sql(
    `insert into comandas (local_id, mesa_id, estado, pagado, creado_el, pagado_el, notas_pedido)
     values ('${here}', '${table}', 'pagada', true, now() - interval '40 days', now() - interval '40 days', 'Cena de otro mes')`,
  )
  // One payment of today carries the contact and one of forty days ago carries the past marker, so
  // the two limits are tested separately on this table too.
  await sql(
    `insert into pagos (local_id, tipo_pago, metodo_pago, importe, datos_cliente, creado_el) values
       ('${here}', 'otro', 'Efectivo', 9, '${bag}', now()),
       ('${here}', 'otro', 'Efectivo', 9, '{"nota": "Cena de otro mes"}', now() - interval '40 days')`,
  )
  await sql(`update locales set nif_fiscal = 'B12345678'`)
  // The code of the gift card is the name of the sold item, so it can come out wherever the items
  // of a payment are shown.
  await sql(
    `select private.register_payment(jsonb_populate_record(null::pagos, '{"local_id": "${here}", "importe": 9,
       "tipo_pago": "giftcard", "metodo_pago": "Efectivo", "items": [{"nombre": "RG-7K3M-Q9XD", "precio_unitario": 9}]}'), '{}')`,
  )
  // The sitting is looked up in mesa_sesiones. With no sitting there the insert would store no
  // diner, and the missing phone would prove nothing.
  await sql(
    `insert into comensales (local_id, sesion_id, nombre, device_id)
     select local_id, id, 'Ana', 'movil-de-ana' from mesa_sesiones where local_id = '${here}'`,
  )
  for (const role of ['Cocina', 'Camarero', 'Repartidor', 'Cajero'])
    callers[role] = await staff(db, here, role)
  callers.owner = await account(db, 'duena@casa.test')
})

/**
 * One word is enough for a kind: 'Calle Mayor 3' alone gives ['contact']. Kinds come in the order
 * of secrets, so the expected lists must keep that order as well.
 */
const told = (text: string) =>
  Object.entries(secrets).flatMap(([kind, words]) => (words.some(word => text.includes(word)) ? [kind] : []))

/**
 * The status is not looked at: a refusal is text without secrets and counts as nothing read. The
 * prefer header makes a PATCH send back the changed row, which is what the road of changes that
 * read back relies on.
 */
async function ask(caller: Caller, path: string, method = 'GET', body?: object) {
  const answer = await fetch(`${service.url}/rest/${path}`, {
    method,
    headers: {
      authorization: `Bearer ${await tokenOf(caller)}`,
      'content-type': 'application/json',
      prefer: 'return=representation',
    },
    body: body && JSON.stringify(body),
  })
  return answer.text()
}

/** Rows that a filter finds tell as much as their columns. */
const found = async (caller: Caller, path: string, kind: string) =>
  (await ask(caller, path)).includes('"id"') ? [kind] : []

const channelOf = (caller: Caller) =>
  openChannels({
    settings: { backendUrl: service.url, backendAnonKey: service.ground.tokens.anonKey },
    auth: { accessToken: () => tokenOf(caller), renew: async () => ({ data: null, error: null }) },
  }).channel('changes')

/**
 * Each road returns the kinds of secret that the caller got by it. The keys are looked up by the
 * names in the table of cases, so both have to be renamed together.
 */
const roads: Record<string, (caller: Caller) => Promise<string[]>> = {
  'orders, payments, tables, diners': async caller => {
    const tables = ['comandas', 'pagos', 'tickets_fiscales', 'mesas', 'comensales']
    return told((await Promise.all(tables.map(rows => ask(caller, `${rows}?select=*`)))).join())
  },
  'a value inside a column': async caller =>
    told(await ask(caller, 'comandas?select=datos_cliente->>telefono,datos_cliente->direccion')),
  'filter by contact': caller =>
    found(caller, 'comandas?select=id&or=(datos_cliente->>telefono.like.600*,id.is.null)', 'contact'),
  'filter by code': caller => found(caller, 'mesas?select=id&qr_code_data=like.codigo*', 'code'),
  'embedded rows': async caller =>
    told(
      (await ask(caller, 'comandas?select=id,mesas(*)')) + (await ask(caller, 'mesas?select=id,comandas(*)')),
    ),
  'a change that reads back': async caller =>
    told(
      (await ask(caller, `comandas?id=eq.${delivery}`, 'PATCH', { urgente: true })) +
        (await ask(caller, `mesas?id=eq.${table}`, 'PATCH', { pax: 2 })),
    ),
  'functions that answer with rows': async caller => {
    // The state is the same before and after, so that one caller does not move the order on for
    // the next.
    const step = { p_comanda_id: delivery, p_desde: 'en_cocina', p_hasta: 'en_cocina' }
    const seat = { p_mesa_id: table, p_local_id: (await sql('select id::text from locales'))[0].id }
    return told(
      (await ask(caller, 'rpc/rpc_pasar_pedido', 'POST', step)) +
        (await ask(caller, 'rpc/rpc_abrir_mesa', 'POST', seat)) +
        (await ask(caller, 'rpc/rpc_cuenta_mesa', 'POST', { p_mesa_id: table })),
    )
  },
  'live changes': async caller => {
    const heard: string[] = []
    const changes = channelOf(caller)
    // The function given to a Promise runs at once, so both listeners are registered before the
    // channel is joined. The change of the table is made last, and its arrival shows that the
    // orders' changes have had their turn.
    const last = new Promise<void>(resolve => {
      const hear = (change: { new: object }) => {
        heard.push(JSON.stringify(change))
        if ('numero_mesa' in change.new) resolve()
      }
      changes.onChange({ table: 'comandas' }, hear).onChange({ table: 'mesas' }, hear)
    })
    // Changes made before the subscription stands could be missed, and silence would then look
    // like a limit that works.
    await new Promise<void>(resolve => changes.join(status => status === 'SUBSCRIBED' && resolve()))
    // Touches the old order as well, so that live changes are tested for past days too.
    await sql(`update comandas set urgente = not urgente`)
    await sql(`update mesas set pax = 3 where id = '${table}'`)
    // riders hear of no tables
    await Promise.race([last, new Promise(resolve => setTimeout(resolve, 500))])
    changes.leave()
    return told(heard.join())
  },
}

/** Cooks, waiters, riders, tills, the owner. */
test.each<[string, string[], string[], string[], string[], string[]]>([
  [
    'orders, payments, tables, diners',
    [],
    [],
    ['contact'],
    ['contact', 'past', 'gift'],
    ['contact', 'code', 'past', 'gift'],
  ],
  ['a value inside a column', [], [], ['contact'], ['contact'], ['contact']],
  ['filter by contact', [], [], ['contact'], ['contact'], ['contact']],
  ['filter by code', [], [], [], [], ['code']],
  ['embedded rows', [], [], [], ['contact', 'past'], ['contact', 'code', 'past']],
  ['a change that reads back', [], [], [], [], ['code']],
  ['functions that answer with rows', [], [], [], ['contact'], ['contact']],
  ['live changes', [], [], ['contact'], ['contact', 'past'], ['contact', 'code', 'past']],
])('%s', async (road, ...expected) => {
  // The callers go one after another, as some roads write to the rows that others listen to.
  const read: string[][] = []
  for (const caller of Object.values(callers)) read.push(await roads[road](caller))
  expect(read).toEqual(expected)
})

// The waiter may follow tables but not read the code. If such a filter were accepted, a change
// that arrives would confirm a guessed code.
test('nobody finds out a code by following changes of the table that has it', async () => {
  const changes = channelOf(callers.Camarero).onChange(
    { table: 'mesas', filter: 'qr_code_data=eq.codigo-de-la-mesa' },
    () => {},
  )
  // A promise keeps the first value it gets, so ERROR has to be the first status that the channel
  // reports.
  expect(await new Promise(resolve => changes.join(resolve))).toBe('ERROR')
  changes.leave()
})
