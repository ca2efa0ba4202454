/** Measures how the letters of a page stand out. */
import type { Page } from 'playwright-core'

/** The texts on the screen whose letters have a contrast below 4.5 to what lies under them, with that contrast. */
export const hardToRead = (page: Page) =>
  page.evaluate(() => {
    const pixel = document.createElement('canvas').getContext('2d', { willReadFrequently: true })
    if (!pixel) throw new Error('No canvas')

    /** The colour that is seen when these are laid one over the other. */
    const seen = (colours: string[]) => {
      for (const colour of ['#fff', ...colours]) {
        pixel.fillStyle = colour
        pixel.fillRect(0, 0, 1, 1)
      }
      const [red, green, blue] = [...pixel.getImageData(0, 0, 1, 1).data]
        .map(channel => channel / 255)
        .map(part => (part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4))
      return 0.2126 * red + 0.7152 * green + 0.0722 * blue
    }
    /** How much of an element is seen, as it and what is around it shine through. */
    const share = (element: Element | null): number =>
      element ? Number(getComputedStyle(element).opacity) * share(element.parentElement) : 1
    const paint = (element: Element, what: 'color' | 'backgroundColor') =>
      `color-mix(in srgb, ${getComputedStyle(element)[what]} ${share(element) * 100}%, transparent)`
    const under = (element: Element | null): string[] =>
      element ? [...under(element.parentElement), paint(element, 'backgroundColor')] : []

    return [...document.querySelectorAll('body *')].flatMap(element => {
      const text = [...element.childNodes]
        .filter(node => node.nodeType === Node.TEXT_NODE)
        .map(node => node.textContent?.trim())
        .join('')
      if (!text || !element.checkVisibility() || element.closest(':disabled')) return []
      const ground = under(element)
      const [darker, lighter] = [seen(ground), seen([...ground, paint(element, 'color')])].sort(
        (a, b) => a - b,
      )
      const contrast = (lighter + 0.05) / (darker + 0.05)
      // a sign is larger than letters
      const least = element.matches('.material-symbols-outlined') ? 3 : 4.5
      return contrast < least ? [`${text}: ${contrast.toFixed(1)}`] : []
    })
  })
