/** The set-up jobs of the sales reps, and what they were paid for the months since their first sale. */
import type { Query } from '../../server/database/index.ts'
import { monthsAgo } from '../clock.ts'
import { add, idOf } from '../rows.ts'
import { repId, type reps } from './reps.ts'
import { customerId } from './restaurants.ts'

interface Job {
  restaurant: string
  rep: keyof typeof reps
  /** Months since it was given to the rep. */
  ago: number
  estado: 'pendiente' | 'completado_por_comercial' | 'aprobado' | 'rechazado'
  notas?: string
  motivo_rechazo?: string
}

const jobs: Job[] = [
  { restaurant: 'La Tasca de Amparo', rep: 'nuria', ago: 9, estado: 'aprobado' },
  { restaurant: 'Asador Tierra y Brasa', rep: 'diego', ago: 7, estado: 'aprobado' },
  { restaurant: 'Taberna Los Faroles', rep: 'nuria', ago: 3, estado: 'aprobado' },
  {
    restaurant: 'Brasería Don Simón',
    rep: 'diego',
    ago: 1,
    estado: 'rechazado',
    motivo_rechazo: 'Falta cargar la carta de vinos',
  },
  { restaurant: 'Gastrobar Nube', rep: 'nuria', ago: 1, estado: 'completado_por_comercial' },
  { restaurant: 'Sushi Nami', rep: 'sara', ago: 1, estado: 'completado_por_comercial' },
  {
    restaurant: 'Casa Remedios',
    rep: 'nuria',
    ago: 0,
    estado: 'pendiente',
    notas: 'Abren a las 13:00: mejor por la mañana',
  },
]

export async function addPay(query: Query) {
  await add(
    query,
    'comercial_setups',
    jobs.map(({ restaurant, rep, ago, estado, notas = null, motivo_rechazo = null }) => ({
      id: idOf('set-up', restaurant),
      comercial_id: repId(rep),
      local_id: customerId(restaurant),
      estado,
      fecha_asignado: monthsAgo(ago),
      fecha_completado: estado === 'pendiente' ? null : monthsAgo(ago),
      fecha_aprobado: estado === 'aprobado' ? monthsAgo(ago) : null,
      precio_cobrado: 250,
      pago_comercial: 100,
      notas,
      motivo_rechazo,
    })),
  )
  // each has paid, or not, since its sale
  await query('delete from private.past_subscriptions')
  // month after month, as operators do it; the last one waits to be paid
  for (let ago = 13; ago >= 0; ago--)
    await query('select private.settle(private.month_of($1::text::timestamptz), now())', [monthsAgo(ago)])
  await query(
    `update public.comercial_liquidaciones set estado = 'pagado', pagado_el = (mes || '-05 10:00+01')::timestamptz + interval '1 month'
     where mes < private.month_of($1::text::timestamptz)`,
    [monthsAgo(1)],
  )
}
