/** The rooms of the floor, and which of them is shown. */
import { tables } from '../../shared/dining-room/live.ts'
import type { Table } from '../../shared/dining-room/records.ts'
import { restaurant } from '../../shared/dining-room/restaurant.ts'
import { isOpenIn, visibleRooms } from '../../shared/dining-room/tiles.ts'
import { redraw } from '../../shared/draw.ts'
import { onSwipe } from '../../shared/swipe.ts'
import { page } from '../state.ts'
import { selectedTable } from '../table-at-hand.ts'

export const shownRoom = () => restaurant.rooms.find(room => room.id === page.roomId)

/** The bar has its tab while somebody stands there, or while it is shown. */
export function roomsWithTab() {
  const busy = visibleRooms(restaurant.rooms, tables.all())
  return restaurant.rooms.filter(room => busy.includes(room) || room.id === page.roomId)
}

export function switchSalon(id: string | null) {
  page.view = 'salon'
  page.roomId = id
  redraw()
  requestAnimationFrame(() =>
    document.getElementById(`salon-${id}`)?.scrollIntoView({ block: 'nearest', inline: 'center' }),
  )
}

/** The first room is shown when none has been chosen, or when that one is gone. */
export function stayInRoom() {
  // the bar's room comes with its first table
  if (!shownRoom() && !tables.all().some(table => table.salon_id === page.roomId))
    page.roomId = restaurant.rooms[0]?.id ?? null
}

/** With its last guest gone, the bar makes way for the first other room. */
export function leaveEmptyBar(before?: Table, now?: Table) {
  const room = shownRoom()
  const hasLeft = before?.salon_id === room?.id && before?.estado !== 'libre' && now?.estado !== 'ocupada'
  if (!room?.es_virtual || !hasLeft || selectedTable()?.salon_id === room.id) return
  if (tables.all().some(table => isOpenIn(room, table))) return
  switchSalon(restaurant.rooms.find(other => !other.es_virtual)?.id ?? room.id)
}

// ---------------------------------------------------------------- the swipe from room to room

let fromTable = false

const swipe = onSwipe((right, down, milliseconds) => {
  if (fromTable || Math.abs(right) < 80 || Math.abs(down) > 50 || milliseconds > 500) return
  const { rooms } = restaurant
  const current = rooms.findIndex(room => room.id === page.roomId)
  if (current < 0 || rooms.length < 2) return
  navigator.vibrate?.(10)
  switchSalon(rooms[(current + (right < 0 ? 1 : rooms.length - 1)) % rooms.length].id)
})

/** A finger on a table means the table. */
export const roomSwipe = {
  start: {
    passive: true,
    handleEvent(event: TouchEvent) {
      fromTable = event.touches.length > 1 || (event.target as Element).closest('button') !== null
      swipe.start.handleEvent(event)
    },
  },
  end: swipe.end,
}
