/** The ways of paying that the tills on this device offer. The added ones are kept on the device, whatever restaurant works with it. */
import { redraw } from './draw.ts'

export const fixedMethods = ['Efectivo', 'Tarjeta']

const key = 'zantivo_payment_methods'

/** In the order in which they were added. */
let added = stored()

// another page on this device edits the same list
addEventListener('storage', event => {
  if (event.key !== key) return
  added = stored()
  redraw()
})

function stored(): string[] {
  try {
    const names = JSON.parse(localStorage.getItem(key) ?? '[]')
    return Array.isArray(names) ? names.filter(name => typeof name === 'string') : []
  } catch {
    return []
  }
}

export const addedMethods = () => added

export const paymentMethods = () => [...fixedMethods, ...added]

/** False when the way of paying is there already, however it is written. */
export function addPaymentMethod(name: string) {
  const isThere = paymentMethods().some(method => method.toLowerCase() === name.toLowerCase())
  if (!isThere) keep([...added, name])
  return !isThere
}

export const removePaymentMethod = (name: string) => keep(added.filter(method => method !== name))

function keep(names: string[]) {
  added = names
  try {
    localStorage.setItem(key, JSON.stringify(names))
  } catch {}
  redraw()
}
