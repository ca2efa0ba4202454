/**
 * The rooms, tables and walls of a restaurant, as both editors of its floor plan read and change them. Every change of a
 * piece is sketched first, which shows it, and then stored: only what it touches is written, one change after the other.
 */
import { columnsOf, type Design, designOf, freePlace } from '../../../domain/floor-editing.ts'
import { shapeOf } from '../../../domain/floor-plan.ts'
import type { NewRows, Rows } from '../../../domain/rows.ts'
import { byNumber } from '../../../domain/tables.ts'
import { momentOf } from '../../../domain/wall-clock.ts'
import { backendClient } from '../backend/index.ts'
import type { BackendError } from '../backend/request.ts'
import { serviceTime } from '../clock.ts'
import { redraw } from '../draw.ts'
import { idempotencyKey } from '../idempotency-key.ts'
import { once } from '../kit/index.ts'
import { liveRows } from '../live-rows/index.ts'
import { oneAtATime } from '../one-at-a-time.ts'
import { showToast } from '../toast.ts'

export type Room = Pick<Rows['salones'], 'id' | 'nombre'>

export const floor = {
  /** The restaurant whose floor it is. */
  restaurant: '',
  /** Without the bar, which waiters open by themselves. Null until they have been read. */
  rooms: null as Room[] | null,
  /** The room that is shown. Null when there is none: pieces without a room are then shown. */
  roomId: null as string | null,
  /** The piece that has its handles. */
  selected: null as string | null,
  failure: '',
}

const rows = liveRows('mesas', {
  restaurant: () => floor.restaurant,
  read: () =>
    backendClient
      .from('mesas')
      .select(
        'id, local_id, salon_id, numero_mesa, capacidad, pos_x, pos_y, forma, escala, qr_code_data, version',
      )
      .eq('local_id', floor.restaurant),
  isFollowed: row => row.local_id === floor.restaurant,
  inOrder: byNumber,
  changed: redraw,
})

/** Reads rooms and pieces. Answers whether it could. */
export const loadFloor = oneAtATime(async () => {
  const [rooms, refusal] = await Promise.all([
    backendClient
      .from('salones')
      .select('id, nombre')
      .eq('local_id', floor.restaurant)
      .eq('es_virtual', false)
      .order('orden'),
    rows.refresh(),
  ])
  floor.failure = (rooms.error ?? refusal)?.message ?? ''
  if (rooms.data) floor.rooms = rooms.data
  if (!floor.rooms?.some(({ id }) => id === floor.roomId)) floor.roomId = floor.rooms?.[0]?.id ?? null
  redraw()
  return !floor.failure
})

// ---------------------------------------------------------------- the pieces

export interface Piece extends Design {
  id: string
  /** Opens the menu on the phones of its guests. Walls have none. */
  token: string | null
}

/** Changes of a piece that are not stored yet. */
const sketches = new Map<string, Partial<Design>>()

export const hasSketches = () => sketches.size > 0

/** All pieces of the restaurant as they are shown. */
export const allPieces = (): Piece[] =>
  rows.all().map(row => ({
    ...designOf(row),
    id: row.id,
    token: row.qr_code_data,
    ...sketches.get(row.id),
  }))

export const piecesOf = (roomId: string | null) => allPieces().filter(piece => piece.salon_id === roomId)
export const pieceWith = (id: string | null) => allPieces().find(piece => piece.id === id)

export function select(id: string | null) {
  floor.selected = id
  redraw()
}

/** Shows a change; `storeSketch` stores it. */
export function sketch(id: string, change: Partial<Design>) {
  sketches.set(id, { ...sketches.get(id), ...change })
  redraw()
}

/** Writes that are under way, each with whether it came to an end. */
const writes = new Set<Promise<boolean>>()

/**
 * True once the sketch is stored. A piece whose change is refused goes back to where it is stored, unless it is to be `kept`
 * for another try. The fields of `later` stay a sketch.
 */
