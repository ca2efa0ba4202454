/*
 * Checks that customers are found however their phone is grouped or their name accented.
 */
import { expect, test } from 'vitest'
import { customersLike, digitsOf, isInPhone, spellings } from './customer-search.ts'

test('a phone is the same with and without its country, and one of another country is not', () => {
  const same = ['600 000 311', '+34 600 000 311', '(+34) 600-000-311', '0034600000311', '34600000311']
  expect(new Set(same.map(digitsOf))).toEqual(new Set(['600000311']))
  expect(digitsOf('0033 600 000 311')).toBe(digitsOf('+33600000311'))
  expect(digitsOf('+33 600 000 311')).not.toBe('600000311')
})

test.each([
  ['600 000 311', '+34 600 000 311'],
  ['+34 600 000 311', '600000311'],
  ['+34 600 000 311', '34600'],
  ['600 000 311', '0311'],
])('a guest kept with %s is found by %s', (telefono, typed) => {
  expect(isInPhone(telefono, typed)).toBe(true)
  // Above four digits `fits` compares the phone itself; '0311' has just four, so there it accepts
  // the row unseen.
  expect(customersLike(typed, 5).fits({ telefono })).toBe(true)
})

test.each([
  ['jose', 'José Luis'],
  ['alv', 'Álvaro'],
  ['jose garcia', 'José García'],
  ['José', 'Jose'],
  ['muñ', 'Muñoz'],
])('%s finds %s', (typed, name) => {
  // Plays the database's ILIKE: % is any run of characters, _ a single one. 'jose garcia' yields
  // '%j_s_ garcía%' among others, which finds José García.
  const patterns = spellings(typed).map(
    one => new RegExp(one.replaceAll('%', '.*').replaceAll('_', '.'), 'i'),
  )
  expect(patterns.some(pattern => pattern.test(name))).toBe(true)
  // A pattern that is too wide would match this name as well.
  expect(patterns.some(pattern => pattern.test('Marta Gil'))).toBe(false)
})
