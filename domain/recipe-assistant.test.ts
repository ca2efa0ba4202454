/*
 * Feeds the readers answers as a model might write them, and checks what the questions tell it.
 * Answers that can't be used must throw, while gaps and odd types within a usable one become empty
 * fields. No model is called: the answers are texts written here, and the questions are only
 * searched for what they contain.
 */
import { expect, test } from 'vitest'
import { countryOf } from './countries.ts'
import {
  priceQuestion,
  readComponent,
  readPrice,
  readRecipe,
  readReview,
  readWaste,
  reviewQuestion,
} from './recipe-assistant.ts'

const currency = countryOf(null).money

test('half a recipe, or something else than one, is none', () => {
  // The first breaks off in the middle of a step. The others are valid JSON, but none is an
  // object.
  for (const answer of ['{"raciones":4,"pasos":["Pelar","Cor"],"no', '[]', 'null', '4'])
    expect(() => readRecipe(answer)).toThrow()
})

test('a recipe fills the card, with the ingredients among the notes', () => {
  // Has a number as text, minutes with a fraction, one step numbered already and nulls in both
  // lists.
  const answer = {
    raciones: '4',
    tiempo_prep: 39.6,
    pasos: ['1. Pelar', 'Freír', null],
    notas: 'Recién hecha.',
    ingredientes_sugeridos: [{ nombre: 'Patata', cantidad: 1, unidad: 'kg' }, { nombre: 'Sal' }, null],
  }
  expect(readRecipe(JSON.stringify(answer))).toEqual({
    raciones: '4',
    tiempo: '40',
    pasos: '1. Pelar\n2. Freír',
    notas:
      'Recién hecha.\n\n📋 Ingredientes sugeridos (añádelos desde el escandallo →):\n• 1 kg Patata\n• Sal',
    steps: 2,
    suggested: 2,
  })
  expect(readRecipe('{"raciones":0}')).toMatchObject({ raciones: '', tiempo: '', pasos: '', notas: '' })
})

test('a sauce leaves fields empty that it has nothing for', () => {
  expect(
    readComponent('Toma: {"rendimiento_cantidad":1.5,"pasos":["Picar","Mezclar"],"notas":null}'),
  ).toEqual({
    categoria: '',
    cantidad: '1.5',
    unidad: '',
    tiempo: '',
    pasos: 'Picar\nMezclar',
    notas: '',
  })
  expect(() => readComponent('No puedo.')).toThrow('Respuesta IA sin JSON')
})

test('a price comes with margins that are right, whatever the model reckons', () => {
  const answer = '{"precio_sugerido":"12.50","margen_materias_pct":99,"razonamiento":"Por la zona."}'
  // (12.5 - 4) / 12.5 is 68 %, and with labour (12.5 - 5) / 12.5 is 60 %. The 99 of the answer is
  // ignored.
  expect(readPrice(answer, { cost: 4, labour: 1, currency })).toEqual({
    price: 12.5,
    margin: 68,
    marginAfterLabour: 60,
    reason: 'Por la zona.',
  })
  for (const price of ['0', '-3', '"caro"', 'null'])
    expect(() => readPrice(`{"precio_sugerido":${price}}`, { cost: 4, labour: 1, currency })).toThrow(
      'Precio sugerido inválido',
    )
})

test('questions name no more of the menu than they need', () => {
  // The first dish has no price, so 29 of the 30 can be listed as others.
  const dishes = Array.from({ length: 30 }, (_, n) => ({
    nombre: `Plato ${n}`,
    precio_base: n ? 10 : 0,
    cost: 6,
    margin: 40,
  }))
  const asked = priceQuestion({
    restaurant: 'Casa Paca',
    place: 'Cádiz',
    currency,
    dish: dishes[1],
    cost: 4,
    labour: 1,
    perMinute: 0.1354,
    minutes: 0,
    servings: 1,
    others: dishes,
    competitors: ' ',
  })
  expect(asked.match(/Plato \d+: 10\.00€/g)).toHaveLength(15)
  expect(asked).toContain('no especificado (estímalo)')
  expect(reviewQuestion(dishes, currency).match(/^- /gm)).toHaveLength(25)
  expect(() => readReview('{"nombre":"Plato 1"}')).toThrow('Formato de respuesta inválido')
})

// The first number of a range counts, 0 is a valid answer, and 85 passes although the question
// asks for 80 at most.
test.each([
  ['30%', 30],
  ['Entre 25-30 más o menos', 25],
  ['0', 0],
  ['85', 85],
])('waste in "%s"', (answer, waste) => expect(readWaste(answer)).toBe(waste))

test.each(['100', 'Depende'])('no waste in "%s"', answer =>
  expect(() => readWaste(answer)).toThrow(`Respuesta IA inválida: ${answer}`),
)
