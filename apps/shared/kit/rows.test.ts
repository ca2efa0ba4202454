import { expect, test } from 'vitest'
import { changesOf } from './rows.ts'

test('only what is different from the stored row is written, as it is to be stored', () => {
  const stored = { id: '7', nombre: 'Ana', telefono: '600', notas: null, orden: 3, alergenos: ['gluten'] }
  const form = { nombre: ' Ana ', telefono: ' ', notas: '', pin: '', orden: 0, alergenos: ['gluten', 'soja'] }
  expect(changesOf(stored, form)).toEqual({ telefono: null, orden: 0, alergenos: ['gluten', 'soja'] })
})
