/** The restaurant's colour on its pages. */

const black = '#000000'
const white = '#ffffff'

/** The darkest that most texts stand on. The pages of the night keep the product's colour. */
const ground = '#f5f6f8'

/**
 * Gives the page a restaurant's colour. Letters that stand on it are black or white; letters and edges in this colour take the
 * nearest shade of it that can be read.
 */
export function paint(color: string | null) {
  const hex = /^#[0-9a-f]{6}$/i.test(color ?? '') ? color : null
  const inLetters = hex && readable(hex)
  const styles = {
    '--brand-color': hex,
    '--brand-color-light': hex && `${hex}20`,
    '--brand-color-glow': hex && `${hex}40`,
    '--color-primary': hex,
    // the better one reaches a contrast of 4.5 on any colour
    '--color-primary-content': hex && (contrast(hex, black) > contrast(hex, white) ? black : white),
    '--primary-in-letters': inLetters,
    // a white button would not be seen on a white page
    '--primary-edge': hex && contrast(hex, white) < 1.2 ? inLetters : null,
  }
  for (const [name, value] of Object.entries(styles)) document.documentElement.style.setProperty(name, value)
}

/** The colour with as much black as letters need, also on ground that is tinted with the colour itself. */
function readable(color: string) {
  const grounds = [ground, mixed(color, ground, 0.15)]
  for (let part = 1; part > 0; part -= 0.02) {
    const shade = mixed(color, black, part)
    if (grounds.every(under => contrast(shade, under) >= 4.5)) return shade
  }
  return black
}

const channels = (hex: string) => [1, 3, 5].map(start => Number.parseInt(hex.slice(start, start + 2), 16))

/** `part` of the one, and the rest of the other. */
function mixed(one: string, other: string, part: number) {
  const rest = channels(other)
  const parts = channels(one).map((channel, place) => Math.round(channel * part + rest[place] * (1 - part)))
  return `#${parts.map(channel => channel.toString(16).padStart(2, '0')).join('')}`
}

/** From 1, which cannot be seen, to 21. */
function contrast(one: string, other: string) {
  const [darker, lighter] = [lightOf(one), lightOf(other)].sort((a, b) => a - b)
  return (lighter + 0.05) / (darker + 0.05)
}

/** How light a colour is to the eye, from 0 to 1. */
function lightOf(hex: string) {
  const [red, green, blue] = channels(hex)
    .map(channel => channel / 255)
    .map(part => (part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4))
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue
}
