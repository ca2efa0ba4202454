/** Who takes part in which support chat, and what they may leave there. */
import { randomUUID } from 'node:crypto'
import { beforeAll, beforeEach, expect, onTestFinished, test } from 'vitest'
import type { SupportChat } from '../../../domain/support-chat.ts'
import { account, aRestaurant, callFunction, nobody, staff } from '../../../tests/support/callers.ts'
import { db, service, sql, startService } from '../../../tests/support/site.ts'
import soporteIa from '../../functions/soporte-ia.ts'
import { openAi } from '../../outside/ai.ts'
import type { Caller } from '../../server/database/index.ts'

// Drives support chats through `soporteIa` and the database functions as different callers, then
// compares answers, stored rows and refusals. The first two tests share `chat`, which belongs to
// the restaurant `house` and is opened once in `beforeAll`; the later ones make chat ids of their
// own, so its messages do not disturb them. A missing right shows as Postgres error 42501, other
// refusals by their text. Counted tries pile up within a test but not across tests, so a limit is
// reached either by repeating a call or by inserting a full count.
startService({ settings: { OPERATORS: 'operadora@zantivo.test' } })

/**
 * A four-byte head and then zeros: `jpeg(100)` has 104 bytes. That is enough for checks of kind
 * and size, though no viewer could show it.
 */
const jpeg = (bytes: number) => Buffer.concat([Buffer.from('ffd8ffe0', 'hex'), Buffer.alloc(bytes)])
const chat = randomUUID()
let house: string
let rep: string
let callers: Record<string, Caller>

/**
 * `body` is spread last, so a test can replace any field. The id is fresh on each call, which
 * makes every call a new message unless the test passes an id to send the same one again.
 */
const ask = (caller: Caller, body: object, ground = service.ground) =>
  soporteIa(
    { chatId: chat, localId: house, id: randomUUID(), message: '¿Y la impresora?', ...body },
    caller,
    ground,
  )

/**
 * A chat that comes back as null reads as an empty list, so a chat that does not exist and one
 * that is withheld look alike here.
 */
const read = async (caller: Caller, id = chat) =>
  (await callFunction<SupportChat | null>(db, caller, 'soporte_get_chat', { p_chat_id: id }))?.mensajes ?? []

/**
 * Turns a refusal into false so that rights can be listed. Only 42501 counts as one: any other
 * error is thrown again, or a broken call would pass for a missing right.
 */
const isDone = (work: Promise<unknown>) =>
  work.then(
    () => true,
    error => {
      if (error.code !== '42501') throw error
      return false
    },
  )

beforeAll(async () => {
  house = await aRestaurant(db, 'duena@paca.test')
  const other = await aRestaurant(db, 'otro@bar.test')
  // The insert runs inside the `with`, and the outer select picks Berta's id from the rows it
  // returned. The addresses matter: the accounts made below for Berta and Carlos use the same
  // ones.
  const [{ id }] = await sql<{
    id: string
  }>(`with reps as (insert into comerciales (nombre, email, activo, fecha_baja) values
      ('Berta', 'berta@zantivo.test', true, null), ('Carlos', 'carlos@zantivo.test', true, null),
      ('Dora', 'dora@zantivo.test', false, now()) returning *)
    select id::text from reps where nombre = 'Berta'`)
  rep = id
  // This sale ties Berta to `house`. Carlos is just as active but has no sale here, which is why
  // he can stand for another rep.
  await sql(
    `insert into comercial_ventas (local_id, comercial_id, plan_vendido, precio_mensual)
     values ($1::text::uuid, $2::text::uuid, 'Básico', 39)`,
    house,
    rep,
  )
  callers = {
    'its owner': await account(db, 'duena@paca.test'),
    'a manager with a PIN': await staff(db, house, 'Manager'),
    'its rep': await account(db, 'berta@zantivo.test'),
    'an operator': await account(db, 'operadora@zantivo.test'),
    'a waiter': await staff(db, house, 'Camarero'),
    'the owner of another restaurant': await account(db, 'otro@bar.test'),
    'a manager of another restaurant': await staff(db, other, 'Manager'),
    'another rep': await account(db, 'carlos@zantivo.test'),
    'a stranger who knows its id': nobody,
  }
  // The owner writes first, so the chat exists as the restaurant's before anybody else tries its
  // id.
  await ask(callers['its owner'], {})
})
// strangers without an address share their tries
beforeEach(() => sql('delete from private.tries'))

