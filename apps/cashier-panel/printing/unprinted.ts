/**
 * The orders that the kitchen has no ticket of. What nobody has printed for a while is printed from here: orders that came
 * while no till was open, or whose till has died.
 */
import type { Rows } from '../../../domain/rows.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { serviceTime } from '../../shared/clock.ts'
import { handleAutoPrint } from '../../shared/dining-room/print-order.ts'
import { printsForKitchen } from '../../shared/dining-room/printers.ts'
import { restaurant } from '../../shared/dining-room/restaurant.ts'
import { redraw } from '../../shared/draw.ts'
import { liveRows } from '../../shared/live-rows.ts'
import { playChime } from '../chime.ts'
import { page } from '../state.ts'

type Unprinted = Pick<
  Rows['comandas'],
  | 'id'
  | 'mesa_id'
  | 'tipo'
  | 'estado'
  | 'por_servir'
  | 'impresa'
  | 'impresa_hasta'
  | 'lock_expires_at'
  | 'ultimo_error_impresion'
  | 'creado_el'
  | 'en_cocina_el'
  | 'version'
>

const lookedForEvery = 15_000
const minute = 60_000
/** An older order has long been cooked, or nobody wants its ticket. */
const printedFor = 30 * minute
/** What has failed is told until somebody has seen to it, at least in the same service. */
const toldFor = 12 * 60 * minute

const youngerThan = (age: number) => new Date(serviceTime() - age).toISOString()
/** What was added to an order on paper is new, however long its guests have been there. */
const isYoung = ({ creado_el, en_cocina_el, impresa_hasta }: Unprinted) =>
  impresa_hasta !== null || Date.parse(en_cocina_el ?? creado_el) > serviceTime() - printedFor
/** What was planned for later is as old as its time in the kitchen. */
const cameSince = (age: number) => `creado_el.gte.${youngerThan(age)},en_cocina_el.gte.${youngerThan(age)}`

const unprinted = liveRows<'comandas', Unprinted>('comandas', {
  restaurant: () => restaurant.id,
  read: () =>
    backendClient
      .from('comandas')
      .select(
        'id, mesa_id, tipo, estado, por_servir, impresa, impresa_hasta, lock_expires_at, ultimo_error_impresion, creado_el, en_cocina_el, version',
      )
      .eq('local_id', restaurant.id)
      .eq('impresa', false)
      .eq('por_servir', true)
      .neq('estado', 'cancelada')
      .or(
        `${cameSince(printedFor)},and(or(ultimo_error_impresion.not.is.null,impresa_hasta.not.is.null),or(${cameSince(toldFor)}))`,
      )
      .order('creado_el')
      .limit(100),
  // what has been served was cooked without a ticket
  isFollowed: order =>
    !order.impresa &&
    order.por_servir === true &&
    order.estado !== 'cancelada' &&
    (order.ultimo_error_impresion !== null || isYoung(order)),
  inOrder: (one, other) => Date.parse(one.creado_el) - Date.parse(other.creado_el),
  changed: redraw,
})

/** Those of which a person has to know. */
export const failedOrders = () =>
  printsForKitchen() ? unprinted.all().filter(order => order.ultimo_error_impresion) : []

export function followUnprinted() {
  unprinted.onNews((before, now) => {
    if (now && !now.impresa && now.ultimo_error_impresion && !before?.ultimo_error_impresion)
      playChime(0, 0.6, 1.2)
  })
  backendClient
    .channel(`kitchen-tickets-${restaurant.id}`)
    .onChange({ table: 'comandas', event: '*', filter: `local_id=eq.${restaurant.id}` }, unprinted.hear)
    .join()
  const look = async () => {
    await unprinted.refresh()
    // while stations or products have not been read, their tickets would be left out
    if (page.start === 'running')
      for (const order of unprinted.all()) if (isDue(order)) void handleAutoPrint(order)
    setTimeout(look, lookedForEvery)
  }
  look()
}

/** Nobody is printing it now, and it may be tried. */
const isDue = (order: Unprinted) =>
  (order.tipo === 'Mesa' || order.estado !== 'pendiente_pago') &&
  isYoung(order) &&
  !(order.lock_expires_at && Date.parse(order.lock_expires_at) > serviceTime())
