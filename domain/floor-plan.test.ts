/*
 * Checks how a stored shape is read, how a room is scaled and centred in its place, and how much
 * upright text fits on a turned table.
 */
import { expect, test } from 'vitest'
import { fitRoom, roomForWords, shapeOf } from './floor-plan.ts'

// A width or height of 0 counts as missing and becomes 80, just like text that is no number.
test.each([
  [null, { shape: 'cuadrada', width: 80, height: 80, rotation: 0 }],
  ['circular', { shape: 'circular', width: 80, height: 80, rotation: 0 }],
  ['cuadrada:120:0:45', { shape: 'cuadrada', width: 120, height: 80, rotation: 45 }],
  ['wall_h:200:x:', { shape: 'wall_h', width: 200, height: 80, rotation: 0 }],
])('the shape %j is read as far as it makes sense', (forma, shape) => {
  expect(shapeOf(forma)).toEqual(shape)
})

const table = { x: 0, y: 0, width: 80, height: 100, rotation: 0 }

test('a small room stands in the middle in its own size', () => {
  // With margins the room is 160 by 180. Centring leaves 220 and 100 before it, and the margin of
  // 40 brings the table to 260 and 140.
  expect(fitRoom([table], { width: 600, height: 380 })).toEqual({ scale: 1, x: 260, y: 140 })
})

test('a large room shrinks until all of it is seen, turned walls included', () => {
  // 200 long and turned upright: it reaches from -95 to 105
  const wall = { x: 300, y: 0, width: 200, height: 10, rotation: 90 }
  const place = { width: 245, height: 500 }
  const { scale, x, y } = fitRoom([table, wall], place)
  // The turned wall reaches to 405 on the right, and both margins add 80.
  expect(scale).toBeCloseTo(place.width / (405 + 80))
  expect(x).toBeCloseTo(40 * scale)
  expect(y + (-95 - 40) * scale).toBeCloseTo((place.height - 280 * scale) / 2)
})

test.each([
  [180, 80, 100],
  [270, 100, 80],
  [45, 56.57, 56.57],
])('words on a table turned by %i degrees stay within it', (rotation, width, height) => {
  // At 45 degrees the box is a square with sides of 80 / √2, about 56.57.
  const room = roomForWords({ ...table, rotation })
  expect(room.width).toBeCloseTo(width, 2)
  expect(room.height).toBeCloseTo(height, 2)
})
