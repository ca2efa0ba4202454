/** Confetti and small movements. Who has asked the device for calm sees none of them. */
import type { Options } from 'canvas-confetti'
import { bringAhead } from '../../shared/late-parts.ts'

export const isCalm = () => matchMedia('(prefers-reduced-motion: reduce)').matches

/** A burst over everything, also over dialogs. */
export async function celebrate(options: Options) {
  if (isCalm()) return
  const canvas = Object.assign(document.createElement('canvas'), {
    className: 'pointer-events-none m-0 size-full border-0 bg-transparent p-0',
    popover: 'manual',
  })
  try {
    const brought = await bringAhead(import('canvas-confetti'))
    if (!brought) return
    document.body.append(canvas)
    canvas.showPopover()
    await brought.default.create(canvas, { resize: true })(options)
  } catch (error) {
    console.warn('[Club] No confetti:', error)
  } finally {
    canvas.remove()
  }
}

/** For a prize that cannot be had yet. */
export function shake(element: Element) {
  if (isCalm()) return
  const offsets = [0, -7, 7, -5, 4, -2, 0]
  const times = [0, 0.15, 0.35, 0.55, 0.75, 0.9, 1]
  element.animate(
    offsets.map((x, step) => ({ transform: `translateX(${x}px)`, offset: times[step] })),
    450,
  )
}

export function pop(element: Element) {
  if (isCalm()) return
  element.animate([{ transform: 'scale(1)' }, { transform: 'scale(1.12)' }, { transform: 'scale(1.04)' }], {
    duration: 300,
    easing: 'cubic-bezier(0.34, 1.56, 0.64, 1)',
  })
}
