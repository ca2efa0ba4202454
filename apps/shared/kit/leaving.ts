/** Asks before something typed is lost: when another view is opened, and when the tab is closed. */
import { confirmDelete } from '../confirm.ts'

interface Unsaved {
  isThere: () => boolean
  forget: () => void
}

const kept = new Map<unknown, Unsaved>()

/**
 * From now on people are asked about `what` whenever there is something in it that is not saved, until the answer is called;
 * `forget` takes it back when they leave all the same. What saves itself is not named here.
 */
export function askAbout(what: unknown, isThere: () => boolean, forget = () => {}) {
  kept.set(what, { isThere, forget })
  return () => void kept.delete(what)
}

const unsaved = () => [...kept.values()].filter(one => one.isThere())

export const agreesToLose = () =>
  confirmDelete('Hay cambios sin guardar. ¿Salir sin guardarlos?', '✏️', 'Salir')

/** To be asked before the page or its view goes. Whoever has agreed is not asked again. */
export async function mayLeave() {
  const lost = unsaved()
  if (lost.length && !(await agreesToLose())) return false
  for (const { forget } of lost) forget()
  return true
}

/** The browser asks in its own words. */
export const guardTab = () =>
  addEventListener('beforeunload', event => {
    if (unsaved().length) event.preventDefault()
  })
