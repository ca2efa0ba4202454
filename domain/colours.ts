/** Which colours can be read on which; they are written as `#rrggbb`. */

export const black = '#000000'
export const white = '#ffffff'

/** Letters on a colour are black or white; the better one reaches a contrast of 4.5 on any. */
export const lettersOn = (ground: string) =>
  contrast(ground, black) > contrast(ground, white) ? black : white

/** White, or nearly so. */
export const isPale = (colour: string) => Math.min(...channels(colour)) > 200

/** The colour with as much black as its letters need on these grounds, to have at least this contrast. */
export function readableOn(grounds: string[], color: string, least = 4.5) {
  for (let part = 1; part > 0; part -= 0.02) {
    const shade = mixed(color, black, part)
    if (grounds.every(ground => contrast(shade, ground) >= least)) return shade
  }
  return black
}

/** `part` of the one, and the rest of the other. */
export function mixed(one: string, other: string, part: number) {
  const rest = channels(other)
  const parts = channels(one).map((channel, place) => Math.round(channel * part + rest[place] * (1 - part)))
  return `#${parts.map(channel => channel.toString(16).padStart(2, '0')).join('')}`
}

/** From 1, which cannot be seen, to 21. */
export function contrast(one: string, other: string) {
  const [darker, lighter] = [lightOf(one), lightOf(other)].sort((a, b) => a - b)
  return (lighter + 0.05) / (darker + 0.05)
}

const channels = (hex: string) => [1, 3, 5].map(start => Number.parseInt(hex.slice(start, start + 2), 16))

/** How light a colour is to the eye, from 0 to 1. */
function lightOf(hex: string) {
  const [red, green, blue] = channels(hex)
    .map(channel => channel / 255)
    .map(part => (part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4))
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue
}
