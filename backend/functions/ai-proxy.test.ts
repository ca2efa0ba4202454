/** Who asks the restaurant's AI model for the kitchen, and what comes back. */
import { beforeAll, expect, test } from 'vitest'
import { countryOf } from '../../domain/countries.ts'
import {
  componentQuestion,
  priceQuestion,
  readComponent,
  readPrice,
  readRecipe,
  readReview,
  readWaste,
  recipeQuestion,
  reviewQuestion,
  wasteQuestion,
} from '../../domain/recipe-assistant.ts'
import { account, aRestaurant, nobody, staff } from '../../tests/support/callers.ts'
import { db, service, startService } from '../../tests/support/site.ts'
import type { Ai, Question } from '../outside/ai.ts'
import type { Caller } from '../server/database/index.ts'
import { RequestError } from '../server/errors.ts'
import aiProxy from './ai-proxy.ts'

startService()

let restaurant: string
let cook: Caller
// The same owner gets two restaurants on purpose, so a question from the owner that names neither
// is ambiguous. The cook works in the first one only and may leave it out.
beforeAll(async () => {
  restaurant = await aRestaurant(db, 'paca@example.com')
  await aRestaurant(db, 'paca@example.com')
  cook = await staff(db, restaurant, 'Cocina')
})

const ask = (
  prompt: string,
  caller = cook,
  ai: Ai = service.ground.ai,
  at: { local_id?: string } = { local_id: restaurant },
) => aiProxy({ prompt, max_tokens: 800, temperature: 0.3, ...at }, caller, { ...service.ground, ai })

// The fake model records each question it gets, which lets the test check both the answers and
// what was passed on.
test('the kitchen and its managers ask', async () => {
  const asked: Question[] = []
  const ai = {
    async ask(question: Question) {
      asked.push(question)
      return { text: 'Sí', isFree: false, isTrial: false }
    },
  }
  const owner = await account(db, 'paca@example.com')
  for (const caller of [cook, owner])
    expect(await ask('¿Sal?', caller, ai)).toEqual({ text: 'Sí', prueba: false })
  // The cook belongs to one restaurant, so it is found without being named.
  expect(await ask('¿Sal?', cook, ai, {})).toMatchObject({ text: 'Sí' })
  // Two callers in the loop and the cook once more make 3 questions.
  expect(asked).toHaveLength(3)
  // The temperature of 0.3 arrives as a creativity of 30 and max_tokens as longest. The restaurant
  // is there too for the question that did not name it.
  for (const question of asked) expect(question).toMatchObject({ restaurant, creativity: 30, longest: 800 })

  const waiter = await staff(db, restaurant, 'Camarero')
  // A manager, but of another restaurant: the role alone gives no right to ask here.
  const stranger = await staff(db, await aRestaurant(db), 'Manager')
  for (const caller of [waiter, stranger, nobody])
    await expect(ask('¿Sal?', caller, ai)).rejects.toMatchObject({ code: '42501' })
  // which of the two would pay?
  await expect(ask('¿Sal?', owner, ai, {})).rejects.toMatchObject({ code: '42501' })
})

// The promise resolves with an error text instead of rejecting, unlike the missing permission
// above, which does reject.
test('why there is no answer is told as one', async () => {
  const ai = { ask: () => Promise.reject(new RequestError(400, 'ai_no_key', 'Falta la API Key.')) }
  expect(await ask('¿Sal?', cook, ai)).toEqual({ error: 'Falta la API Key.' })
})

test('the stand-in answers each question in its form', async () => {
  const answer = async (question: string) => {
    // Without a model of its own, ask uses the one of the running service, and prueba tells that
    // the answer came from the trial.
    const given = await ask(question)
    expect(given).toMatchObject({ prueba: true })
    // An answer holds either a text or an error, so the check narrows the type before the text is
    // read.
    return 'text' in given ? given.text : ''
  }
  const dish = { nombre: 'Pulpo', precio_base: 19.5 }
  // The same figures go into the question and into readPrice, which needs them to read the answer.
  const known = {
    dish,
    cost: 6,
    labour: 1,
    perMinute: 0.135,
    minutes: 12,
    servings: 1,
    others: [],
    competitors: '',
    currency: countryOf(null).money,
  }
  const place = { restaurant: 'Casa Paca', place: 'Cádiz' }
  expect(readRecipe(await answer(recipeQuestion('Tortilla')))).toMatchObject({ raciones: '4', steps: 2 })
  expect(readComponent(await answer(componentQuestion('Alioli')))).toMatchObject({ categoria: 'salsa' })
  expect(readPrice(await answer(priceQuestion({ ...known, ...place })), known)).toMatchObject({ price: 20 })
  expect(
    readReview(await answer(reviewQuestion([{ ...dish, cost: 12, margin: 38 }], known.currency))),
  ).toMatchObject([{ nombre: 'Pulpo' }])
  expect(readWaste(await answer(wasteQuestion('Merluza')))).toBe(15)
})