test('a restaurant’s chat is for those who manage the restaurant, as a visitor’s is for who knows its id', async () => {
  const photo = jpeg(100).toString('base64')
  const rights: Record<string, string> = {}
  for (const [who, caller] of Object.entries(callers)) {
    // `select from` without columns is valid in Postgres: the rows are empty and only their number
    // counts. Signed-in callers without rights must get no rows rather than an error, since an
    // exception here would end the test.
    const rows = await db.as(caller, query =>
      caller.role === 'anon' ? Promise.resolve([]) : query('select from soporte_mensajes'),
    )
    // Each entry is either the name of a right or a falsy value, which the filter drops. Reading
    // needs both ways in, the function and the table, so a caller for whom only one of them works
    // is not listed as reading.
    const does = [
      (await read(caller)).length && rows.length && 'reads',
      (await isDone(ask(caller, {}))) && 'writes',
      (await isDone(ask(caller, { requestHuman: true, ticketTipo: 'duda' }))) && 'calls a person',
      (await isDone(
        callFunction(db, caller, 'client_send_image_message', {
          p_chat_id: chat,
          p_local_id: house,
          p_id: randomUUID(),
          p_foto: photo,
        }),
      )) && 'sends photos',
      // as a visitor's, it would be open to anybody
      (await isDone(ask(caller, { localId: null }))) && 'takes it over',
    ]
    rights[who] = does.filter(Boolean).join(', ')
  }
  // Taking over is left out even here: the owner too is refused when sending the restaurant's chat
  // with `localId: null`.
  const all = 'reads, writes, calls a person, sends photos'
  expect(rights).toEqual({
    'its owner': all,
    'a manager with a PIN': all,
    'its rep': all,
    'an operator': all,
    'a waiter': '',
    'the owner of another restaurant': '',
    'a manager of another restaurant': '',
    'another rep': '',
    'a stranger who knows its id': '',
  })

  // In a visitor's chat the id alone gives the right to read. An unknown id gives an empty list,
  // and the table stays shut to the same caller whom the function has just answered.
  const visitors = randomUUID()
  await ask(nobody, { chatId: visitors, localId: null, message: '¿Cuánto cuesta?' })
  expect((await read(nobody, visitors)).map(({ autor }) => autor)).toEqual(['cliente', 'ia'])
  expect(await read(nobody, randomUUID())).toEqual([])
  await expect(db.as(nobody, query => query('select from soporte_chats'))).rejects.toMatchObject({
    code: '42501',
  })
})

test('a rep answers in the own restaurants’ chats by name, until on leave', async () => {
  // The rep's id is an argument apart from the caller, so the test can let one rep write under the
  // id of another.
  const send = (caller: Caller, p_comercial_id: string) =>
    callFunction(db, caller, 'comercial_send_message', {
      p_chat_id: chat,
      p_contenido: 'Voy',
      p_comercial_id,
    })
  await send(callers['its rep'], rep)
  expect((await read(callers['its owner'])).at(-1)).toMatchObject({
    autor: 'humano',
    contenido: '[COMERCIAL:Berta] Voy',
  })
  const [{ id: carlos }] = await sql<{ id: string }>(
    `select id::text from comerciales where nombre = 'Carlos'`,
  )
  // Two different refusals: under his own id Carlos has no part in this restaurant, and under
  // Berta's id he is not the rep he names.
  await expect(send(callers['another rep'], carlos)).rejects.toMatchObject({ code: '42501' })
  await expect(send(callers['another rep'], rep)).rejects.toMatchObject({ code: '42501' })
  await sql(`update comerciales set activo = false, fecha_baja = now() where nombre = 'Berta'`)
  // Runs even if an expectation below fails, so Berta is not left on leave for the tests that
  // follow.
  onTestFinished(async () => {
    await sql(`update comerciales set activo = true, fecha_baja = null where nombre = 'Berta'`)
  })
  await expect(send(callers['its rep'], rep)).rejects.toMatchObject({ code: '42501' })
  expect(await read(callers['its rep'])).toEqual([])
})

