/** Going from step to step. The browser's own way back goes through them too, and loses nothing that was typed. */
import { redraw } from '../shared/draw.ts'
import { checkAvailability } from './data.ts'
import { furthestStep, page, type Step } from './state.ts'

export function goStep(step: Step) {
  if (step < page.currentStep) return history.go(step - page.currentStep)
  history.pushState(step, '')
  show(step)
}

export function followHistory() {
  history.replaceState(1, '')
  addEventListener('popstate', ({ state }) => show(Math.min(state ?? 1, furthestStep()) as Step))
}

function show(step: Step) {
  page.currentStep = step
  if (step > 2) checkAvailability()
  redraw()
  requestAnimationFrame(() => {
    scrollTo(0, 0)
    document.getElementById(`step-${step}`)?.focus({ preventScroll: true })
  })
}
