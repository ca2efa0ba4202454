/*
 * Checks that a guest's choice becomes a priced line from the menu's data alone, or a refusal in
 * words. A burger and three groups of options serve as the menu, and cases vary them by spreading
 * changes over a copy. The last tests cover when a cart line counts as the same choice, and how
 * the work grows with many groups.
 */
import { expect, test } from 'vitest'
import { type GuestChoice, guestLine, isSameChoice } from './guest-lines.ts'

const burger = {
  id: 'burger',
  nombre: 'Hamburguesa',
  activo: true,
  solo_menus: false,
  precio_base: 10,
  precio_tipo: 'fijo',
  categoria_id: 'meat',
  estacion_id: 'grill',
  estaciones_ids: ['grill'],
  modificadores_ids: ['point', 'extras'],
}
/**
 * `sizes` isn't among the burger's `modificadores_ids`, so choosing from it must be refused.
 */
const groups = [
  {
    id: 'extras',
    tipo: 'checkbox',
    opciones: [
      { nombre: 'Queso', precio: 1 },
      { nombre: 'Huevo', precio: 0.5 },
    ],
  },
  { id: 'point', tipo: 'radio', opciones: [{ nombre: 'Al punto' }, { nombre: 'Muy hecha', precio: 2 }] },
  { id: 'sizes', tipo: 'checkbox', opciones: [{ nombre: 'Grande', precio: -5 }] },
]
const choice = (opciones: GuestChoice['opciones'] = [], nota = ''): GuestChoice => ({
  producto_id: 'burger',
  opciones,
  nota,
  cantidad: 2,
})

test('the kitchen and the bill get what the menu says, whatever else the page sends', () => {
  const sent = [
    { grupo: 'extras', nombre: 'Huevo', precio: -100 },
    { grupo: 'extras', nombre: 'Queso' },
  ]
  // The price of one unit is 10 + 1 + 0.5 = 11.5, whatever the quantity; the -100 that was sent
  // has no effect. "Al punto" is filled in because its group needs a choice, and the options
  // follow the menu's order, not the guest's.
  expect(guestLine(choice(sent, 'sin sal'), burger, groups)).toMatchObject({
    shown: { nombre: 'Hamburguesa', precio_unitario: 11.5, nota: 'sin sal' },
    ordered: {
      producto_id: 'burger',
      cantidad: 2,
      precio_unitario: 11.5,
      estacion_id: 'grill',
      notas: 'sin sal | Al punto | Queso | Huevo',
    },
  })
})

test('where one option has to be chosen and none is, it is the first one at its price', () => {
  const sizes = {
    id: 'size',
    tipo: 'radio',
    opciones: [
      { nombre: 'Mediana', precio: 8 },
      { nombre: 'Grande', precio: 12 },
    ],
  }
  // The base price is 0, so the chosen size alone sets the price. `gone` has to be chosen from but
  // has no options, and must neither add anything nor cause a refusal.
  const pizza = { ...burger, precio_base: 0, modificadores_ids: ['size', 'point', 'gone'] }
  const empty = { id: 'gone', tipo: 'radio', opciones: [] }
  const ordered = (opciones: GuestChoice['opciones']) =>
    guestLine(choice(opciones), pizza, [...groups, sizes, empty])
  expect(ordered([])).toMatchObject({ ordered: { precio_unitario: 8, notas: 'Al punto | Mediana' } })
  expect(ordered([{ grupo: 'size', nombre: 'Grande' }])).toMatchObject({ ordered: { precio_unitario: 12 } })
  // Two options share one name. Just the first may count: taking both would give 16, or a refusal
  // for two choices in one group.
  const twice = { ...sizes, opciones: [sizes.opciones[0], sizes.opciones[0]] }
  expect(guestLine(choice(), pizza, [twice])).toMatchObject({ ordered: { precio_unitario: 8 } })
})

test.each<[string, GuestChoice['opciones'], Partial<typeof burger> | null, RegExp]>([
  ['sold out', [], { activo: false }, /«Hamburguesa» se ha agotado/],
  ['gone from the menu', [], null, /ya no está en la carta/],
  ['served in set menus only', [], { solo_menus: true }, /ya no está en la carta/],
  ['sold by weight', [], { precio_tipo: 'peso' }, /al camarero/],
  ['with an option that is gone', [{ grupo: 'extras', nombre: 'Bacon' }], {}, /«Bacon» ya no se ofrece/],
  ['with another dish’s option', [{ grupo: 'sizes', nombre: 'Grande' }], {}, /«Grande» ya no se ofrece/],
  [
    'with two options where one is chosen',
    [
      { grupo: 'point', nombre: 'Al punto' },
      { grupo: 'point', nombre: 'Muy hecha' },
    ],
    {},
    /solo una opción/,
  ],
])('a dish %s is refused by its name', (_what, opciones, change, words) => {
  // Null stands for a product that is not found, while {} leaves the burger as it is, so that the
  // options cause the refusal.
  const product = change ? { ...burger, ...change } : undefined
  expect(guestLine(choice(opciones), product, groups).refusal).toMatch(words)
})

test('a line takes more units of the very same choice only', () => {
  const cheese = { grupo: 'extras', nombre: 'Queso' }
  const egg = { grupo: 'extras', nombre: 'Huevo' }
  // `point` is left out of the groups here. Otherwise "Al punto" would be filled into the line but
  // be missing from the choices compared with it, and none would match.
  const line = guestLine(
    choice([cheese, egg], 'sin sal'),
    { ...burger, modificadores_ids: ['extras'] },
    groups,
  )
  if (line.refusal !== null) throw new Error(line.refusal)
  const isSame = (opciones: GuestChoice['opciones'], nota: string) =>
    isSameChoice(line.shown, choice(opciones, nota))
  // Neither the order of the options nor blanks around the note make it another choice.
  expect(isSame([egg, cheese], 'sin sal ')).toBe(true)
  expect(isSame([egg], 'sin sal')).toBe(false)
  expect(isSame([egg, cheese], '')).toBe(false)
})

test('a dish with thousands of groups of options keeps nobody else waiting', () => {
  const ids = () => Array.from({ length: 40_000 }, (_, n) => `00000000-0000-4000-8000-${100_000 + n}`)
  const many = ids().map(id => ({ id, tipo: 'radio', opciones: [{ nombre: 'Sí' }] }))
  const began = performance.now()
  // Both calls of `ids` give the same ids, so all 40,000 groups belong to the dish. Searching a
  // list for each of them could take up to 1.6 billion comparisons, which is why the lookups go
  // through sets and maps.
  guestLine(choice(), { ...burger, modificadores_ids: ids().reverse() }, many)
  expect(performance.now() - began).toBeLessThan(3000)
})
