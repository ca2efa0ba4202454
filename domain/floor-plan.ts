/**
 * The floor plan: the shapes of tables and walls in pixels, and how a room fits into the place it is shown in. How its
 * editors change it is in floor-editing.ts.
 */

export interface Piece {
  x: number
  y: number
  width: number
  height: number
  /** Degrees clockwise, around the middle of the piece. */
  rotation: number
}

export interface Size {
  width: number
  height: number
}

/** Reads "shape:width:height:rotation"; what is missing or makes no sense is that of a new table. */
export function shapeOf(forma: string | null) {
  const [shape, ...numbers] = (forma || 'cuadrada').split(':')
  const [width, height, rotation] = numbers.map(text => Number.parseInt(text, 10))
  return { shape, width: width || 80, height: height || 80, rotation: rotation || 0 }
}

/** The free margin around a room, in its own pixels. */
export const margin = 40

/** Where a room is drawn: in the middle, smaller if it must be, never larger. */
export function fitRoom(pieces: Piece[], place: Size) {
  const corners = pieces.map(cornersOf)
  const left = Math.min(...corners.map(corner => corner.left)) - margin
  const top = Math.min(...corners.map(corner => corner.top)) - margin
  const width = Math.max(...corners.map(corner => corner.right)) + margin - left
  const height = Math.max(...corners.map(corner => corner.bottom)) + margin - top
  const scale = Math.min(place.width / width, place.height / height, 1)
  return {
    scale,
    x: (place.width - width * scale) / 2 - left * scale,
    y: (place.height - height * scale) / 2 - top * scale,
  }
}

/** As far as a turned piece reaches. */
export function cornersOf(piece: Piece) {
  const { width, height } = turnedSize(piece)
  const [x, y] = [piece.x + piece.width / 2, piece.y + piece.height / 2]
  return { left: x - width / 2, top: y - height / 2, right: x + width / 2, bottom: y + height / 2 }
}

const turn = (degrees: number) => {
  const angle = (degrees * Math.PI) / 180
  return [Math.abs(Math.cos(angle)), Math.abs(Math.sin(angle))]
}

/** The upright box around a turned piece. */
function turnedSize({ width, height, rotation }: Piece): Size {
  const [cos, sin] = turn(rotation)
  return { width: width * cos + height * sin, height: width * sin + height * cos }
}

/** How much room a turned piece has for upright words in its middle. */
export function roomForWords({ width, height, rotation }: Piece): Size {
  if (rotation % 180 === 0) return { width, height }
  if (rotation % 90 === 0) return { width: height, height: width }
  const [cos, sin] = turn(rotation)
  const side = Math.min(width, height) / (cos + sin)
  return { width: side, height: side }
}
