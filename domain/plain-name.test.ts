/*
 * Checks that ordinary names come through `plainName` unchanged, and that addresses, telephone
 * numbers and markup are taken out. Where no letter or digit is left, the default name stands in.
 */
import { expect, test } from 'vitest'
import { plainName } from './plain-name.ts'

test.each([
  "Bar O'Higgins 24",
  'Café 1950',
  'St. Pauli',
  'J.J. Pérez, S.L.',
  'Pan & Vino (Triana)',
  '¿Y si cenamos?',
  '寿司 さくら',
  '24/7',
])('an honest name stays as it is: %s', name => expect(plainName(name)).toBe(name))

// Five digits in a row are enough for a telephone number, so "11888" goes, while "1950" and "24/7"
// above stay. The two million brackets are cut to 1000 characters before the patterns run, which
// also drops the final "a".
test.each([
  ['Casa Paca https://gana.example/a?b=1', 'Casa Paca'],
  ['Entra en gana.example', 'Entra en'],
  ['Entra en GANA.EXAMPLE', 'Entra en'],
  ['Entra en Gana.Com', 'Entra en'],
  ['Escribe a yo@gana.example ya', 'Escribe a ya'],
  ['Llama al +34 600 11-22-33', 'Llama al'],
  ['Llama (600) 112 233, gratis', 'Llama , gratis'],
  ['Llama al 6*0*0*1*1*2*2*3*3', 'Llama al'],
  ['Llama al 11888', 'Llama al'],
  ['Casa\r\nBcc: todos', 'Casa Bcc: todos'],
  ['<b>Casa</b> {{codigo_regalo}}', 'b Casa /b codigo regalo'],
  ['gana\u200b.\u200bexample', 'gana . example'],
  ['Sr.Paz y D.PEDRO', 'Sr. Paz y D. PEDRO'],
  ['x'.repeat(300), 'x'.repeat(60)],
  // in a moment
  [`${'('.repeat(2_000_000)}a`, 'el restaurante'],
  ['www.gana.example', 'el restaurante'],
  ['600 11 22 33', 'el restaurante'],
  ['···', 'el restaurante'],
  [null, 'el restaurante'],
])('what leads somewhere does not get into a mail: %j', (typed, plain) =>
  expect(plainName(typed)).toBe(plain),
)
