/** Prints the tickets that go with dishes to the pass. It happens beside the cook's work: nothing waits for a printer. */
import { cookingInCourse } from '../../domain/orders/kitchen-steps.ts'
import type { OrderLine } from '../../domain/orders/order-line.ts'
import { groupedPassTicket, passTicket, placeCode } from '../../domain/tickets/pass-tickets.ts'
import { serviceTime } from '../shared/clock.ts'
import { askForPrinter, noPermission, printWithRetries } from '../shared/printer.ts'
import { showToast } from '../shared/toast.ts'
import type { Order, Station } from './records.ts'
import { stationFor } from './selection.ts'
import { page } from './state.ts'

/** The ticket of one dish. */
export function printPassTicket(station: Station | undefined, order: Order, dish: OrderLine) {
  const address = printerOf(station)
  if (!address) return tellNoPrinter(station, dish)
  const ticket = passTicket(station?.nombre ?? null, order, dish, new Date(serviceTime()))
  print(address, ticket, `Pase ${placeCode(order)} · ${dish.nombre}`)
}

/** The dishes of a course that starts: a ticket for each, then one for each station with all of its dishes. */
export function printCourse(order: Order, course: number) {
  const stations = new Map<Station | undefined, OrderLine[]>()
  for (const dish of cookingInCourse(order.items, course)) {
    const station = stationFor(dish)
    stations.set(station, [...(stations.get(station) ?? []), dish])
    printPassTicket(station, order, dish)
  }
  for (const [station, dishes] of stations) printGroupedPassTicket(station, order, dishes)
}

function printGroupedPassTicket(station: Station | undefined, order: Order, dishes: OrderLine[]) {
  const address = printerOf(station)
  if (!address) return
  const ticket = groupedPassTicket(station?.nombre ?? null, order, dishes, new Date(serviceTime()))
  const count = `${dishes.length} plato${dishes.length === 1 ? '' : 's'}`
  print(address, ticket, `Pase AGRUP ${placeCode(order)} · ${count}`)
}

// ---------------------------------------------------------------- printers

/** The station's own printer, else the kitchen's. */
const setUpFor = (station?: Station) =>
  station?.impresora_ip
    ? { address: station.impresora_ip, speaksEpos: station.impresora_epos }
    : { address: page.printerConfig.kitchen, speaksEpos: page.printerConfig.kitchen_epos === true }

const isWanted = (station?: Station) => station?.imprimir_ticket_plato !== false

function printerOf(station?: Station) {
  const { address, speaksEpos } = setUpFor(station)
  return speaksEpos && isWanted(station) ? address : undefined
}

/** The browser's question comes before the first dish is ready. */
export const askForPassPrinters = () => {
  for (const station of [undefined, ...page.stationList]) askForPrinter(printerOf(station))
}

/** A missing printer is told with the first dish, not with every one of the evening. */
const toldFor = 10 * 60_000
const told = new Set<string>()

function tellNoPrinter(station: Station | undefined, dish: OrderLine) {
  const { address, speaksEpos } = setUpFor(station)
  const reason = !address ? 'Sin IP' : !speaksEpos ? 'Sin ePOS' : 'Ticket desactivado'
  const complaint = `⚠️ Pase ${station?.nombre ?? 'Sin estación'}: ${reason}`
  if (told.has(complaint)) return
  told.add(complaint)
  setTimeout(() => told.delete(complaint), toldFor)
  showToast(`${complaint} — ${dish.nombre}`, 'error')
}

// ---------------------------------------------------------------- printing

/** Milliseconds between the tries, while the printer cannot be reached. */
const waits = [1000, 3000, 7000]

async function print(address: string, ticket: string, label: string) {
  showToast(`Intentando imprimir en: ${address}`)
  const result = await printWithRetries(address, ticket, {
    waits,
    timeout: page.printerConfig.print_timeout_ms,
  })
  if (result.outcome === 'printed') showToast(`Ticket Pase OK: ${address}`)
  else if (result.outcome === 'refused')
    showToast(`Error ePOS (${result.code}): revisa papel/tapa — ${label}`, 'error')
  else if (result.outcome === 'doubt')
    showToast(`La impresora no ha contestado: mira si ha salido el ticket — ${label}`, 'warning')
  else if (result.outcome === 'failed' && result.isForbidden)
    showToast(`No se pudo imprimir: ${noPermission()}`, 'error', 15_000)
  else showToast(`No se pudo imprimir tras ${waits.length + 1} intentos: ${label}`, 'error')
}
