/** The restaurant's colour on its pages. */

/** Gives the page a restaurant's colour, with a text colour that can be read on it. */
export function paint(color: string | null) {
  const hex = /^#[0-9a-f]{6}$/i.test(color ?? '') ? color : null
  const styles = {
    '--brand-color': hex,
    '--brand-color-light': hex && `${hex}20`,
    '--brand-color-glow': hex && `${hex}40`,
    '--color-primary': hex,
    '--color-primary-content': hex && (isLight(hex) ? '#000000' : '#ffffff'),
  }
  for (const [name, value] of Object.entries(styles)) document.documentElement.style.setProperty(name, value)
}

/** Whether black letters stand out more than white ones; the better ones reach a contrast of 4.5 on any colour. */
function isLight(hex: string) {
  const [red, green, blue] = [1, 3, 5]
    .map(start => Number.parseInt(hex.slice(start, start + 2), 16) / 255)
    .map(part => (part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4))
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue > 0.179
}
