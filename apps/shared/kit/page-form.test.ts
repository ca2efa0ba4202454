/*
 * Follows one form through a save during which both the stored row and another field change.
 */
import { expect, test, vi } from 'vitest'
import { newForm } from './form.ts'
import { showStored, storeTyped, typedInto } from './page-form.ts'

vi.mock('../draw.ts', () => ({ redraw: () => {} }))

test('a save writes what was typed, and keeps what is typed and what others store while it is on its way', async () => {
  const row = { name: 'Casa Paca', phone: '600', web: '' }
  const form = newForm('res', row)
  form.values.name = 'Casa Ana '
  const isStored = await storeTyped(form, async typed => {
    expect(typed).toEqual({ name: 'Casa Ana' })
    showStored(form, { ...row, phone: '700' })
    form.values.web = 'casa.es'
    Object.assign(row, typed, { phone: '700' })
    return true
  })
  expect(isStored).toBe(true)
  // `first` now holds the name as typed, with its space, so the field counts as untouched and
  // takes the trimmed name; `web` still differs from '' and stays.
  showStored(form, row)
  expect(form.values).toEqual({ name: 'Casa Ana', phone: '700', web: 'casa.es' })
  expect(typedInto(form)).toEqual({ web: 'casa.es' })
})
