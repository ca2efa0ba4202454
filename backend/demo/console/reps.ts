/** Sales reps, and the restaurants that they have brought. */
import { type Plan, readPriceList } from '../../../domain/price-list.ts'
import type { Query } from '../../server/database/index.ts'
import { monthsAgo } from '../clock.ts'
import { add, idOf } from '../rows.ts'
import { team } from '../team.ts'
import { trialPrices } from '../trial-prices.ts'
import { customerId } from './restaurants.ts'

/**
 * The keys are the type of `rep` in sales and in set-up jobs, and removeConsole walks them to find
 * which rows to delete. A rep added here is therefore stored and removed with no other change,
 * while a sale that names a missing key fails the type check.
 */
export const reps = {
  nuria: { nombre: 'Nuria Cano', email: team.rep, telefono: '600 000 401', meta: 20, premio: 1500 },
  diego: {
    nombre: 'Diego Ferrer',
    email: 'diego.ferrer@zantivo.test',
    telefono: '600 000 402',
    meta: 12,
    premio: 800,
  },
  sara: { nombre: 'Sara Quintana', email: 'sara.quintana@zantivo.test', telefono: null, meta: 0, premio: 0 },
  // on leave since last month; her restaurants are still in her care
  teresa: {
    nombre: 'Teresa Blasco',
    email: 'teresa.blasco@zantivo.test',
    telefono: '600 000 404',
    meta: 0,
    premio: 0,
  },
}
/**
 * Taken from the keys of reps, so the two cannot drift apart. Object.entries widens keys to
 * string, hence the cast in addReps.
 */
type Rep = keyof typeof reps

/**
 * The id hangs on the email, not on the key or the name. Sales, set-up jobs and removeConsole each
 * work it out again through here instead of reading it back, so a new email means a new id for all
 * of them, and rows stored under the former one are no longer found.
 */
export const repId = (rep: Rep) => idOf('rep', reps[rep].email)

/**
 * Keyed by the plan's name, as sales spell it. rowOf casts what it finds, so a plan that is gone
 * from the trial prices throws there, on taking undefined apart.
 */
const plans = new Map(readPriceList(trialPrices).map(plan => [plan.nombre, plan]))
/** The monthly price agreed where the list has none. */
const agreed = 140

interface Sale {
  /**
   * Spelled exactly as `nombre` in customers: the id is derived from this text, and a typo gives
   * the id of no restaurant. It also makes the id of the sale, so a restaurant can have one sale
   * here.
   */
  restaurant: string
  rep: Rep
  /**
   * Must be the name of a plan in the trial prices.
   */
  plan: 'Básico' | 'Profesional' | 'A medida'
  /** Months ago. */
  sold: number
  isYearly?: boolean
  /** Of its subscription, where it does not simply pay. */
  status?: string
}

/**
 * Each sale comes after its restaurant signed up: one that joined 14 months ago is sold to 13
 * months ago. The oldest, at 13, is also where addPay begins to settle months, so an older sale
 * needs a longer loop there.
 */
