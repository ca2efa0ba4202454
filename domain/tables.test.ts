/*
 * Checks the label of a table and the order of tables, both read from `numero_mesa`.
 */
import { expect, test } from 'vitest'
import { byNumber, tableLabel } from './tables.ts'

test.each([
  ['Mesa 12', '12'],
  ['mesa', 'mesa'],
  ['  ', '?'],
  [null, '?'],
])('a table numbered %j is labelled %j', (numero_mesa, label) => {
  expect(tableLabel({ numero_mesa })).toBe(label)
})

test('tables stand by the digits of their number', () => {
  const numbers = ['10', '2', 'T3', 'Barra'].map(numero_mesa => ({ numero_mesa }))
  // Barra has no digits and counts as 0, T3 as 3.
  expect(numbers.sort(byNumber).map(({ numero_mesa }) => numero_mesa)).toEqual(['Barra', '2', 'T3', '10'])
})
