/**
 * The restaurant's colour on its pages. It decorates, and marks what is chosen: what tells a state has a colour of the theme
 * that no restaurant changes.
 */
import { black, isPale, lettersOn, mixed, readableOn } from '../../domain/colours.ts'

/** The darkest that most texts stand on. The pages of the night keep the product's colour. */
const ground = '#f5f6f8'
const ink = '#13203a'

/**
 * Gives the page a restaurant's colour. Letters that stand on it are black or white; letters and edges in this colour take the
 * nearest shade of it that can be read, also on ground that is tinted with the colour itself. One as pale as the page would not be
 * seen on it: it is in the letters, and the ground is dark.
 */
export function paint(color: string | null) {
  const hex = /^#[0-9a-f]{6}$/i.test(color ?? '') ? color : null
  const main = hex && (isPale(hex) ? ink : hex)
  const styles = {
    '--brand-color': hex,
    '--brand-color-light': hex && `${hex}20`,
    '--brand-color-glow': hex && `${hex}40`,
    '--color-primary': main,
    '--color-primary-content': main && (main === hex ? lettersOn(main) : hex),
    '--primary-in-letters': main && shadeOf(main),
  }
  for (const [name, value] of Object.entries(styles)) document.documentElement.style.setProperty(name, value)
}

/** The shades of light colours are dull: olive for yellow. They are darker than others, or what is chosen would be the faintest. */
const shadeOf = (color: string) =>
  readableOn([ground, mixed(color, ground, 0.15)], color, lettersOn(color) === black ? 7 : 4.5)

/** The style of letters on a colour of their own. */
export const filled = (color: string) => `background: ${color}; color: ${lettersOn(color)}`

/** The style of a sign in a colour of its own, on a breath of the same colour. */
export const tinted = (color: string) =>
  `color: ${readableOn([mixed(color, ground, 0.125)], color)}; background: ${color}20`