test('a question whose answer was lost is sent again: both are there once', async () => {
  const sent = { chatId: randomUUID(), localId: null, id: randomUUID(), message: '¿Cómo abro la caja?' }
  // Two sends at the same moment and a third afterwards carry one message id. All three must get
  // the same answer, and two messages remain, the question and its answer, instead of six.
  const [first, meanwhile] = await Promise.all([ask(nobody, sent), ask(nobody, sent)])
  expect(first.message).toContain('La caja se abre con su cambio')
  expect([meanwhile, await ask(nobody, sent)]).toEqual([first, first])
  expect(await read(nobody, sent.chatId)).toHaveLength(2)
})

test('no message makes further chats, and the assistant thinks no more often than the service pays for', async () => {
  const caller = { ...nobody, address: '10.0.0.9' }
  const sent = { chatId: randomUUID(), localId: null, id: randomUUID() }
  await ask(caller, sent)
  const elsewhere = randomUUID()
  // A message id belongs to one chat. Reusing it with another chat id is refused for text and for
  // photos, and the check after both makes sure that neither attempt left an empty chat behind.
  await expect(ask(caller, { ...sent, chatId: elsewhere })).rejects.toThrow('ya está en otra conversación')
  const photo = { p_chat_id: elsewhere, p_local_id: null, p_id: sent.id, p_foto: '' }
  await expect(callFunction(db, caller, 'client_send_image_message', photo)).rejects.toThrow(
    'ya está en otra',
  )
  expect(await sql('select from soporte_chats where id = $1::text::uuid', elsewhere)).toEqual([])

  // the same question again and again, before its answer is there
  await sql('delete from soporte_mensajes where responde_a = $1::text::uuid', sent.id)
  // Asks the database directly whether the assistant should think, without running it. Both ids
  // are those of the stored question, so this is a repeat whose answer is not there yet.
  const thinks = () =>
    db.as(caller, async query => {
      const [{ piensa }] = await query<{ piensa: boolean }>(
        `select (access.ask_support($1::text::uuid, null, $2::text::uuid, 'x') ->> 'piensa')::boolean as piensa`,
        [sent.chatId, sent.id],
      )
      return piensa
    })
  expect(await thinks()).toBe(true)
  // The count is kept under the caller's address, so `who` has to equal the address above. With it
  // in place the same question no longer gets a yes.
  await sql(`insert into private.tries (what, who, units) values ('soporte ia', '10.0.0.9', 300)`)
  expect(await thinks()).toBe(false)
})

test('a person takes over: the ticket keeps its number, and the assistant is silent from then on', async () => {
  const mine = { chatId: randomUUID(), localId: null }
  const stateOf = async () =>
    (await sql('select estado, prioridad from soporte_chats where id = $1::text::uuid', mine.chatId))[0]
  const { numero_ticket } = await ask(nobody, { ...mine, requestHuman: true, ticketTipo: 'averia' })
  expect(numero_ticket).toBeGreaterThan(0)
  // Asking for a person a second time gives back the first ticket's number, not a new one.
  expect((await ask(nobody, { ...mine, requestHuman: true, ticketTipo: 'averia' })).numero_ticket).toBe(
    numero_ticket,
  )
  expect(await stateOf()).toEqual({ estado: 'pendiente_humano', prioridad: 1 })
  const operator = callers['an operator']
  await callFunction(db, operator, 'superadmin_send_message', { p_chat_id: mine.chatId, p_contenido: 'Hola' })
  await callFunction(db, operator, 'superadmin_resolve_chat', { p_chat_id: mine.chatId })
  expect(await stateOf()).toMatchObject({ estado: 'resuelto' })
  // A plain message after the chat was resolved brings no assistant's text, only the old ticket
  // number, and puts the chat back among those waiting for a person.
  expect(await ask(nobody, mine)).toEqual({ chatId: mine.chatId, numero_ticket })
  expect(await stateOf()).toMatchObject({ estado: 'pendiente_humano' })
})

