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

export const readChanges = (db: Database, heaps: Heap[], tables: string[]) =>
  db.ask<Change>(() => [
    {
      sql: 'select * from private.untold_changes($1::text::jsonb, $2::text::text[], $3::text::integer)',
      values: [JSON.stringify(heaps), `{${tables}}`, String(portion)],
      prepared: true,
    },
  ])
