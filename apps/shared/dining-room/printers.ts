/** The printers of the restaurant, and the way to them. Only those that take such documents count. */
import type { OrderLine } from '../../../domain/orders/order-line.ts'
import { type Part, ticketDocument } from '../../../domain/tickets/document.ts'
import { askForPrinter, noPermission, type PrintResult, printToEpson, printWithRetries } from '../printer.ts'
import { restaurant, stationsOf } from './restaurant.ts'

const named = (place: 'kitchen' | 'bar') =>
  (restaurant.printers[`${place}_epos`] === true && restaurant.printers[place]?.trim()) || undefined

export const kitchenPrinter = () => named('kitchen')
export const barPrinter = () => named('bar')

/** Stations with a printer of their own. */
export const printerStations = () =>
  restaurant.stations.flatMap(station => {
    const address = station.impresora_epos && station.impresora_ip?.trim()
    return address ? { ...station, address } : []
  })

/** The printers of a dish. What is everybody's business comes out of the kitchen's printer, or of all of them. */
export function printersOf(dish: OrderLine) {
  const cooking = stationsOf(dish)
  if (!cooking.length) return kitchenPrinter() ? [] : printerStations()
  return printerStations().filter(({ id }) => cooking.some(station => station.id === id))
}

/** Some kitchens work with screens alone. */
export const printsForKitchen = () => Boolean(kitchenPrinter() ?? barPrinter() ?? printerStations()[0])

/** The browser's question comes while nobody waits for a ticket. */
export const askForPrinters = () =>
  Promise.all(
    [kitchenPrinter(), barPrinter(), ...printerStations().map(({ address }) => address)].map(askForPrinter),
  )

/** How long the kitchen's tickets wait before each further try. */
export const kitchenWaits = [2000, 5000]

/** `waits` are the milliseconds before each further try, while the printer cannot be reached and the ticket is wanted. */
export function print(
  address: string,
  ticket: Part[],
  waits: number[] = [],
  isStillWanted?: () => Promise<boolean>,
): Promise<PrintResult> {
  const timeout = restaurant.printers.print_timeout_ms
  const document = ticketDocument(ticket)
  return waits.length
    ? printWithRetries(address, document, { timeout, waits, isStillWanted })
    : printToEpson(address, document, { timeout })
}

const reasons: Record<string, string> = {
  EPTR_REC_EMPTY: 'no tiene papel',
  EPTR_COVER_OPEN: 'tiene la tapa abierta',
}

/** Why there is no ticket, for the person who can help. */
export function problemOf(address: string, result: PrintResult) {
  if (result.outcome === 'refused')
    return `IP ${address} rechazó la impresión: ${reasons[result.code] ?? result.code}`
  if (result.outcome === 'doubt') return `IP ${address} no ha contestado: mira si ha salido el ticket`
  if (result.outcome === 'failed' && result.isForbidden) return `IP ${address} no responde: ${noPermission()}`
  return `IP ${address} no responde`
}
