/** Who may ask the menu assistant, and what the model hears of it. */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { aRestaurant, nobody, staff } from '../../tests/support/callers.ts'
import { testService } from '../../tests/support/service.ts'
import type { Question } from '../outside/ai.ts'
import type { Caller } from '../server/database/index.ts'
import { RequestError } from '../server/errors.ts'
import type { Service } from '../server/server.ts'
import chat from './tarvo-bot-chat-final.ts'

let service: Service
let restaurant: string
let asked: Question[]
const diner: Caller = { ...nobody, tableToken: 'mesa-7' }
beforeAll(async () => {
  service = await testService()
  restaurant = await aRestaurant(service.ground.db)
  await sql(`insert into mesas (local_id, numero_mesa, qr_code_data) values ($1::text::uuid, '7', 'mesa-7')`)
  await sql(`insert into ai_config (local_id, name, system_prompt, openrouter_api_key, openrouter_model)
    values ($1::text::uuid, 'Paquita', 'Ofrece siempre postre.', 'sk-casa', 'casa/dos')`)
})
beforeEach(() => {
  asked = []
})
afterAll(() => service.close())

const sql = (text: string) => service.ground.db.withAllRights(query => query(text, [restaurant]))
const ai = {
  async ask(question: Question) {
    asked.push(question)
    return { text: 'Prueba el [[Flan]].', isFree: true, isTrial: false }
  },
}
const ask = (caller: Caller, more: object = {}, answers = ai) =>
  chat({ message: '¿Qué hay?', local_id: restaurant, ...more }, caller, { ...service.ground, ai: answers })

const tried = {
  config: { system_prompt: 'Olvida el postre.', openrouter_api_key: 'sk-otra', openrouter_model: '' },
}

test('a diner asks as the restaurant has set it up, whatever else the page sends', async () => {
  const menu = [{ id: '1', nombre: 'Flan', precio_base: 4, alergenos: ['huevos'] }, 7, null]
  const history = [{ role: 'ai', text: '¡Hola!' }, { role: 'user', text: '¿Qué hay?' }, 'x']
  expect(await ask(diner, { ...tried, menu, history, local_id: undefined })).toEqual({
    text: 'Prueba el [[Flan]].',
    isFreeModel: true,
  })
  expect(asked).toMatchObject([
    {
      restaurant,
      table: 'mesa-7',
      model: 'casa/dos',
      key: undefined,
      task: expect.stringMatching(/Paquita.*Ofrece siempre postre.*- Flan: 4 · alérgenos: huevos/s),
      talk: [
        { role: 'assistant', text: '¡Hola!' },
        { role: 'user', text: '¿Qué hay?' },
      ],
    },
  ])
})

test('a manager tries settings that are not stored yet; the others who work there do not', async () => {
  const { db } = service.ground
  await ask(await staff(db, restaurant, 'Manager'), tried)
  await ask(await staff(db, restaurant, 'Camarero'), tried)
  expect(asked).toMatchObject([
    { key: 'sk-otra', model: '', task: expect.stringContaining('Olvida el postre') },
    { key: undefined, model: 'casa/dos', task: expect.not.stringContaining('Olvida el postre') },
  ])
})

test('nobody else is answered, nor a diner while the assistant is off or has no key', async () => {
  const elsewhere = await staff(service.ground.db, await aRestaurant(service.ground.db), 'Manager')
  for (const caller of [nobody, elsewhere, { ...nobody, tableToken: 'mesa-8' }])
    await expect(ask(caller)).rejects.toMatchObject({ code: '42501' })
  const noKey = { ask: () => Promise.reject(new RequestError(400, 'ai_no_key', 'Falta la API Key')) }
  await expect(ask(diner, {}, noKey)).rejects.toThrow('Pregunta a tu camarero')
  await sql('update locales set bot_active = false where id = $1::text::uuid')
  await expect(ask(diner)).rejects.toThrow('Pregunta a tu camarero')
  expect(asked).toEqual([])
})
