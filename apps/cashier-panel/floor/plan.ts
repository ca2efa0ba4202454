/** The tables and walls of a room where they were drawn, fitted to the place that the floor has on the screen. */
import { html, nothing } from 'lit-html'
import { guard } from 'lit-html/directives/guard.js'
import { ref } from 'lit-html/directives/ref.js'
import { repeat } from 'lit-html/directives/repeat.js'
import { fitRoom, type Piece, roomForWords, shapeOf } from '../../../domain/floor-plan.ts'
import { isWall } from '../../../domain/tables.ts'
import { currency } from '../../shared/currency.ts'
import { tables } from '../../shared/dining-room/live.ts'
import type { Table } from '../../shared/dining-room/records.ts'
import { redraw } from '../../shared/draw.ts'
import { page } from '../state.ts'
import { tableTile, tileNow } from './tile.ts'

/** The place that the floor has by now. */
let place = { width: 0, height: 0 }

const watcher = new ResizeObserver(([{ contentRect }]) => {
  if (!contentRect.width) return
  place = contentRect
  redraw()
})

/** A phone has no room for the plan: its tables would be too small for a thumb. */
export const isTooNarrow = () => place.width > 0 && place.width < 448

/** Keeps the room fitted when the panel opens or the window changes. */
export const measured = ref(element => {
  watcher.disconnect()
  if (element) watcher.observe(element)
})

/** The figures of a table need more height than the plan gives it. */
const forFigures = 20

function pieceOf(table: Table): Piece & { shape: string } {
  const { height, ...shape } = shapeOf(table.forma)
  return {
    ...shape,
    height: isWall(table) ? height : height + forFigures,
    x: table.pos_x ?? 0,
    y: table.pos_y ?? 0,
  }
}

export function floorPlan() {
  const pieces = tables.all().filter(table => table.salon_id === page.roomId)
  if (!place.width || !pieces.length) return nothing
  const fit = fitRoom(pieces.map(pieceOf), place)
  return repeat(
    pieces,
    table => table.id,
    table => {
      const { shape, rotation, ...piece } = pieceOf(table)
      const box = `left:${fit.x + piece.x * fit.scale}px;top:${fit.y + piece.y * fit.scale}px;
        width:${piece.width * fit.scale}px;height:${piece.height * fit.scale}px;rotate:${rotation}deg`
      if (isWall(table)) return html`<div class="absolute rounded-sm bg-base-300" style=${box}></div>`
      const tile = tileNow(table)
      return guard([box, shape, currency().code, ...Object.values(tile)], () => {
        const words = roomForWords({ ...piece, rotation })
        return tableTile(tile, {
          look: `absolute ${shape === 'circular' ? 'is-round' : ''}`,
          box,
          words: `width:${words.width * fit.scale}px;height:${words.height * fit.scale}px;rotate:${-rotation}deg`,
        })
      })
    },
  )
}
