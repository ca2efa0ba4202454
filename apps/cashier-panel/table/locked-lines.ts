/** Lines of the open table's bill that a colleague is picking on another screen. */
import { type TableMessages, tellTable } from '../../shared/dining-room/sync.ts'
import { redraw } from '../../shared/draw.ts'
import { session } from '../../shared/session.ts'
import { page } from '../state.ts'

/** The colleague's name by the place of the line in the bill. */
export const lockedItems: Record<number, string> = {}
Object.assign(globalThis, { lockedItems })

/** A page that goes away says nothing more: its locks end after this time, unless they are said again. */
const heldFor = 25_000
const saidEvery = 10_000
const ends = new Map<number, ReturnType<typeof setTimeout>>()

export function hearLock({ item_index, lock_status, user_name }: TableMessages['item_locked']) {
  clearTimeout(ends.get(item_index))
  if (lock_status) {
    lockedItems[item_index] = user_name
    ends.set(
      item_index,
      setTimeout(() => release(item_index), heldFor),
    )
  } else release(item_index)
  redraw()
}

function release(index: number) {
  delete lockedItems[index]
  redraw()
}

/** Another table is open now. */
export function forgetLocks() {
  for (const end of ends.values()) clearTimeout(end)
  ends.clear()
  for (const index of Object.keys(lockedItems)) delete lockedItems[Number(index)]
}

// ---------------------------------------------------------------- what is picked here

let picked = { mesa_id: '', lines: new Set<number>() }

const say = (item_index: number, lock_status: boolean) =>
  tellTable(picked.mesa_id, 'item_locked', {
    item_index,
    lock_status,
    user_name: session()?.nombre || 'Caja',
  })

/** Tells the others which lines of the open table's bill are picked here by now: all of them, each time. */
export function tellPicked(lines: Iterable<number>) {
  const now = new Set(lines)
  for (const line of picked.lines) if (!now.has(line)) say(line, false)
  const before = picked.lines
  picked = { mesa_id: page.tableId ?? '', lines: now }
  for (const line of now) if (!before.has(line)) say(line, true)
}

setInterval(() => {
  for (const line of picked.lines) say(line, true)
}, saidEvery)
