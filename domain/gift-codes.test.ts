/*
 * Checks that however a code is typed, it comes out in the one form in which it is stored.
 */
import { expect, test } from 'vitest'
import { giftCodeOf } from './gift-codes.ts'

// Codes that don't fit the pattern keep their own hyphens.
test.each([
  ['RG-7K3M-Q9XD', 'RG-7K3M-Q9XD'],
  ['rg7k3mq9xd', 'RG-7K3M-Q9XD'],
  [' rg 7k3m q9xd ', 'RG-7K3M-Q9XD'],
  ['DTO7K3MQ9XD', 'DTO-7K3M-Q9XD'],
  ['reg-7k3mq9xd', 'REG-7K3M-Q9XD'],
  // of another kind
  ['navidad-24', 'NAVIDAD-24'],
])('%s is the code %s', (typed, code) => {
  expect(giftCodeOf(typed)).toBe(code)
})
