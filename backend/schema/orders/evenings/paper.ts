/** Tills print what the kitchen's paper lacks, fail to, or die over it. */
import { randomUUID } from 'node:crypto'
import { groupBy } from '../../../../domain/group-by.ts'
import { type KitchenPrinter, kitchenNews } from '../../../../domain/tickets/kitchen-news.ts'
import type { Shown } from './house.ts'
import { follow } from './paper-cook.ts'
import type { Moments } from './scene.ts'
import { read, type Ticket } from './tickets.ts'

const printer = ({ tables }: Shown): KitchenPrinter => ({
  key: 'cocina',
  isFor: () => true,
  rank: () => 1,
  numberOf: id => tables.find(table => table.id === id)?.numero_mesa ?? '—',
  hasCopy: false,
})

/** "fails": nothing is out, and the till says so. "silent": the printer never answers. "dies": the till does. */
const fates = ['prints', 'prints', 'prints', 'prints', 'fails', 'silent', 'dies'] as const

export const paper: Moments = {
  async print({ ask, house, shown, one, often, tell }) {
    if (!shown.tills.length) return
    // Orders of one table are printed together, while an order without a table forms a group under
    // its own id. Two orders of one table and one without any make two groups.
    const due = groupBy(
      shown.orders.filter(({ impresa }) => !impresa),
      ({ mesa_id, id }) => mesa_id ?? id,
    )
    if (!due.size) return
    const comandas = one([...due.values()]).map(({ id }) => id)
    // The same page id takes the orders and later notes the outcome, so it is made once for both.
    const till = `caja ${randomUUID()}`
    const taken = await ask.takePrinting(house.cashier, { comandas, pagina: till })
    if (!taken.length) return
    const fate = one([...fates])
    // Paper surely comes out for "prints" and surely not for "fails". For "silent" and "dies" a
    // coin decides, since nobody at the till can tell.
    const isOut = fate === 'prints' || (fate !== 'fails' && often(0.5))
    const tickets = read(kitchenNews(taken, printer(shown), new Date(), false))
    tell([fate, ...tickets.map(inWords)].join(' | '))
    // From here on only the orders that were really taken count, which need not be all that were
    // asked for.
    const ids = taken.map(({ id }) => id)
    const fallo = { error: 'No responde', impresa_en: [], dudosa: fate === 'silent' }
    // A till that dies reports nothing, so its orders stay taken without an outcome. Of the two
    // reported failures only "silent" is marked as doubtful.
    if (fate !== 'dies')
      await ask.notePrinting(house.cashier, {
        comandas: ids,
        pagina: till,
        ...(fate !== 'prints' && { fallo }),
      })
    return witness => {
      // what may be out already is looked for among the rest
      const inTurn = tickets.toSorted((one, other) => Number(one.mayBeOut) - Number(other.mayBeOut))
      // If nothing came out the sight still exists but changes nothing, as the cook has no ticket
      // to follow.
      if (isOut) for (const ticket of inTurn) follow(witness, ticket, ids)
    }
  },
}

/**
 * Gives for the log, say, "CAMBIO DE MESA MESA 4 → MESA 7 (?): 2x Pan".
 */
const inWords = ({ title, place, to, dishes, mayBeOut }: Ticket) =>
  `${title} ${place}${to ? ` → ${to}` : ''}${mayBeOut ? ' (?)' : ''}: ${dishes.map(({ dish, units }) => `${units}x ${dish}`).join(', ')}`