export async function storeSketch(id: string, later: (keyof Design)[] = [], kept = false) {
  const all = Object.entries(sketches.get(id) ?? {})
  const isLater = ([field]: [string, unknown]) => later.includes(field as keyof Design)
  const change: Partial<Design> = Object.fromEntries(all.filter(field => !isLater(field)))
  sketches.delete(id)
  if (all.some(isLater)) sketches.set(id, Object.fromEntries(all.filter(isLater)))
  if (!Object.keys(change).length) return true
  const write = rows
    .change(id, row => columnsOf(row, change))
    .then(({ error }) => {
      if (!error) return true
      if (kept && error.code !== gone) sketch(id, { ...change, ...sketches.get(id) })
      tell('guardar', error)
      return false
    })
  writes.add(write)
  return write.finally(() => writes.delete(write))
}

/** Stores every sketch. Answers whether all is stored by now; what is not can be stored by asking again. */
export async function storeAll() {
  const stored = await Promise.all([...writes, ...[...sketches.keys()].map(id => storeSketch(id, [], true))])
  return stored.every(Boolean)
}

const waiting = new Map<string, ReturnType<typeof setTimeout>>()

/** Debounced: stores when nothing more has been typed or pressed for a moment. */
export const storeSoon = (id: string, later?: (keyof Design)[]) =>
  new Promise<boolean>(resolve => {
    clearTimeout(waiting.get(id))
    waiting.set(
      id,
      setTimeout(() => resolve(storeSketch(id, later)), 400),
    )
  })

// ---------------------------------------------------------------- what comes and goes

/** Tables get their number and their token from the database. Gives the id once the piece is there. */
export const addPiece = (piece: Omit<NewRows['mesas'], 'local_id' | 'id'>) =>
  once('piece', async () => {
    const { x, y } = freePlace(piecesOf(floor.roomId), shapeOf(piece.forma ?? null))
    const place = { pos_x: x, pos_y: y, salon_id: floor.roomId }
    const id = idempotencyKey()
    return (await put(() =>
      backendClient.from('mesas').insert({ id, local_id: floor.restaurant, ...place, ...piece }),
    ))
      ? id
      : undefined
  })

export const newTable = { forma: 'cuadrada:80:80:0', capacidad: 4 }

/** Adds a room after the others, and shows it. */
export const addRoom = (nombre: string) =>
  once('room', async () => {
    const id = idempotencyKey()
    const room = { id, local_id: floor.restaurant, nombre, orden: floor.rooms?.length ?? 0 }
    const isThere = await put(() => backendClient.from('salones').insert(room))
    if (isThere) floor.roomId = id
    redraw()
    return isThere
  })

/** With the last guests still there, the database refuses it. */
export const deletePiece = (id: string) =>
  once(id, () => put(() => backendClient.from('mesas').delete().eq('id', id), 'eliminar'))

/** Its tables go with it, or all of it stays. */
export const deleteRoom = (id: string) =>
  once(id, () => put(() => backendClient.from('salones').delete().eq('id', id), 'eliminar la zona'))

/** Writes, and reads anew what there is by now: an answer may have been lost on the way. */
async function put(write: () => PromiseLike<{ error: BackendError | null }>, doing = 'guardar') {
  const { error } = await write()
  if (error) tell(doing, error)
  await loadFloor()
  return !error
}

/** The code of a row that somebody has deleted. */
const gone = 'PGRST116'

function tell(doing: string, { code, message }: BackendError) {
  if (code === gone) loadFloor()
  showToast(`Error al ${doing}: ${code === gone ? 'alguien lo ha eliminado.' : message}`, 'error', 6000)
}

/** Bookings that are lost with these tables, as a line for the question before it. */
export async function lostBookings(pieces: Piece[]) {
  const { count } = await backendClient
    .from('reservas')
    .select('id', { count: 'exact', head: true })
    .in(
      'mesa_id',
      pieces.map(({ id }) => id),
    )
    .in('estado', ['pendiente', 'confirmada'])
    .gte('fecha', momentOf(new Date(serviceTime())).date)
  if (!count) return ''
  return count === 1 ? '\nUna reserva se quedará sin mesa.' : `\n${count} reservas se quedarán sin mesa.`
}
