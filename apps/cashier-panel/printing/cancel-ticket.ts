/** Tells the kitchen on paper what is not to be cooked any more. */
import type { OrderLine } from '../../../domain/orders/order-line.ts'
import { dishesOf, isDish, isToBeChosen } from '../../../domain/orders/readers.ts'
import { tableLabel } from '../../../domain/tables.ts'
import { cancelTicket } from '../../../domain/tickets/cancel-ticket.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { serviceTime } from '../../shared/clock.ts'
import {
  barPrinter,
  kitchenPrinter,
  kitchenWaits,
  print,
  printersOf,
  problemOf,
} from '../../shared/dining-room/printers.ts'
import { restaurant } from '../../shared/dining-room/restaurant.ts'
import type { SyncMessages } from '../../shared/dining-room/sync.ts'
import { mostrarNotificacion } from '../notice.ts'

export const _printCancelTicket = (tableNumber: string, lines: OrderLine[]) =>
  printCancellation(`MESA ${tableLabel({ numero_mesa: tableNumber })}`, lines)

/** The word goes to the stations that cook the dishes, else to the kitchen. `place`: "MESA 4", "LLEVAR #AB12" */
export async function printCancellation(place: string, lines: OrderLine[]) {
  const printers = new Map<string, OrderLine[]>()
  for (const dish of lines.flatMap(dishesOf).filter(line => isDish(line) && !isToBeChosen(line))) {
    const own = printersOf(dish)
    const addresses = own.length ? own.map(({ address }) => address) : [kitchenPrinter() ?? barPrinter()]
    for (const address of new Set(addresses))
      if (address) printers.set(address, [...(printers.get(address) ?? []), dish])
  }
  const now = new Date(serviceTime())
  await Promise.all(
    [...printers].map(async ([address, dishes]) => {
      const result = await print(address, cancelTicket(place, dishes, now), kitchenWaits)
      if (result.outcome === 'printed') return
      const words = `⚠️ Avisa a cocina: ${place}, no preparar ${dishes.map(({ nombre }) => nombre).join(', ')}`
      mostrarNotificacion(`${words}. ${problemOf(address, result)}`, 'error', 15_000)
    }),
  )
}

/** All tills hear of it when a waiter takes a dish away. One prints it. */
export async function printHeardCancellation({ id, mesa_num, items }: SyncMessages['print_cancel_item']) {
  if (!mesa_num || !items?.length) return
  const { data, error } = await backendClient.rpc('rpc_soy_la_primera', {
    p_local_id: restaurant.id,
    p_id: id,
  })
  // rather twice than not at all
  if (data || error) await _printCancelTicket(mesa_num, items)
}
