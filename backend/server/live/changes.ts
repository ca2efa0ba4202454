/**
 * The changed rows of which pages have not heard yet. They are read in portions, some of each restaurant: nobody waits
 * until the thousands are told that somebody else has changed at once.
 */
import type { Database } from '../database/index.ts'
import type { Row } from './filter.ts'

export interface Change {
  id: string
  transaction: string
  /** The restaurant to which the row belongs. */
  place: string
  table: string
  event: 'INSERT' | 'UPDATE' | 'DELETE'
  old: Row | null
  new: Row | null
  /** The long columns, which are missing in the rows. */
  leftOut: string[]
}

/** Transactions of one restaurant in their order; of the first, changes up to `after` have been told. */
interface Heap {
  place: string
  transactions: string[]
  after: string
}

const portion = 200

export class UntoldChanges {
  #heaps = new Map<string, Heap>()

  get areThere() {
    return this.#heaps.size > 0
  }

  add(place: string, transaction: string) {
    const heap = this.#heaps.get(place) ?? { place, transactions: [], after: '0' }
    heap.transactions.push(transaction)
    this.#heaps.set(place, heap)
  }

  forget() {
    this.#heaps.clear()
  }

  /** What to read next; the heaps go on growing meanwhile. */
  next(): Heap[] {
    return [...this.#heaps.values()].map(heap => ({ ...heap, transactions: [...heap.transactions] }))
  }

  /** These changes of the heaps have been told. */
  take(heaps: Heap[], changes: Change[]) {
    for (const { place, transactions } of heaps) {
      const heap = this.#heaps.get(place) as Heap
      const told = changes.filter(change => change.place === place)
      const last = told[portion - 1]
      heap.transactions.splice(0, last ? transactions.indexOf(last.transaction) : transactions.length)
      heap.after = last?.id ?? '0'
      if (!heap.transactions.length) this.#heaps.delete(place)
    }
  }
}

export function readChanges(db: Database, heaps: Heap[], tables: string[]) {
  const sql = `select c.id::text, c.transaction_id::text as transaction, c.place, c.table_name as table, c.kind as event,
      c.old_row as old, c.new_row as new, c.left_out as "leftOut"
    from jsonb_to_recordset($1::text::jsonb) heap (place text, transactions text[], after bigint), lateral (
      select c.*, nth from unnest(transactions) with ordinality t (id, nth)
      join private.changes c on c.transaction_id = t.id::xid8 and c.place = heap.place
      where c.table_name = any ($2::text::text[]) and (nth > 1 or c.id > after)
      order by nth, c.id limit ${portion}) c
    order by heap.place, nth, c.id`
  return db.ask<Change>(() => [{ sql, values: [JSON.stringify(heaps), `{${tables}}`] }])
}
