/*
 * Checks that `asLogged` masks what points to people, keeps what helps to trace a fault, and folds
 * an error and its cause into one line.
 */
import { expect, test } from 'vitest'
import { asLogged } from './log.ts'
import { SettingsError } from './settings.ts'

test.each([
  ['RCPT TO:<eva.mar+club@correo.example.es> 550', 'RCPT TO:<***> 550'],
  ['Key (email)=(eva@mar.es) already exists', 'Key (email)=(***) already exists'],
  ['from 83.45.12.200, ::ffff:83.45.12.200 and 2a0c:5a80::1f', 'from ***, *** and ***'],
  ['600 000 201, 956-000-112, 34600000201, +44 20 7946 0958', '***, ***, ***, ***'],
  // what helps to find the fault stays
  ['connect ECONNREFUSED 127.0.0.1:5432', 'connect ECONNREFUSED 127.0.0.1:5432'],
  ['at 2027-01-02T00:12:03Z, $1::text, 1234.56 €', 'at 2027-01-02T00:12:03Z, $1::text, 1234.56 €'],
  ['11111111-1111-4111-8111-111111111111', '11111111-1111-4111-8111-111111111111'],
])('%s', (said, written) => {
  expect(asLogged([said])).toBe(written)
})

test('a wrong setting is told as it stands there', () => {
  const error = new SettingsError('OPERATORS: «ana@casa@es» no es un correo.')
  // The exact match also rules out the name and stack places that other errors get.
  expect(asLogged(['Zantivo no arranca.', error])).toBe(`Zantivo no arranca. ${error.message}`)
})

test('an error is one line, which says where and why, and repeats no rows', () => {
  const cause = Object.assign(new Error('connect\nrefused'), { code: 'ECONNREFUSED' })
  // `detail` is never read when an error is turned into text, so its row cannot reach the line.
  const error = Object.assign(new TypeError('fetch failed', { cause }), { detail: 'Failing row: Eva, 2468' })
  const line = asLogged(['[mail]', error])
  expect(line).toMatch(/^\[mail\] TypeError: fetch failed, porque Error: connect · refused \(ECONNREFUSED\)/)
  // Stack places lose the project's folder, hence the relative path.
  expect(line).toContain('backend/server/log.test.ts:')
  expect(line).not.toMatch(/\n|Eva/)
})