test('without a key and without the demo a person is called at once', async () => {
  // Only `ai` is replaced in the ground passed to `ask`, so the chat still goes to the same
  // database.
  const ai = openAi(
    { ai: { url: 'http://127.0.0.1:1', model: 'x', key: null }, siteUrl: service.url, trialPrinters: false },
    db,
  )
  const answer = await ask(nobody, { chatId: randomUUID(), localId: null }, { ...service.ground, ai })
  expect(answer).toMatchObject({ numero_ticket: expect.any(Number) })
  expect(answer.message).toBeUndefined()
})

test('photos are small JPEGs under addresses of their own, and go with their chat', async () => {
  const visitors = randomUUID()
  const send = (content: Buffer | string, address = '10.0.0.1') =>
    callFunction(db, { ...nobody, address }, 'client_send_image_message', {
      p_chat_id: visitors,
      p_local_id: null,
      p_id: randomUUID(),
      p_foto: content.toString('base64'),
    })
  await expect(send(Buffer.from('<svg onload="steal()"/>'))).rejects.toThrow('Solo se permiten imágenes')
  await expect(send(jpeg(200_000))).rejects.toThrow('supera')
  // Five small photos pass from one address and the sixth is refused. Another address has its own
  // count, even in the same chat.
  for (let count = 0; count < 5; count++) await send(jpeg(100))
  await expect(send(jpeg(100))).rejects.toThrow('Has enviado mucho')
  await send(jpeg(100), '10.0.0.2')

  const [{ adjunto_url }] = await sql<{ adjunto_url: string }>(
    'select adjunto_url from soporte_mensajes where chat_id = $1::text::uuid',
    visitors,
  )
  // Whoever knows a visitor's chat id may read the chat, so a photo's address must not give that
  // id away.
  expect(adjunto_url).not.toContain(visitors)
  const shown = () => fetch(service.url + adjunto_url)
  expect((await shown()).headers.get('content-type')).toBe('image/jpeg')
  // Sets the chat's last change 91 days back instead of waiting; the tidying then removes the
  // chat's photo too, and its address answers 404.
  await sql(
    `update soporte_chats set actualizado_el = now() - interval '91 days' where id = $1::text::uuid`,
    visitors,
  )
  await sql('select private.tidy_support()')
  expect((await shown()).status).toBe(404)
})

test('however much other visitors write, each place still has two messages', async () => {
  await sql(`insert into private.tries (what, who, units) values
    ('soporte', 'visitantes', 2000), ('soporte ia', 'visitantes', 2000)`)
  // Each call opens a new chat, so only the address links a visitor's messages. The result is true
  // only if the assistant wrote something, not merely if the question was stored.
  const visitor = (address: string) =>
    ask({ ...nobody, address }, { chatId: randomUUID(), localId: null }).then(answer =>
      Boolean(answer.message),
    )
  // The counts shared by all visitors are already filled above, yet both addresses get two
  // answers, and only their third message is refused.
  for (const address of ['10.0.1.1', '10.0.1.2']) {
    // the assistant answers both
    expect([await visitor(address), await visitor(address)]).toEqual([true, true])
    await expect(visitor(address)).rejects.toThrow('Has enviado mucho')
  }
})
