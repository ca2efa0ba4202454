import { expect, test } from 'vitest'
import { sourceOf } from './ground.ts'

test.each([
  ['203.0.113.7', '203.0.113.7'],
  ['::ffff:203.0.113.7', '203.0.113.7'],
  // one household, however its devices write their half of the address
  ['2001:db8:1:2:aaaa:bbbb:cccc:dddd', '2001:db8:1:2::'],
  ['2001:0DB8:1:2::5', '2001:db8:1:2::'],
  ['2001:db8::7', '2001:db8::'],
  ['::1', '::'],
])('%s comes from %s', (ip, source) => expect(sourceOf({ ip })).toBe(source))
