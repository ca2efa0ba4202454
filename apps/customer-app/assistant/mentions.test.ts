/*
 * Runs answers through `piecesOf` and `named` together, then checks the pieces alone, to pin down
 * which marks count as dishes and how the rest is worded.
 */
import { expect, test } from 'vitest'
import { named, piecesOf } from './mentions.ts'

/**
 * The trailing space shows that names are compared trimmed; the dish named like a price shows that
 * a price mark never counts as a dish.
 */
const offered = [{ nombre: 'Paella ' }, { nombre: 'Flan' }, { nombre: '6,50 €' }]

test.each([
  ['Prueba la [[paella]] o el [[Flan]], pero antes la [[PAELLA]].', ['Paella ', 'Flan']],
  ['[[12|Flan|4 €]] y [[Paella | 18 €]]', ['Flan', 'Paella ']],
  ['Cuesta [[6,50 €]], como el [[Sushi]]', []],
  ['**Hoy [[Flan]]** *y {{Paella}}*', ['Flan']],
])('the dishes that "%s" names', (text, dishes) => {
  expect(named(piecesOf(text), 'dish', offered).map(({ nombre }) => nombre)).toEqual(dishes)
})

test('marks become looks, within their line only, and everything else stays as it was written', () => {
  expect(piecesOf('**Hoy [[Flan]]** <b>2 * 3\n4</b> {{Menú}} *fin*')).toEqual([
    { kind: 'strong', text: 'Hoy ' },
    { kind: 'dish', text: 'Flan' },
    { kind: 'text', text: ' <b>2 * 3\n4</b> ' },
    { kind: 'menu', text: 'Menú' },
    { kind: 'text', text: ' ' },
    { kind: 'em', text: 'fin' },
  ])
})
