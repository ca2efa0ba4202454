/*
 * Checks which page links `framed` puts in a mail: all three when `ofrece` is missing, just the
 * named ones otherwise, none for an empty list.
 */
import { expect, test } from 'vitest'
import { framed } from './mail-templates.ts'

test('a mail leads only to what the restaurant offers on its web pages', () => {
  const pagesIn = (ofrece?: ('reservas' | 'llevar' | 'domicilio')[]) =>
    framed('', { id: '1', nombre: 'Casa Paca', ofrece }).match(/\/\w+(?=\/\?local=1)/g)
  expect(pagesIn()).toEqual(['/reservar', '/llevar', '/domicilio'])
  expect(pagesIn(['domicilio'])).toEqual(['/domicilio'])
  expect(pagesIn([])).toBeNull()
})
