/*
 * Checks the arithmetic behind the cash calculator and the notes and coins it offers. Keys and
 * notes both work on one typed text, which amountOf and changeDue then read as money.
 */
import { expect, test } from 'vitest'
import { countries } from '../../../domain/countries.ts'
import { roundMoney } from '../../../domain/money.ts'
import { cashOf, usualCash } from '../../../domain/notes-and-coins.ts'
import { amountOf, changeDue, withCash, withDigit } from './cash-count.ts'

// A second point is ignored, and so is a tenth digit.
test.each([
  ['1 2 . 5', 12.5],
  ['1 . . 5', 1.5],
  ['. 5', 0.5],
  ['1 2 3 4 5 6 7 8 9 0', 123456789],
  ['1 00', 100],
])('%s is %f', (keys, amount) => expect(amountOf(keys.split(' ').reduce(withDigit, ''))).toBe(amount))

// Plain addition would make 0.30000000000000004 of 0.1 and 0.2. A digit after a note is appended,
// not added: 50 and then 5 is 505.
test('notes and coins add up, and what is typed afterwards continues the sum', () => {
  expect(amountOf(withCash(withCash('', 50), 50))).toBe(100)
  expect(amountOf(withCash('0.1', 0.2))).toBe(0.3)
  expect(amountOf(withDigit(withCash('', 50), '5'))).toBe(505)
})

test('the change is exact, and never less than nothing', () => {
  expect(changeDue('20', 23.5)).toBe(0)
  expect(changeDue('50', 49.9)).toBe(0.1)
})

test.each(countries.map(({ money }) => money))(
  'a drawer of $code is counted in notes and coins that exist',
  ({ code, decimals }) => {
    const { notes, coins } = cashOf(code)
    expect(code === 'EUR' || notes !== cashOf('EUR').notes).toBe(true)
    // No value twice, and the largest first, notes before coins.
    expect([...notes, ...coins]).toEqual([...new Set([...notes, ...coins])].sort((one, other) => other - one))
    expect(coins.map(coin => roundMoney(coin, decimals))).toEqual(coins)
    // Each quick button must stand for a note or coin of that currency.
    expect([...notes, ...coins]).toEqual(expect.arrayContaining(usualCash(code)))
  },
)
