/*
 * Checks the arithmetic behind editing a floor plan: which columns a change writes, and where a
 * piece ends up after being placed, dragged, pulled or turned. Most cases start from one table of
 * 80 by 80 at (100, 60), so the expected numbers can be worked out from there.
 */
import { expect, test } from 'vitest'
import {
  columnsOf,
  designOf,
  freePlace,
  moved,
  type Point,
  type Side,
  scaleOf,
  stretched,
  turned,
} from './floor-editing.ts'

const row = {
  numero_mesa: '5',
  capacidad: 4,
  pos_x: 100,
  pos_y: 60,
  forma: 'cuadrada:80:80:0',
  salon_id: 'comedor',
  escala: null as number | null,
}
const table = designOf(row)

test('a change touches only its own columns, and of the shape only its own part', () => {
  expect(columnsOf(row, { x: 120, y: 60 })).toEqual({ pos_x: 120 })
  // `forma` packs four values into one column, so a new width rewrites the string with the old
  // shape, height and rotation.
  expect(columnsOf({ ...row, forma: 'circular:90:80:15' }, { width: 120 })).toEqual({
    forma: 'circular:120:80:15',
  })
  expect(columnsOf(row, { numero_mesa: '5', width: 80 })).toBeNull()
})

test('an old row of which only the shape is known has its size from its scale', () => {
  // Without a colon in `forma` the side is 80 × 1.5 = 120. The first edit then writes that size
  // out, after which `escala` no longer counts.
  const old = { ...row, forma: 'circular', escala: 1.5 }
  expect(designOf(old)).toMatchObject({ shape: 'circular', width: 120, height: 120 })
  expect(columnsOf(old, { rotation: 30 })).toEqual({ forma: 'circular:120:120:30' })
})

test('a piece stops at the edges of the plan', () => {
  expect(moved(table, { x: -300, y: 9.6 })).toEqual({ x: 0, y: 70 })
  // The right edge may reach 400, so x ends at 400 - 80 = 320.
  expect(moved(table, { x: 500, y: 0 }, { width: 400, height: 300 })).toEqual({ x: 320, y: 60 })
})

test('new pieces stand beside each other, and past what is in the way', () => {
  const room = [{ ...table, x: 150, y: 100 }]
  const places = Array.from({ length: 4 }, () => {
    const place = freePlace(room, table)
    room.push({ ...table, ...place })
    return place
  })
  // The grid starts at 100 in steps of 120, five to a row. The table in the way covers 150 to 230
  // and so blocks both 100 and 220.
  expect(places.map(({ x, y }) => [x, y])).toEqual([
    [340, 100],
    [460, 100],
    [580, 100],
    [100, 220],
  ])
})

// Pulled from the left or top, the opposite edge stays put: 30 to the right leaves a width of 50
// and moves x to 130. When 70 would leave 10, the width stops at 40 and x stays at 100.
test.each<[string, [Side, Side], Point, object]>([
  ['the far corner', [1, 1], { x: 30, y: -15 }, { x: 100, y: 60, width: 110, height: 65 }],
  ['the near corner', [-1, -1], { x: 30, y: -15 }, { x: 130, y: 45, width: 50, height: 95 }],
  ['one side', [0, 1], { x: 30, y: 20 }, { x: 100, y: 60, width: 80, height: 100 }],
  ['the left side too far', [-1, 1], { x: 70, y: 0 }, { x: 100, y: 60, width: 40, height: 80 }],
])('pulling %s', (_, sides, by, expected) => {
  expect(stretched(table, sides, by, 40)).toMatchObject(expected)
})

test('a turned wall grows where it is pulled, keeps its thickness and its other end', () => {
  // it stands upright, from 10 to 210 under each other
  const wall = { x: 100, y: 100, width: 200, height: 20, rotation: 90 }
  // At 90 degrees a pull downwards runs along the width: 200 + 60 = 260. The middle moves down by
  // 30, so the wall now reaches from 10 to 270. Its thickness of 20 is below the least of 40 and
  // is kept.
  expect(stretched(wall, [1, 1], { x: 0, y: 60 }, 40)).toEqual({
    x: 70,
    y: 130,
    width: 260,
    height: 20,
    rotation: 90,
  })
})

test.each([
  [350, 20, 10],
  [10, -30, 340],
])('from %i degrees by %i', (rotation, by, expected) => {
  const angle = (by * Math.PI) / 180
  expect(turned(rotation, { x: 50, y: 0 }, { x: 50 * Math.cos(angle), y: 50 * Math.sin(angle) })).toBe(
    expected,
  )
})

test('a room is drawn smaller when it must be, never larger', () => {
  const pieces = [{ ...table, x: 880 }]
  // The table ends at 880 + 80 = 960, which with the margin of 40 makes 1000.
  expect(scaleOf(pieces, { width: 2000, height: 800 })).toBe(1)
  expect(scaleOf(pieces, { width: 500, height: 800 })).toBe(0.5)
  expect(scaleOf([], { width: 500, height: 800 })).toBe(1)
})
