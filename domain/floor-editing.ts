/** How the editors of the floor plan move, stretch and turn a table or a piece of wall, and what they store of it. */
import { cornersOf, margin, type Piece, type Size, shapeOf } from './floor-plan.ts'
import type { Rows } from './rows.ts'

/** A table or a wall as it is worked on. */
export interface Design extends Piece {
  /** "cuadrada", "circular", or one that begins with "wall". */
  shape: string
  salon_id: string | null
  numero_mesa: string | null
  capacidad: number | null
}

type Stored = Pick<
  Rows['mesas'],
  'salon_id' | 'numero_mesa' | 'capacidad' | 'pos_x' | 'pos_y' | 'forma' | 'escala'
>

export interface Point {
  x: number
  y: number
}

/** Positions beyond it are mistakes. */
const farthest = 5000

export const isOnPlan = ({ x, y }: Point) => Math.min(x, y) >= 0 && Math.max(x, y) <= farthest

// ---------------------------------------------------------------- the row

export function designOf({ salon_id, numero_mesa, capacidad, pos_x, pos_y, ...row }: Stored): Design {
  return { ...wholeShapeOf(row), salon_id, numero_mesa, capacidad, x: pos_x ?? 0, y: pos_y ?? 0 }
}

/** Of old rows that name only the shape, `escala` says how large they are. */
function wholeShapeOf({ forma, escala }: Pick<Stored, 'forma' | 'escala'>) {
  const shape = shapeOf(forma)
  if (!escala || forma?.includes(':')) return shape
  const side = Math.round(80 * escala)
  return { ...shape, width: side, height: side }
}

const step = 120

/** Where a new piece stands: beside those that are there, row by row, so that none hides another. */
export function freePlace(pieces: Piece[], { width, height }: Size): Point {
  const taken = pieces.map(cornersOf)
  for (let place = 0; ; place++) {
    const [x, y] = [100 + step * (place % 5), 100 + step * Math.floor(place / 5)]
    const isTaken = taken.some(
      ({ left, right, top, bottom }) => left < x + width && right > x && top < y + height && bottom > y,
    )
    if (!isTaken) return { x, y }
  }
}

/** The columns that a change touches. Null when the row has it all: colleagues may have done the same. */
export function columnsOf(row: Stored, change: Partial<Design>) {
  const { salon_id, numero_mesa, capacidad, x, y, ...ofShape } = change
  const { shape, width, height, rotation } = { ...wholeShapeOf(row), ...ofShape }
  const forma = Object.keys(ofShape).length ? [shape, width, height, rotation].join(':') : undefined
  const touched = Object.entries({ salon_id, numero_mesa, capacidad, pos_x: x, pos_y: y, forma }).filter(
    ([column, value]) => value !== undefined && value !== row[column as keyof Stored],
  )
  return touched.length ? (Object.fromEntries(touched) as Partial<Stored>) : null
}

// ---------------------------------------------------------------- the hand

const within = (value: number, most: number) => Math.min(Math.max(0, Math.round(value)), Math.max(0, most))

/** A piece stays on the plan, and within a `room` that has an end. */
export const moved = (
  piece: Piece,
  by: Point,
  room: Size = { width: Infinity, height: Infinity },
): Point => ({
  x: within(piece.x + by.x, Math.min(farthest, room.width - piece.width)),
  y: within(piece.y + by.y, Math.min(farthest, room.height - piece.height)),
})

/** Which of two opposite sides is pulled: the one towards 0, the other, or neither. */
export type Side = -1 | 0 | 1

/**
 * Pulls a side or a corner of a piece, along the piece's own axes. No side becomes shorter than `least`, except one that
 * was; a piece pulled beyond that from the left or the top stands where it stood.
 */
export function stretched(piece: Piece, [across, down]: readonly [Side, Side], by: Point, least = 1): Piece {
  const angle = (piece.rotation * Math.PI) / 180
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  const width = pull(piece.width, across, by.x * cos + by.y * sin, least)
  const height = pull(piece.height, down, by.y * cos - by.x * sin, least)
  // the middle goes along, in the direction in which the piece lies
  const x = piece.x + (piece.width - width.length) / 2 + width.middle * cos - height.middle * sin
  const y = piece.y + (piece.height - height.length) / 2 + width.middle * sin + height.middle * cos
  const size = { width: Math.round(width.length), height: Math.round(height.length) }
  return { ...piece, ...size, x: within(x, farthest), y: within(y, farthest) }
}

function pull(before: number, side: Side, by: number, least: number) {
  const shortest = Math.min(least, before)
  const length = side ? Math.max(shortest, before + side * by) : before
  const edge = side < 0 && length > shortest ? before - length : 0
  return { length, middle: edge + (length - before) / 2 }
}

/** The rotation after the hand went from one place to another, both seen from the middle of the piece. */
export function turned(rotation: number, from: Point, to: Point) {
  const angle = ({ x, y }: Point) => (Math.atan2(y, x) * 180) / Math.PI
  return ((Math.round(rotation + angle(to) - angle(from)) % 360) + 360) % 360
}

/** How much smaller a room is drawn for all of it to be seen, from the plan's corner on; never larger. */
export function scaleOf(pieces: Piece[], place: Size) {
  const corners = pieces.map(cornersOf)
  const width = Math.max(...corners.map(corner => corner.right)) + margin
  const height = Math.max(...corners.map(corner => corner.bottom)) + margin
  return Math.min(place.width / width, place.height / height, 1) || 1
}
