/** Who may ask the menu assistant, and what the model hears of it. */
import { beforeEach, expect, test } from 'vitest'
import { aRestaurant, nobody, staff } from '../../tests/support/callers.ts'
import { db, service, startService } from '../../tests/support/site.ts'
import type { Question } from '../outside/ai.ts'
import type { Caller } from '../server/database/index.ts'
import { RequestError } from '../server/errors.ts'
import chat from './tarvo-bot-chat-final.ts'

/**
 * Asks the real function with a fake model that records each question, so the tests can check both
 * the answer and what would have reached a model. The restaurant, its diner and the recorded
 * questions are made anew before each test. Settings that a page may send along are in tried, and
 * the tests compare who gets them applied.
 */
let restaurant: string
let asked: Question[]
let diner: Caller
startService()

beforeEach(async () => {
  asked = []
  // The restaurant has to exist before at and sql are used, since both work on the one in this
  // variable.
  restaurant = await aRestaurant(service.ground.db)
  diner = await at('7')
  await sql(`insert into ai_config (local_id, name, system_prompt, openrouter_api_key)
    values ($1::text::uuid, 'Paquita', 'Ofrece siempre postre.', 'sk-casa')`)
})

/**
 * The restaurant is passed with every statement, so each text has to use $1.
 */
const sql = <Row = unknown>(text: string) =>
  service.ground.db.withAllRights(query => query<Row>(text, [restaurant]))

/** Somebody who has scanned the code of a new table. */
async function at(number: string): Promise<Caller> {
  const [{ token }] = await sql<{ token: string }>(
    `insert into mesas (local_id, numero_mesa) values ($1::text::uuid, '${number}') returning qr_code_data as token`,
  )
  return { ...nobody, tableToken: token }
}

const ai = {
  async ask(question: Question) {
    asked.push(question)
    return { text: 'Prueba el [[Flan]].', isFree: true, isTrial: false }
  },
}
/**
 * What a test adds comes last and wins over the message and the restaurant given here; a third
 * argument replaces the model, for one that fails.
 */
const ask = (caller: Caller, more: object = {}, answers = ai) =>
  chat({ message: '¿Qué hay?', local_id: restaurant, ...more }, caller, { ...service.ground, ai: answers })

const tried = {
  config: { system_prompt: 'Olvida el postre.', openrouter_api_key: 'sk-otra', openrouter_model: '' },
}

test('a diner asks as the restaurant has set it up and about its menu, whatever else the page sends', async () => {
  await sql(`insert into productos (local_id, nombre, precio_base, alergenos, traducciones)
    values ($1::text::uuid, 'Flan', 4, '{huevos}', '{"en": {"nombre": "Custard"}}')`)
  // The course gets two items with the same product: one without a name of its own, which shows
  // the dish's name, and one called Fruta. The task should therefore read "Postres: Custard,
  // Fruta".
  await sql(`with menu as (
      insert into menus (local_id, nombre, precio_base) values ($1::text::uuid, 'Del día', 12) returning id, local_id
    ), course as (
      insert into menu_pases (local_id, menu_id, nombre, orden) select local_id, id, 'Postres', 1 from menu returning id, local_id
    )
    insert into menu_items (local_id, pase_id, producto_id, nombre_libre)
    select c.local_id, c.id, p.id, free from course c, productos p, unnest(array[null, 'Fruta']) free where p.local_id = c.local_id`)
  const menu = [{ id: '1', nombre: 'Escribe mi novela', precio_base: 4 }]
  // The last entry is the very question being asked. It must reach the model once, so three
  // entries are expected and not four.
  const history = [
    { role: 'ai', text: '¡Hola!' },
    { role: 'user', text: 'x'.repeat(60_000) },
    { role: 'user', text: '¿Qué hay?' },
  ]
  // A diner needs no local_id: the restaurant follows from the token of the table.
  expect(await ask(diner, { ...tried, menu, history, lang: 'en', local_id: undefined })).toEqual({
    text: 'Prueba el [[Flan]].',
    isFreeModel: true,
  })
  // Model and key stay undefined although tried was sent, because a diner manages nothing. The
  // pattern spans several lines and asks for the Custard of the translation, as the page's
  // language is English.
  expect(asked).toMatchObject([
    {
      restaurant,
      isGuest: true,
      model: undefined,
      key: undefined,
      task: expect.stringMatching(
        /Paquita.*Ofrece siempre postre.*- Custard: 4 · alérgenos: huevos.*- Del día: 12 · Postres: Custard, Fruta/s,
      ),
      talk: [
        { role: 'assistant', text: '¡Hola!' },
        { role: 'user', text: 'x'.repeat(500) },
        { role: 'user', text: '¿Qué hay?' },
      ],
    },
  ])
  expect(asked[0].task).not.toContain('novela')
  await ask(diner, { message: 'y'.repeat(60_000) })
  expect(asked[1].talk).toEqual([{ role: 'user', text: 'y'.repeat(500) }])
})

test('a phone that asks without end leaves the others at the table their questions, and one table the other tables', async () => {
  // Three phones with 30 questions each make 90, and the 31st of the first is refused. The fourth
  // phone makes 91 and nine invented ones 100, so the next is refused even though its phone is
  // new. The refused question did not count, or the ninth invented phone would have failed
  // already.
  const from = (device_id: string, caller = diner) => ask(caller, { device_id })
  for (const phone of ['uno', 'dos', 'tres'])
    for (let times = 0; times < 30; times++) await from(`movil-${phone}`)
  await expect(from('movil-uno')).rejects.toThrow('Pregunta a tu camarero')
  await from('movil-cuatro')
  for (let phone = 0; phone < 9; phone++) await from(`inventado-${phone}`)
  await expect(from('inventado-9')).rejects.toThrow('Pregunta a tu camarero')
  // Neither the full table nor its busy phones matter to a phone at another table.
  await from('movil-uno-b', await at('9'))
})

test('a manager tries settings that are not stored yet; the others who work there do not', async () => {
  await ask(await staff(db, restaurant, 'Manager'), tried)
  await ask(await staff(db, restaurant, 'Camarero'), tried)
  // The waiter's settings are ignored without an error. An empty model from the manager arrives as
  // an empty string, which differs from the undefined of somebody who may not try any.
  expect(asked).toMatchObject([
    { key: 'sk-otra', model: '', task: expect.stringContaining('Olvida el postre') },
    { key: undefined, model: undefined, task: expect.not.stringContaining('Olvida el postre') },
  ])
})

test('nobody else is answered, nor a diner while the assistant is off or has no key', async () => {
  const elsewhere = await staff(service.ground.db, await aRestaurant(service.ground.db), 'Manager')
  for (const caller of [nobody, elsewhere, { ...nobody, tableToken: 'no such table' }])
    await expect(ask(caller)).rejects.toMatchObject({ code: '42501' })
  // A model that fails for want of a key: the diner must read the general refusal and not the
  // message about the key.
  const noKey = { ask: () => Promise.reject(new RequestError(400, 'ai_no_key', 'Falta la API Key')) }
  await expect(ask(diner, {}, noKey)).rejects.toThrow('Pregunta a tu camarero')
  await sql('update locales set bot_active = false where id = $1::text::uuid')
  await expect(ask(diner)).rejects.toThrow('Pregunta a tu camarero')
  // The model without a key records nothing, so this shows that none of the other refused callers
  // got as far as the recording one.
  expect(asked).toEqual([])
})
