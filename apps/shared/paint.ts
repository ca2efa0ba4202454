/**
 * The restaurant's colour on its pages. It decorates, and marks what is chosen: what tells a state has a colour of the theme
 * that no restaurant changes.
 */
import { contrast, lettersOn, mixed, readableOn, white } from '../../domain/colours.ts'

/** The darkest that most texts stand on. The pages of the night keep the product's colour. */
const ground = '#f5f6f8'

/**
 * Gives the page a restaurant's colour. Letters that stand on it are black or white; letters and edges in this colour take the
 * nearest shade of it that can be read, also on ground that is tinted with the colour itself.
 */
export function paint(color: string | null) {
  const hex = /^#[0-9a-f]{6}$/i.test(color ?? '') ? color : null
  const inLetters = hex && readableOn([ground, mixed(hex, ground, 0.15)], hex)
  const styles = {
    '--brand-color': hex,
    '--brand-color-light': hex && `${hex}20`,
    '--brand-color-glow': hex && `${hex}40`,
    '--color-primary': hex,
    '--color-primary-content': hex && lettersOn(hex),
    '--primary-in-letters': inLetters,
    // a white button would not be seen on a white page
    '--primary-edge': hex && contrast(hex, white) < 1.2 ? inLetters : null,
  }
  for (const [name, value] of Object.entries(styles)) document.documentElement.style.setProperty(name, value)
}

/** The style of letters on a colour of their own. */
export const filled = (color: string) => `background: ${color}; color: ${lettersOn(color)}`

/** The style of a sign in a colour of its own, on a breath of the same colour. */
export const tinted = (color: string) =>
  `color: ${readableOn([mixed(color, ground, 0.125)], color)}; background: ${color}20`
