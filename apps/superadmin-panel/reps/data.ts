/** Data for the view of the sales reps, all of it read together. */
import { groupBy } from '../../../domain/group-by.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { redraw } from '../../shared/draw.ts'
import { publish } from '../../shared/handlers.ts'
import { oneAtATime } from '../../shared/one-at-a-time.ts'
import { showToast } from '../../shared/toast.ts'
import { isOnLeave, type Rep, reps } from '../reps-list.ts'
import { plans, soldPlans } from '../sale-terms.ts'
import { figuresOf, type Sale, salesOf } from './figures.ts'

interface Choice {
  id: string
  nombre: string
}

/**
 * Filled in one go by `loadComerciales` and read by the functions at the end. Until then it is
 * empty, which gives figures of zero and no names.
 */
export const book = {
  /** By the rep. */
  sales: new Map<string, Sale[]>(),
  /** Restaurants that a sale or a set-up may name, by their names. */
  restaurants: [] as Choice[],
  /** Why some of the figures are missing. */
  failure: '',
}

/**
 * Starts all six reads at once. Only four answers are taken from the array: `reps` and `plans`
 * keep their own results, which are looked up there afterwards.
 */
export const loadComerciales = oneAtATime(async () => {
  const [sales, restaurants, gone, states] = await Promise.all([
    backendClient
      .from('comercial_ventas')
      .select('comercial_id, plan_vendido, periodo, precio_mensual, local_id')
      .eq('es_renovacion', false),
    backendClient.rpc('superadmin_get_locales'),
    backendClient.rpc('superadmin_get_locales_eliminados_ids'),
    backendClient.rpc('superadmin_get_locales_status'),
    reps.load(),
    plans.load(),
  ])
  // Without the reps there is nobody to show figures for, so it stops here and `book` keeps what
  // it had.
  if (reps.failure) {
    console.error('Error loading comerciales:', reps.failure)
    return showToast(`Error: ${reps.failure}`, 'error')
  }
  // If this read failed there is no data, and `new Set(undefined)` is simply empty.
  const deleted = new Set(gone.data?.map(({ id }) => id))
  // The order decides which message is shown when several reads fail: the first one found goes
  // into `book.failure`.
  const answers = [sales, restaurants, gone, states]
  // A read that failed counts as an empty list, so the other figures can still be drawn, with the
  // failure told beside them. Restaurants without a name are listed by the email of their owner,
  // and sorted by what is shown.
  Object.assign(book, {
    sales: groupBy(
      salesOf({
        sales: sales.data ?? [],
        restaurants: restaurants.data ?? [],
        states: states.data ?? [],
        gone: gone.data ?? [],
      }),
      sale => sale.comercial_id,
    ),
    restaurants: (restaurants.data ?? [])
      .filter(({ id }) => !deleted.has(id))
      .map(({ id, nombre, owner_email }) => ({ id, nombre: nombre || owner_email || '—' }))
      .sort((one, other) => one.nombre.localeCompare(other.nombre, 'es')),
    failure: answers.find(({ error }) => error)?.error?.message ?? '',
  } satisfies typeof book)
  redraw()
})
publish({ loadComerciales })

/**
 * A rep without sales has no entry in the map and gets figures of zero. The plans are looked up at
 * each call.
 */
export const salesFigures = ({ id }: Rep) => figuresOf(book.sales.get(id) ?? [], soldPlans())

/** For a form that names one. */
export const activeReps = () =>
  Object.fromEntries((reps.rows ?? []).filter(rep => !isOnLeave(rep)).map(({ id, nombre }) => [id, nombre]))

export const restaurantNames = () =>
  Object.fromEntries(book.restaurants.map(({ id, nombre }) => [id, nombre]))
