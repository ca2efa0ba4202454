/**
 * Rows that every device of a restaurant changes all evening, its orders and tables, as they stand now. They come from
 * reads, from the change feed and from this page's own steps, in any order: the newest version stands.
 *
 *   export const orders = liveRows('comandas', { restaurant, read, isFollowed: order => !isClosed(order), inOrder, changed: redraw })
 *   orders.refresh()                    at the start, after an interruption, and now and then: repairs what was missed
 *   channel.onChange({ table: 'comandas', event: '*', filter }, orders.hear)
 *   orders.onNews((before, now) => …)   what others did to a row
 *   orders.all(), orders.get(id)        rows and list are replaced by a change, never changed in place
 *   await tables.change(id, () => ({ pax: 3 }))    shows at once, and goes back if it is refused
 *   await orders.show(ids, step, send)             the same for what a function stores: see take-step.ts
 */
import type { Rows } from '../../../domain/rows.ts'
import type { Versioned } from '../backend/change-row.ts'
import type { Change } from '../backend/channel.ts'
import { knownRows, type LiveRow, type Shown } from './known-rows.ts'
import { ownSteps } from './own-steps.ts'
import { type Read, reading } from './reading.ts'

export function liveRows<Name extends Versioned, Row extends LiveRow>(
  table: Name,
  options: Shown<Row> & Read<Row>,
) {
  const rows = knownRows(options)
  const { all, get, keep, drop, onNews } = rows
  return {
    all,
    /** Also a row that has left the list lately. */
    get,
    refresh: reading(table, options, rows),
    hear({ event, new: now, old }: Change<Rows[Name]>) {
      if (event === 'DELETE') drop(old as unknown as Row)
      else keep(now as unknown as Row, event === 'UPDATE' ? (old as unknown as Row) : undefined)
    },
    /** Takes over a row that this page has just stored otherwise. */
    take: (row: Row) => keep(row),
    ...ownSteps<Name, Row>(table, rows),
    onNews,
  }
}
