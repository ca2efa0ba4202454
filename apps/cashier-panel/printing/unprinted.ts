/**
 * Orders of which the kitchen's paper lacks something. Every page of a till prints them: from their news at once, and by polling
 * those that came while no till was open, or whose till has died.
 */
import { groupBy } from '../../../domain/group-by.ts'
import { backendClient } from '../../shared/backend/index.ts'
import type { Read } from '../../shared/backend/rows.ts'
import { serviceTime } from '../../shared/clock.ts'
import { cardIsRead } from '../../shared/dining-room/data.ts'
import { printOrders } from '../../shared/dining-room/print-order.ts'
import { askForPrinters, printsForKitchen } from '../../shared/dining-room/printers.ts'
import { restaurant } from '../../shared/dining-room/restaurant.ts'
import { redraw } from '../../shared/draw.ts'
import { liveRows } from '../../shared/live-rows/index.ts'
import { playChime } from '../chime.ts'

const unprintedColumns =
  'id, mesa_id, tipo, items, impresa, sin_papel_desde, lock_expires_at, ultimo_error_impresion, creado_el, version'
type Unprinted = Read<'comandas', typeof unprintedColumns>

const lookedForEvery = 15_000
/** Orders that change together, as those of a table that moves, are heard of one after the other. */
const gatheredFor = 150
/** A till that has not reached the printers lately, as one at home, lets the others go first. */
const lastFor = 5000
const minute = 60_000
/** Older orders have long been cooked, or were told by word of mouth: a person decides. */
const printedFor = 30 * minute
/** A failure is told until somebody has seen to it, at least in the same service. */
const toldFor = 12 * 60 * minute

const isSince = ({ sin_papel_desde }: Unprinted, age: number) =>
  Date.parse(sin_papel_desde ?? '') > serviceTime() - age

/** To the minute: the same question can be answered with "as before". */
const longestAgo = () => new Date(Math.floor((serviceTime() - toldFor) / minute) * minute).toISOString()

const unprinted = liveRows<'comandas', Unprinted>('comandas', {
  restaurant: () => restaurant.id,
  read: () =>
    backendClient
      .from('comandas')
      .select(unprintedColumns)
      .eq('local_id', restaurant.id)
      .eq('impresa', false)
      .gte('sin_papel_desde', longestAgo())
      .order('sin_papel_desde')
      .limit(100),
  isFollowed: order => !order.impresa && isSince(order, toldFor),
  inOrder: (one, other) => Date.parse(one.creado_el) - Date.parse(other.creado_el),
  changed: redraw,
})

/** Orders of which a person has to know: they have failed, or have waited for a till for too long. */
export const failedOrders = () =>
  printsForKitchen()
    ? unprinted.all().filter(order => order.ultimo_error_impresion || !isSince(order, printedFor))
    : []

export function followUnprinted() {
  // another till prints while the person here reads the browser's question
  hasFailed = true
  askForPrinters().then(() => {
    hasFailed = false
  })
  unprinted.onNews((before, now) => {
    if (now && !now.impresa && now.ultimo_error_impresion && !before?.ultimo_error_impresion)
      playChime(0, 0.6, 1.2)
    printSoon()
  })
  backendClient
    .channel(`kitchen-tickets-${restaurant.id}`)
    .onChange({ table: 'comandas', event: '*', filter: `local_id=eq.${restaurant.id}` }, unprinted.hear)
    .join()
  const look = () => printUnprinted().finally(() => setTimeout(look, lookedForEvery))
  look()
}

export async function printUnprinted() {
  await unprinted.refresh()
  printSoon()
}

let isGathering = false
let hasFailed = false

function printSoon() {
  if (isGathering) return
  isGathering = true
  setTimeout(
    () => {
      isGathering = false
      printDue()
    },
    hasFailed ? lastFor : gatheredFor,
  )
}

/** New orders of one table are printed together. */
function printDue() {
  // while stations or products have not been read, their tickets would be left out
  if (!cardIsRead()) return
  const due = groupBy(unprinted.all().filter(isDue), ({ id, mesa_id }) => mesa_id ?? id)
  for (const ofTable of due.values()) void printAll(ofTable)
}

async function printAll(orders: Unprinted[]) {
  const outcome = await printOrders(orders.map(({ id }) => id))
  if (outcome !== 'none') hasFailed = outcome !== 'printed'
  // what has changed while the tickets were on their way
  if (outcome === 'printed') printSoon()
}

/** Nobody is printing it now, and it may be tried. */
const isDue = (order: Unprinted) =>
  isSince(order, printedFor) && !(order.lock_expires_at && Date.parse(order.lock_expires_at) > serviceTime())
