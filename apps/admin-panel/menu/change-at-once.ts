/** Optimistic updates in the lists of the menu: they show at once, and go back if they are refused. */
import type { Answer } from '../../shared/backend/rows.ts'
import { redraw } from '../../shared/draw.ts'
import { showToast } from '../../shared/toast.ts'

let last: PromiseLike<unknown> = Promise.resolve()

/** Shows `rows` in the list. Changes are stored in the order in which they were made. */
export async function changeAtOnce<Row>(
  list: { rows: Row[] | null; load: () => Promise<void> },
  rows: Row[],
  store: () => PromiseLike<Answer<unknown>>,
) {
  const before = list.rows
  list.rows = rows
  redraw()
  const own = last.then(store)
  last = own
  const { error } = await own
  if (!error) {
    if (last !== own) return
    // a reading from before the change has shown the old state again, or is about to
    if (list.rows === rows) list.rows = [...rows]
    else await list.load()
    return
  }
  showToast(`Error: ${error.message}`, 'error', 6000)
  list.rows = before
  redraw()
  await list.load()
}
