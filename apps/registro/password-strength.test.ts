/*
 * Holds sample passwords against their expected strength; 'contraseña' gets 2 because ñ counts as
 * a special character.
 */
import { expect, test } from 'vitest'
import { strengthOf } from './password-strength.ts'

test.each([
  ['corta', 0],
  ['Abc12!', 1],
  ['croquetas!', 2],
  ['Croquetas1', 2],
  ['Croquetas1!', 3],
  ['contraseña', 2],
])('%s', (password, strength) => expect(strengthOf(password)).toBe(strength))
