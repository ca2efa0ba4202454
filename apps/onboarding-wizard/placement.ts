/** Where the tour's bubble stands beside what it speaks of. */

export interface Box {
  left: number
  top: number
  width: number
  height: number
}
type Size = Pick<Box, 'width' | 'height'>

const gap = 16

/** The first side on which it fits whole, else below; never out of the window. Without a target it stands in the middle. */
export function besideTarget(target: Box | null, bubble: Size, window: Size) {
  const [widest, lowest] = [window.width - bubble.width - gap, window.height - bubble.height - gap]
  const centred = { left: (window.width - bubble.width) / 2, top: (window.height - bubble.height) / 2 }
  if (!target) return centred
  // near an edge it stands a little aside, rather than over what it speaks of
  const middle = within(target.left + (target.width - bubble.width) / 2, widest)
  const below = { left: middle, top: target.top + target.height + gap }
  const places = [
    { left: target.left + target.width + gap, top: target.top },
    { left: target.left - gap - bubble.width, top: target.top },
    below,
    { left: middle, top: target.top - gap - bubble.height },
  ]
  const fits = ({ left, top }: typeof below) => left >= gap && left <= widest && top >= gap && top <= lowest
  const { left, top } = places.find(fits) ?? below
  return { left: within(left, widest), top: within(top, lowest) }
}

const within = (place: number, furthest: number) => Math.min(Math.max(gap, place), furthest)
