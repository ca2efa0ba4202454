/*
 * Two people's edits of one option group are merged by name, and an option is worded for a kitchen
 * that does not see its group.
 */
import { expect, test } from 'vitest'
import { namedForKitchen, optionsAfterBoth } from './modifiers.ts'

/**
 * Arrays are compared in order, so the key order in each expected object counts: my options first,
 * then what the other added.
 */
const options = (prices: Record<string, number>) =>
  Object.entries(prices).map(([nombre, precio]) => ({ nombre, precio }))

const before = { Queso: 1, Bacon: 2, Huevo: 1 }
// When each took one away, Queso is gone from `stored`, and Huevo is not taken for an addition
// because `before` has it.
test.each([
  ['nobody else was there', { Huevo: 1, Queso: 3, Atún: 2 }, before, { Huevo: 1, Queso: 3, Atún: 2 }],
  [
    'another price and a new one',
    { ...before, Atún: 2 },
    { ...before, Queso: 4, Maíz: 1 },
    { Queso: 4, Bacon: 2, Huevo: 1, Atún: 2, Maíz: 1 },
  ],
  ['each took one away', { Queso: 1, Bacon: 2 }, { Bacon: 2, Huevo: 1 }, { Bacon: 2 }],
  [
    'both changed one price: the last stands',
    { ...before, Queso: 5 },
    { ...before, Queso: 4 },
    { ...before, Queso: 5 },
  ],
])('%s', (_case, mine, stored, after) => {
  expect(optionsAfterBoth(options(before), options(mine), options(stored))).toEqual(options(after))
})

// Only a bare "Sin" or "Sin ingredientes" adds the word, so "Sin gluten" leaves "Pan" alone.
test.each([
  ['Sin', 'Cebolla', 'Sin cebolla'],
  [' SIN  INGREDIENTES ', ' Jamón York ', 'Sin jamón York'],
  ['Sin ingredientes', 'sin cebolla', 'sin cebolla'],
  ['Sin', 'BBQ', 'Sin BBQ'],
  ['Sin', 'Nada', 'Nada'],
  ['Sin gluten', 'Pan ', 'Pan'],
  ['Ingredientes', 'Cebolla', 'Cebolla'],
])('in the group "%s" the kitchen reads "%s" as "%s"', (group, nombre, read) => {
  expect(namedForKitchen(group, [{ nombre, precio: 1 }])).toEqual([{ nombre: read, precio: 1 }])
})
