/** How a table or a wall looks in the editors: as at the till, with its number upright in its middle. */
import { html, nothing } from 'lit-html'
import { roomForWords } from '../../../domain/floor-plan.ts'
import { tableLabel } from '../../../domain/tables.ts'
import type { Piece } from './floor.ts'

export const isWall = ({ shape }: Pick<Piece, 'shape'>) => shape.startsWith('wall')

export const nameOf = (piece: Piece) => (isWall(piece) ? 'Muro' : `Mesa ${tableLabel(piece)}`)

export function lookOf(piece: Piece, isSelected: boolean) {
  const mark = isSelected ? 'ring-4 ring-primary/30 border-primary' : 'border-base-content/30'
  if (isWall(piece)) return `rounded-sm bg-neutral/70 ${mark}`
  return `border-2 bg-base-100 ${piece.shape === 'circular' ? 'rounded-[50%]' : 'rounded-2xl'} ${mark}`
}

/** Where a piece lies on a plan that is drawn at this scale. */
export const boxOf = ({ x, y, width, height }: Piece, scale = 1) =>
  `left:${x * scale}px;top:${y * scale}px;width:${width * scale}px;height:${height * scale}px`

/** The number of a table, as large as it has room for, with `more` under it. */
export function wordsOn(piece: Piece, scale = 1, more: unknown = nothing) {
  if (isWall(piece)) return nothing
  const { width, height } = roomForWords(piece)
  const label = tableLabel(piece)
  return html`<span
    class="pointer-events-none absolute inset-[50%_auto_auto_50%] grid -translate-1/2 place-content-center justify-items-center overflow-hidden text-center [container-type:size]"
    style="width:${width * scale}px;height:${height * scale}px;rotate:${-piece.rotation}deg"
  >
    <b
      class="font-display leading-tight ${
        label.length > 4
          ? 'line-clamp-2 max-w-[100cqw] px-1 text-[clamp(.7rem,18cqmin,1.125rem)] wrap-anywhere'
          : 'text-[clamp(.8rem,34cqmin,1.75rem)]'
      }"
    >${label}</b>
    ${more}
  </span>`
}
