/*
 * Runs placeBubble on plain rectangles, without a page, and checks that the bubble stays on the
 * screen and clear of its target wherever one of the sides it tries has room.
 */
import { expect, test } from 'vitest'
import { placeBubble } from './place-bubble.ts'

const bubble = { width: 290, height: 200 }
const [laptop, phone] = [
  { width: 1440, height: 900 },
  { width: 360, height: 640 },
]

// The menu entry takes the bubble to its right, at 12 + 210 + 20 = 242. The phone's bar also
// starts at the left, but 72 + 20 + 290 + 8 passes 360, so the bubble goes above, at 584 - 20 -
// 200 = 364.
test.each([
  ['a menu entry at the left', laptop, { left: 12, top: 300, width: 210, height: 44 }],
  ['a button at the lower right', laptop, { left: 1360, top: 840, width: 60, height: 44 }],
  ['a button at the top right', laptop, { left: 1300, top: 40, width: 120, height: 44 }],
  ['a phone’s bar at the foot', phone, { left: 0, top: 584, width: 72, height: 56 }],
  ['a phone’s button on top', phone, { left: 300, top: 40, width: 44, height: 44 }],
])('stands beside %s, whole on the screen', (_, screen, target) => {
  const { left, top } = placeBubble(target, bubble, screen)
  const isInside =
    left >= 8 &&
    top >= 8 &&
    left + bubble.width <= screen.width - 8 &&
    top + bubble.height <= screen.height - 8
  const covers =
    left < target.left + target.width &&
    left + bubble.width > target.left &&
    top < target.top + target.height &&
    top + bubble.height > target.top
  expect({ isInside, covers }).toEqual({ isInside: true, covers: false })
})

test('stands in the middle with nothing to show, and aside over what fills the screen', () => {
  expect(placeBubble(null, bubble, laptop)).toEqual({ left: 575, top: 350 })
  // No side has room, so overlap is accepted here: 72 + 1300 - 290 - 20 = 1062 and 98 + 802 - 200
  // - 20 = 680.
  const floor = { left: 72, top: 98, width: 1300, height: 802 }
  expect(placeBubble(floor, bubble, laptop)).toEqual({ left: 1062, top: 680 })
})
