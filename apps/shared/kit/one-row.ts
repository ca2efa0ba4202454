/** One row on which a page stands, such as settings: read from the backend, and drawn once it is there. */
import { html } from 'lit-html'
import type { Answer } from '../backend/rows.ts'
import { redraw } from '../draw.ts'
import { oneAtATime } from '../one-at-a-time.ts'
import { notRead } from './notice.ts'

interface OneRow<Row> {
  /** Null until it has been read for the first time. A failed reading leaves it as it is. */
  row: Row | null
  /** Why it could not be read. */
  failure: string
  load: () => Promise<void>
}

export function oneRow<Row>(read: () => PromiseLike<Pick<Answer<Row>, 'data' | 'error'>>): OneRow<Row> {
  const one: OneRow<Row> = {
    row: null,
    failure: '',
    load: oneAtATime(async () => {
      const before = one.row
      const { data, error } = await read()
      // what has been changed here meanwhile is newer
      if (data && one.row === before) one.row = data
      one.failure = error?.message ?? ''
      redraw()
    }),
  }
  return one
}

/** What cannot be read is not offered for changing. */
export function whenRead<Row>(
  { row, failure, load }: OneRow<Row>,
  draw: (row: Row) => unknown,
  words = 'No se han podido leer los ajustes.',
) {
  if (!row && !failure) return html`<div class="skeleton h-64" aria-busy="true"></div>`
  return [notRead(words, failure, load, { isThere: Boolean(row) }), row && draw(row)]
}
