/**
 * Prints orders in the kitchen, each once however many pages are at it: whoever takes an order first prints it
 * (`rpc_tomar_impresion`), and the others see what has become of it.
 */
import { lastAdded } from '../../../domain/orders/readers.ts'
import type { Rows } from '../../../domain/rows.ts'
import { tableLabel } from '../../../domain/tables.ts'
import type { Part } from '../../../domain/tickets/document.ts'
import {
  dishesOfOrder,
  type KitchenTicket,
  kitchenTicket,
  kitchenTicketCopy,
} from '../../../domain/tickets/kitchen-tickets.ts'
import { backendClient } from '../backend/index.ts'
import type { BackendError } from '../backend/request.ts'
import { deviceId } from '../device-id.ts'
import { redraw } from '../draw.ts'
import { idempotencyKey } from '../idempotency-key.ts'
import { tables } from './live.ts'
import {
  barPrinter,
  kitchenPrinter,
  kitchenWaits,
  print,
  printerStations,
  printersOf,
  printsForKitchen,
  problemOf,
} from './printers.ts'
import type { Order } from './records.ts'
import { categoryOf, productWith, restaurant } from './restaurant.ts'

/** A device may have several pages open, and each prints on its own. */
const thisPage = `${deviceId} ${idempotencyKey()}`

/** Orders that this page is printing, and until when each is its own. */
const underWay = new Map<string, number>()
export const isPrinting = (id: string) => underWay.has(id)

/** An order is this page's for half a minute; a slow printer may take longer. */
const heldFor = 30_000
const renewedEvery = 10_000

interface Asked {
  /** A person wants it tried again. */
  p_a_mano?: boolean
  /** It has been printed, and is to be printed once more. */
  p_otra_vez?: boolean
}

/** Answers whether this page has printed the order: another one may have been first. */
export async function handleAutoPrint({ id }: Pick<Order, 'id'>, asked: Asked = {}) {
  if (underWay.has(id) || !printsForKitchen()) return false
  underWay.set(id, 0)
  try {
    const order = await take(id, asked)
    return order !== undefined && (await printOrder(order))
  } finally {
    underWay.delete(id)
    redraw()
  }
}

/** The order as it stands now, when it is for this page to print. */
async function take(id: string, asked: Asked = {}) {
  const until = Date.now() + heldFor
  const ask = () =>
    backendClient.rpc('rpc_tomar_impresion', { p_comanda_id: id, p_pagina: thisPage, ...asked })
  const first = await ask()
  // it may be this page's already: then nobody else prints it for half a minute
  const { data, error } = first.error?.inDoubt ? await ask() : first
  if (error) console.error('[PRINT] No se ha podido tomar la comanda:', error.message)
  else if (underWay.has(id)) underWay.set(id, data.length ? until : 0)
  return data?.[0]
}

/** While a printer was out of reach, the order may have been cancelled, or printed by another page. */
async function isStillWanted(id: string) {
  await take(id)
  return Date.now() < (underWay.get(id) ?? 0)
}

async function printOrder(order: Rows['comandas']) {
  const renewing = setInterval(() => take(order.id), renewedEvery)
  const tickets = await Promise.all(
    ticketsOf(order).map(async ({ key, address, ticket }) => {
      const result = await print(address, ticket, kitchenWaits, () => isStillWanted(order.id))
      return { key, isOut: result.outcome === 'printed', result, problem: problemOf(address, result) }
    }),
  )
  clearInterval(renewing)
  const missing = tickets.filter(({ isOut }) => !isOut)
  await note({
    p_comanda_id: order.id,
    p_pagina: thisPage,
    p_hasta: lastAdded(order.items),
    ...(missing.length && {
      p_error: missing.map(({ problem }) => problem).join(' · '),
      p_impresa_en: [...order.impresa_en, ...tickets.flatMap(({ key, isOut }) => (isOut ? key : []))],
      p_dudosa: order.impresion_dudosa || missing.some(({ result }) => result.outcome === 'doubt'),
    }),
  })
  return missing.length === 0
}

type Noted = Parameters<typeof backendClient.rpc<'rpc_anotar_impresion'>>[1]

/** What is not stored would be printed again by another till, so it is sent until there is an answer. */
async function note(outcome: Noted): Promise<BackendError | null> {
  const { error } = await backendClient.rpc('rpc_anotar_impresion', outcome)
  if (error?.code === 'network') {
    await new Promise(resolve => setTimeout(resolve, 2000))
    return note(outcome)
  }
  if (error) console.error('[PRINT]', error.message)
  return error
}

/** A person has seen to it that the kitchen knows of the order. */
export const marcarImpresaOK = (id: string) => note({ p_comanda_id: id, p_pagina: thisPage })

// ---------------------------------------------------------------- what is printed where

interface Addressed {
  /** "cocina", or the id of a station. */
  key: string
  address: string
  ticket: Part[]
}

/**
 * The kitchen's printer gets the whole order, and each station that has a printer gets its dishes. The bar's printer
 * stands in for the kitchen's where there is no other.
 */
function ticketsOf(order: Rows['comandas']): Addressed[] {
  const stations = printerStations()
  const printed = order.impresa_hasta
  const dishes = dishesOfOrder(
    printed === null ? order.items : order.items.filter(line => (line.anadido ?? 0) > printed),
  )
  const whole = kitchenPrinter() ?? (stations.length ? undefined : barPrinter())
  const table = tables.get(order.mesa_id)
  const common = {
    order,
    table: table ? tableLabel(table) : '—',
    rank: rankOf,
    mayBeOut: order.impresion_dudosa,
    isAddition: printed !== null,
    isChanged: !table && order.impresa_el !== null,
  }
  return [
    ...(whole ? [{ key: 'cocina', address: whole, dishes, station: undefined }] : []),
    ...stations.map(station => ({
      key: station.id,
      address: station.address,
      dishes: dishes.filter(dish => printersOf(dish).some(({ id }) => id === station.id)),
      station: station.nombre,
    })),
  ]
    .filter(ticket => ticket.dishes.length && !order.impresa_en.includes(ticket.key))
    .map(({ key, address, ...own }) => ({ key, address, ticket: withCopy({ ...common, ...own }) }))
}

const withCopy = (ticket: KitchenTicket) => [
  ...kitchenTicket(ticket),
  ...(restaurant.printers.double_copy === true ? kitchenTicketCopy(ticket) : []),
]

const rankOf: KitchenTicket['rank'] = dish =>
  categoryOf(productWith(dish.producto_id)?.categoria_id ?? dish.categoria_id ?? null)?.orden_impresion ?? 99