const sales: Sale[] = [
  { restaurant: 'Mesón del Olivar', rep: 'nuria', plan: 'Profesional', sold: 13, isYearly: true },
  { restaurant: 'La Tasca de Amparo', rep: 'nuria', plan: 'Profesional', sold: 10 },
  { restaurant: 'Café Bar Estación', rep: 'nuria', plan: 'Básico', sold: 7 },
  { restaurant: 'Pizzería Da Nino', rep: 'nuria', plan: 'Básico', sold: 6 },
  { restaurant: 'Sidrería El Llagar', rep: 'nuria', plan: 'Básico', sold: 5 },
  { restaurant: 'Taberna Los Faroles', rep: 'nuria', plan: 'Profesional', sold: 4 },
  { restaurant: 'Bar La Esquina', rep: 'nuria', plan: 'Básico', sold: 4, status: 'past_due' },
  { restaurant: 'Arrocería Mar de Fondo', rep: 'nuria', plan: 'Profesional', sold: 3 },
  { restaurant: 'Hamburguesería Doble B', rep: 'nuria', plan: 'Básico', sold: 3 },
  { restaurant: 'Gastrobar Nube', rep: 'nuria', plan: 'Profesional', sold: 2 },
  { restaurant: 'El Rincón Vegano', rep: 'nuria', plan: 'Básico', sold: 1 },
  { restaurant: 'Casa Remedios', rep: 'nuria', plan: 'Básico', sold: 1 },
  {
    restaurant: 'Restaurante Marisquería Hermanos Fernández de la Torre e Hijos',
    rep: 'nuria',
    plan: 'A medida',
    sold: 1,
    isYearly: true,
  },
  { restaurant: 'Asador Tierra y Brasa', rep: 'diego', plan: 'Profesional', sold: 8 },
  { restaurant: 'Cervecería Lúpulo', rep: 'diego', plan: 'Básico', sold: 5 },
  { restaurant: 'Brasería Don Simón', rep: 'diego', plan: 'Profesional', sold: 2, status: 'trialing' },
  { restaurant: 'Sushi Nami', rep: 'sara', plan: 'Profesional', sold: 2 },
  { restaurant: 'Chiringuito La Ola', rep: 'teresa', plan: 'Básico', sold: 8, status: 'canceled' },
]

/** Sold by one rep, and in the care of nobody since. */
const ended: Sale = { restaurant: 'Venta El Cruce', rep: 'teresa', plan: 'Básico', sold: 11 }

/**
 * Runs once the restaurants are stored, since its last query updates their rows, and before
 * addPay, which settles months on the strength of these sales.
 */
export async function addReps(query: Query) {
  const monthAgo = monthsAgo(1)
  await add(
    query,
    'comerciales',
    Object.entries(reps).map(([rep, { nombre, email, telefono, meta, premio }]) => ({
      id: repId(rep as Rep),
      nombre,
      email,
      telefono,
      activo: rep !== 'teresa',
      fecha_baja: rep === 'teresa' ? monthAgo : null,
      objetivo_anual_ventas: meta,
      objetivo_anual_premio: premio,
      creado_el: monthsAgo(15),
    })),
  )
  // The ended sale goes in with the others and is deleted right after, so it passes through the
  // table as a sale that once was. It is not in `sales`, so the update below leaves the plan and
  // status of its restaurant alone.
  await add(query, 'comercial_ventas', [ended, ...sales].map(rowOf))
  await query('delete from public.comercial_ventas where local_id = $1::text::uuid', [
    customerId(ended.restaurant),
  ])
  // JSON.stringify drops an undefined status, the recordset then reads null, and coalesce makes it
  // 'active'. A sale with 'past_due' keeps that word.
  await query(
    `update public.locales l set plan_suscripcion = plan, subscription_status = coalesce(status, 'active')
     from jsonb_to_recordset($1::text::jsonb) as sale (id uuid, plan text, status text) where l.id = sale.id`,
    [
      JSON.stringify(
        sales.map(({ restaurant, plan, status }) => ({ id: customerId(restaurant), plan, status })),
      ),
    ],
  )
}

/**
 * A price of 0 counts as none, because of `||`, and becomes 140. A yearly sale earns the yearly
 * bonus on top of the usual one: bonus_euros holds the sum, and bonus_anual repeats the yearly
 * part, which is 0 for a monthly sale.
 */
function rowOf({ restaurant, rep, plan, sold, isYearly = false }: Sale) {
  const { precio_mensual, bonus_euros, bonus_anual } = plans.get(plan) as Plan
  const forYear = isYearly ? bonus_anual : 0
  return {
    id: idOf('sale of the service', restaurant),
    local_id: customerId(restaurant),
    comercial_id: repId(rep),
    plan_vendido: plan,
    periodo: isYearly ? 'anual' : 'mensual',
    precio_mensual: precio_mensual || agreed,
    bonus_anual: forYear,
    bonus_euros: bonus_euros + forYear,
    fecha_venta: monthsAgo(sold),
  }
}
