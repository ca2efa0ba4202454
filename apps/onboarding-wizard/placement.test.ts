/*
 * Runs besideTarget through a table with one case for each side it can choose and one without a
 * target, comparing the bubble's corner exactly.
 */
import { expect, test } from 'vitest'
import { besideTarget } from './placement.ts'

const bubble = { width: 320, height: 200 }
const desk = { width: 1440, height: 900 }

// For the last launcher, right would be 1320 + 100 + 16 = 1436, past the limit of 1440 - 320 - 16
// = 1104, so left gives 1320 - 16 - 320 = 984.
test.each([
  ['right of the side menu', { left: 0, top: 200, width: 240, height: 44 }, desk, { left: 256, top: 200 }],
  [
    'left of the last launcher',
    { left: 1320, top: 60, width: 100, height: 44 },
    desk,
    { left: 984, top: 60 },
  ],
  [
    'above the support button',
    { left: 300, top: 560, width: 56, height: 56 },
    { width: 390, height: 640 },
    { left: 54, top: 344 },
  ],
  [
    'below, where no side has room',
    { left: 20, top: 100, width: 350, height: 40 },
    { width: 390, height: 340 },
    { left: 35, top: 124 },
  ],
  ['in the middle, without anything to point at', null, desk, { left: 560, top: 350 }],
])('%s', (_where, target, window, place) => {
  expect(besideTarget(target, bubble, window)).toEqual(place)
})
