/**
 * Prints for the kitchen what its paper does not say yet, each thing once however many pages are at it: whoever takes an order
 * first prints it (`take-printing`), and the others see what has become of it.
 */
import type { BodyOf } from '../../../domain/http-functions/index.ts'
import type { Rows } from '../../../domain/rows.ts'
import { backendClient } from '../backend/index.ts'
import type { BackendError } from '../backend/request.ts'
import { deviceId } from '../device-id.ts'
import { redraw } from '../draw.ts'
import { idempotencyKey } from '../idempotency-key.ts'
import { ticketsFor } from './kitchen-paper.ts'
import { kitchenWaits, printsForKitchen, problemOf, print as send } from './printers.ts'

/** A device may have several pages open, and each prints on its own. */
const page = idempotencyKey()
const thisPage = () => `${deviceId()} ${page}`

/** Orders that this page is printing, and until when it holds the lock of each. */
const underWay = new Map<string, number>()
export const isPrinting = (id: string) => underWay.has(id)

/** An order is this page's for half a minute; a slow printer may take longer. */
const heldFor = 30_000
const renewedEvery = 10_000

/** A person wants what has failed tried again, or what is on paper printed once more. */
type Asked = BodyOf<'take-printing'>['como']

/** "none": there is nothing to print, or another page is at it. "doubt": a ticket may be out, and only a look at the printer tells. */
export type Printing = 'printed' | 'failed' | 'doubt' | 'none'

export const handleAutoPrint = ({ id }: { id: string }, como?: Asked) => printOrders([id], como)

/** Orders of one table go together: what is new there stands on one ticket. */
export async function printOrders(wanted: string[], como?: Asked): Promise<Printing> {
  const ids = wanted.filter(id => !isPrinting(id))
  if (!ids.length || !printsForKitchen()) return 'none'
  for (const id of ids) underWay.set(id, 0)
  try {
    const taken = await take(ids, como)
    return taken.length ? await print(taken, como === 'otra_vez') : 'none'
  } finally {
    for (const id of ids) underWay.delete(id)
    redraw()
  }
}

/** The orders as they stand now, as far as they are for this page to print. */
async function take(ids: string[], como?: Asked) {
  const until = Date.now() + heldFor
  const ask = () =>
    backendClient.functions.invoke('take-printing', {
      comandas: ids,
      pagina: thisPage(),
      ...(como && { como }),
    })
  const first = await ask()
  // they may be this page's already: then nobody else prints them for half a minute
  const { data, error } = first.error?.inDoubt ? await ask() : first
  if (error) console.error('[PRINT] No se ha podido tomar la comanda:', error.message)
  for (const { id } of data?.comandas ?? []) underWay.set(id, until)
  return data?.comandas ?? []
}

async function print(orders: Rows['comandas'][], isAgain: boolean): Promise<Printing> {
  const ids = orders.map(({ id }) => id)
  const isStillWanted = async () => {
    await hold(ids)
    return ids.every(id => Date.now() < (underWay.get(id) ?? 0))
  }
  const renewing = setInterval(() => hold(ids), renewedEvery)
  const tickets = await Promise.all(
    ticketsFor(orders, isAgain).map(async ({ key, address, ticket }) => {
      const result = await send(address, ticket, kitchenWaits, isStillWanted)
      return { key, outcome: result.outcome, problem: problemOf(address, result) }
    }),
  )
  clearInterval(renewing)
  const missing = tickets.filter(({ outcome }) => outcome !== 'printed')
  if (!missing.length) {
    await note({ comandas: ids })
    return 'printed'
  }
  const dudosa = missing.some(({ outcome }) => outcome === 'doubt')
  await note({
    comandas: ids,
    fallo: {
      error: missing.map(({ problem }) => problem).join(' · '),
      impresa_en: tickets.flatMap(({ key, outcome }) => (outcome === 'printed' ? key : [])),
      dudosa,
    },
  })
  return dudosa ? 'doubt' : 'failed'
}

/** While a printer was out of reach, another page may have printed them, or their dishes stand otherwise: then they are taken anew. */
async function hold(ids: string[]) {
  const { data } = await backendClient.functions.invoke('hold-printing', {
    comandas: ids,
    pagina: thisPage(),
  })
  if (data) for (const id of ids) underWay.set(id, data.es_mia ? Date.now() + heldFor : 0)
}

/** Retried until there is an answer: an outcome that is not stored would be printed again by another till. */
async function note(outcome: Omit<BodyOf<'note-printing'>, 'pagina'>): Promise<BackendError | null> {
  const { error } = await backendClient.functions.invoke('note-printing', { ...outcome, pagina: thisPage() })
  if (error?.code === 'network') {
    await new Promise(resolve => setTimeout(resolve, 2000))
    return note(outcome)
  }
  if (error) console.error('[PRINT]', error.message)
  return error
}

/** A person has seen to it that the kitchen knows of the order. */
export const marcarImpresaOK = (id: string) => note({ comandas: [id], a_mano: true })
