/** Where the bubble of the tour stands: beside what it speaks of, never over it where there is room. */

interface Size {
  width: number
  height: number
}
interface Box extends Size {
  left: number
  top: number
}

const gap = 20
const edge = 8

/**
 * Beside what stands at the left edge, as a menu does; else below it or above. Over what fills the screen it stands at the
 * lower right, where least begins.
 */
export function placeBubble(target: Box | null, bubble: Size, screen: Size): { left: number; top: number } {
  const within = (place: number, size: number, room: number) =>
    Math.max(edge, Math.min(place, room - size - edge))
  const left = (place: number) => within(place, bubble.width, screen.width)
  const top = (place: number) => within(place, bubble.height, screen.height)
  if (!target)
    return { left: left((screen.width - bubble.width) / 2), top: top((screen.height - bubble.height) / 2) }
  const [right, bottom] = [target.left + target.width, target.top + target.height]
  const isAtTheSide = target.left < 40 && right + gap + bubble.width + edge <= screen.width
  if (isAtTheSide) return { left: right + gap, top: top(target.top - 10) }
  if (bottom + gap + bubble.height + edge <= screen.height)
    return { left: left(target.left), top: bottom + gap }
  if (target.top - gap - bubble.height >= edge)
    return { left: left(target.left), top: target.top - gap - bubble.height }
  return { left: left(right - bubble.width - gap), top: top(bottom - bubble.height - gap) }
}
