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
import type { Order } from './records.ts'

/** A device may have several pages open, and each prints on its own. */
const thisPage = `${deviceId} ${idempotencyKey()}`

/** Orders that this page is printing, and until when each is its own. */
const underWay = new Map<string, number>()
export const isPrinting = (id: string) => underWay.has(id)

/** An order is this page's for half a minute; a slow printer may take longer. */
const heldFor = 30_000
const renewedEvery = 10_000

/** A person wants what has failed tried again, or what is on paper printed once more. */
type Asked = BodyOf<'take-printing'>['como']

/** Answers whether this page has printed the order: another one may have been first. */
export const handleAutoPrint = ({ id }: Pick<Order, 'id'>, como?: Asked) => printOrders([id], como)

/** Prints what is still to be cooked of these orders once more, on one ticket. */
export const printAgain = (orders: Pick<Order, 'id'>[]) =>
  printOrders(
    orders.map(({ id }) => id),
    'otra_vez',
  )

async function printOrders(ids: string[], como?: Asked) {
  if (ids.some(isPrinting) || !printsForKitchen()) return false
  for (const id of ids) underWay.set(id, 0)
  try {
    const taken = await take(ids, como)
    return taken.length > 0 && (await print(taken, como === 'otra_vez'))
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
      pagina: thisPage,
      ...(como && { como }),
    })
  const first = await ask()
  // they may be this page's already: then nobody else prints them for half a minute
  const { data, error } = first.error?.inDoubt ? await ask() : first
  if (error) console.error('[PRINT] No se ha podido tomar la comanda:', error.message)
  const taken = data?.comandas ?? []
  if (!error) for (const id of ids) if (underWay.has(id)) underWay.set(id, taken.length ? until : 0)
  return taken
}

async function print(orders: Rows['comandas'][], isAgain: boolean) {
  const ids = orders.map(({ id }) => id)
  // while a printer was out of reach, another page may have printed them
  const isStillWanted = async () => Date.now() < Math.min(...ids.map(id => underWay.get(id) ?? 0))
  const renewing = setInterval(() => hold(ids), renewedEvery)
  const tickets = await Promise.all(
    ticketsFor(orders, isAgain).map(async ({ key, address, ticket }) => {
      const result = await send(address, ticket, kitchenWaits, isStillWanted)
      return { key, isOut: result.outcome === 'printed', result, problem: problemOf(address, result) }
    }),
  )
  clearInterval(renewing)
  const missing = tickets.filter(({ isOut }) => !isOut)
  const isOut = missing.length === 0
  await note({
    comandas: ids,
    ...(!isOut && {
      fallo: {
        error: missing.map(({ problem }) => problem).join(' · '),
        impresa_en: [
          ...orders.flatMap(({ impresa_en }) => impresa_en),
          ...tickets.flatMap(ticket => (ticket.isOut ? ticket.key : [])),
        ],
        dudosa:
          orders.some(({ impresion_dudosa }) => impresion_dudosa) ||
          missing.some(({ result }) => result.outcome === 'doubt'),
      },
    }),
  })
  return isOut
}

/** A slow printer may take longer than half a minute. */
async function hold(ids: string[]) {
  const { data } = await backendClient.functions.invoke('hold-printing', { comandas: ids, pagina: thisPage })
  for (const id of ids) if (underWay.has(id)) underWay.set(id, data?.es_mia ? Date.now() + heldFor : 0)
}

/** What is not stored would be printed again by another till, so it is sent until there is an answer. */
async function note(outcome: Omit<BodyOf<'note-printing'>, 'pagina'>): Promise<BackendError | null> {
  const { error } = await backendClient.functions.invoke('note-printing', { ...outcome, pagina: thisPage })
  if (error?.code === 'network') {
    await new Promise(resolve => setTimeout(resolve, 2000))
    return note(outcome)
  }
  if (error) console.error('[PRINT]', error.message)
  return error
}

/** A person has seen to it that the kitchen knows of the order. */
export const marcarImpresaOK = (id: string) => note({ comandas: [id], a_mano: true })
