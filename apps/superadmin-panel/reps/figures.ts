/** Figures of each sales rep: what was sold, and what it brings to the service. */
import { sumMoney } from '../../../domain/money.ts'

export interface Sale {
  local_id: string
  comercial_id: string
  plan_vendido: string
  periodo: string
  precio_mensual: number
  /** Of the restaurant, which may have neither. */
  nombre: string | null
  subscription_status: string | null
}

interface Restaurant {
  id: string
  nombre?: string | null
  subscription_status: string | null
}

interface Read {
  sales: Omit<Sale, 'nombre' | 'subscription_status'>[]
  restaurants: Restaurant[]
  /** As told last: it goes before what stands in the list of restaurants. */
  states: Restaurant[]
  gone: { id: string }[]
}

/** Each sale with its restaurant, without those that were deleted. */
export function salesOf({ sales, restaurants, states, gone }: Read): Sale[] {
  const known = new Map(restaurants.map(restaurant => [restaurant.id, restaurant]))
  const stateOf = new Map(states.map(({ id, subscription_status }) => [id, subscription_status]))
  const deleted = new Set(gone.map(({ id }) => id))
  return sales
    .filter(({ local_id }) => !deleted.has(local_id))
    .map(sale => {
      const restaurant = known.get(sale.local_id)
      return {
        ...sale,
        nombre: restaurant?.nombre ?? null,
        subscription_status: stateOf.get(sale.local_id) ?? restaurant?.subscription_status ?? null,
      }
    })
}

const isActive = ({ subscription_status: state }: Sale) =>
  ['active', 'past_due', 'trialing'].includes(state ?? 'active')

export function figuresOf(sales: Sale[], plans: { nombre: string }[]) {
  const active = sales.filter(isActive)
  return {
    sales,
    active: active.length,
    monthly: sumMoney(active.map(({ precio_mensual }) => precio_mensual)),
    /** "3 Básico · 1 Cadena" */
    plans: plans
      .map(({ nombre }) => [active.filter(({ plan_vendido }) => plan_vendido === nombre).length, nombre])
      .filter(([count]) => count)
      .map(entry => entry.join(' '))
      .join(' · '),
  }
}
