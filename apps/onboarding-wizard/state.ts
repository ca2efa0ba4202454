/** State of the page until it is left. */
import { redraw } from '../shared/draw.ts'
import type { Section } from './sections.ts'

export const page = {
  /** The PIN is set, and the office shows. */
  isOpen: false,
  /** The fault in the name or the PIN. */
  error: '',
  /** Null for the office as it is entered. */
  section: null as Section | null,
  /** The tour's step, from 0; null when it is over. */
  step: null as number | null,
  toast: '',
}

let fading: ReturnType<typeof setTimeout> | undefined

export function showToast(text: string, milliseconds = 3500) {
  clearTimeout(fading)
  page.toast = text
  redraw()
  fading = setTimeout(() => {
    page.toast = ''
    redraw()
  }, milliseconds)
}
