/*
 * Compares one stored row with one typed form.
 */
import { expect, test } from 'vitest'
import { changesOf } from './rows.ts'

test('only what is different from the stored row is written, as it is to be stored', () => {
  const stored = {
    id: '7',
    nombre: 'Ana',
    telefono: '600',
    notas: null,
    ip: '',
    orden: 3,
    alergenos: ['gluten'],
  }
  // ' Ana ' trims to the stored 'Ana', blank notas and ip equal null and '', and an empty pin
  // matches a missing column.
  const typed = { nombre: ' Ana ', telefono: ' ', notas: '', ip: '', pin: '' }
  const form = { ...typed, orden: 0, alergenos: ['gluten', 'soja'] }
  expect(changesOf(stored, form)).toEqual({ telefono: null, orden: 0, alergenos: ['gluten', 'soja'] })
})
