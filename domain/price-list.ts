/** The plans at which the service itself is sold, as its settings name them. */

export interface Plan {
  nombre: string
  orden: number
  /** Of a negotiated one the price stands in each sale. */
  tipo: 'gratis' | 'fijo' | 'negociado'
  precio_mensual: number
  /** A sales rep's bonus, paid once, and the larger one for a whole year. */
  bonus_euros: number
  bonus_anual: number
  /** The one that a sale begins with. */
  preferido: boolean
}

/** Plans that reps sell. */
export const sellable = <Listed extends { tipo: string }>(plans: Listed[]) =>
  plans.filter(({ tipo }) => tipo !== 'gratis')

/** Fails with what is wrong with it, in words for whoever runs the service. */
export function readPriceList(text: string): Plan[] {
  const given: unknown = parsed(text)
  if (!Array.isArray(given))
    throw new Error('no es una lista en JSON, como [{"nombre":"Básico","precio":39}]')
  const plans = given.map(planOf)
  const names = new Set(plans.map(({ nombre }) => nombre))
  if (names.size < plans.length) throw new Error('dos planes se llaman igual')
  if (plans.filter(({ tipo }) => tipo === 'gratis').length !== 1)
    throw new Error('un plan, y solo uno, tiene que ser gratis, con "precio": 0')
  return plans
}

function parsed(text: string) {
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}

function planOf(given: Record<string, unknown> | null, orden: number): Plan {
  const { nombre, precio, bonus = 0, bonus_anual = 0, preferido = false } = given ?? {}
  if (typeof nombre !== 'string' || !nombre.trim()) throw new Error('un plan no tiene "nombre"')
  if (precio !== null && !isAmount(precio))
    throw new Error(`«${nombre}» no tiene "precio" al mes; null es que se negocia`)
  if (!isAmount(bonus) || !isAmount(bonus_anual)) throw new Error(`el bonus de «${nombre}» no es un importe`)
  return {
    nombre: nombre.trim(),
    orden,
    tipo: precio === null ? 'negociado' : precio === 0 ? 'gratis' : 'fijo',
    precio_mensual: precio ?? 0,
    bonus_euros: bonus,
    bonus_anual,
    preferido: preferido === true,
  }
}

const isAmount = (value: unknown): value is number =>
  typeof value === 'number' && value >= 0 && Math.round(value * 100) / 100 === value
