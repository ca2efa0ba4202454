/** The rooms of the map, and the way back to it. */
import { tables } from '../../shared/dining-room/live.ts'
import { restaurant } from '../../shared/dining-room/restaurant.ts'
import { visibleRooms } from '../../shared/dining-room/tiles.ts'
import { redraw } from '../../shared/draw.ts'
import { page } from '../state.ts'
import { returnToPass } from './pass.ts'

export const roomsWithTab = () => visibleRooms(restaurant.rooms, tables.all())

export function switchSalon(id: string | null) {
  page.roomId = id
  redraw()
  requestAnimationFrame(() => scrollToMiddle(`salon-${id}`))
}

export const scrollToMiddle = (id: string) =>
  document.getElementById(id)?.scrollIntoView({ behavior: 'smooth', block: 'center', inline: 'center' })

/** The first room is shown when none has been chosen, or when that one has lost its tab. */
export function stayInRoom() {
  const rooms = roomsWithTab()
  if (!rooms.some(room => room.id === page.roomId)) page.roomId = rooms[0]?.id ?? null
}

/** Back to the map, from wherever the waiter was. */
export function showFloor() {
  page.screen = 'floor'
  returnToPass()
  switchSalon(page.roomId)
}
