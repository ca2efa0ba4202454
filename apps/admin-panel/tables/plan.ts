/** The plan of a room: its tables and walls are dragged, and the chosen one is stretched and turned by its handles. */
import { html, nothing } from 'lit-html'
import { ref } from 'lit-html/directives/ref.js'
import { repeat } from 'lit-html/directives/repeat.js'
import { type Side, scaleOf } from '../../../domain/floor-editing.ts'
import { cornersOf, roomForWords } from '../../../domain/floor-plan.ts'
import { redraw } from '../../shared/draw.ts'
import { floor, type Piece, piecesOf, select, storeSketch, storeSoon } from '../../shared/floor-plan/floor.ts'
import { drag, isHeld, nudge, stretch, turn } from '../../shared/floor-plan/hand.ts'
import { boxOf, isWall, lookOf, nameOf, wordsOn } from '../../shared/floor-plan/look.ts'
import { deleteWall } from './delete.ts'
import { openTableSettings } from './settings.ts'

/**
 * The size of the canvas in pixels, as last measured. A width of 0 means not measured yet, and
 * plan() then draws no pieces.
 */
let place = { width: 0, height: 0 }
/**
 * Pixels on the screen for one unit of the plan. Pieces, handles and tools must all use the same
 * value, or they would drift apart.
 */
let scale = 1

/**
 * The observer reports once after observe() and then whenever the size changes, and each report
 * draws the plan again. This does not go round in circles because the pieces are positioned
 * absolutely and so do not change the size of the canvas.
 */
const watcher = new ResizeObserver(([{ contentRect }]) => {
  place = contentRect
  redraw()
})
/**
 * Made once, outside of plan(), on purpose. lit-html calls a ref's callback again whenever it is
 * given another function; one made at each drawing would observe anew each time, and the report
 * that follows would cause the next drawing.
 */
const measured = ref(element => {
  watcher.disconnect()
  // There is no element when the canvas has been taken away. The observer is then left
  // disconnected.
  if (element) watcher.observe(element)
})

// ---------------------------------------------------------------- what the hand does

const hold = () => ({ scale, done: storeSketch })

export const startTableDrag = (press: PointerEvent, id: string) => drag(press, id, hold())

/**
 * The signs of each corner, first across and then down: -1 is left or top, 1 is right or bottom.
 * stretch gets the pair to know which sides move, and handle() places its dot by it.
 */
const corners = { tl: [-1, -1], tr: [1, -1], bl: [-1, 1], br: [1, 1] } as const satisfies Record<
  string,
  [Side, Side]
>

/** A table that a finger can still take hold of. */
const least = 40

export const startTableResize = (press: PointerEvent, id: string, corner: keyof typeof corners) =>
  stretch(press, id, corners[corner], { ...hold(), least })

export function startTableRotate(press: PointerEvent, id: string) {
  // A turned rectangle and the upright box around it share their centre, so this holds at any
  // rotation: a box at x 100 that is 60 wide is turned about x 130. A piece that is not drawn has
  // no box, and nothing happens.
  const box = document.getElementById(`piece-${id}`)?.getBoundingClientRect()
  if (box) turn(press, id, { x: box.x + box.width / 2, y: box.y + box.height / 2 }, hold())
}

// ---------------------------------------------------------------- what is drawn

export function plan() {
  // nothing is drawn before its place is known: it would jump
  const pieces = place.width ? piecesOf(floor.roomId) : []
  // The scale is fitted to the pieces, so it must stand still while one is held. Otherwise
  // dragging a table outwards would shrink the plan under the hand that drags it.
  if (!isHeld) scale = scaleOf(pieces, place)
  // Only a press on the canvas itself drops the choice; one on a piece arrives here too, but with
  // another target. The ::before stretches the canvas over its margins, so a press beside the plan
  // counts as well.
  return html`<div
    id="floorplan-canvas"
    class="relative mx-5 mt-9 mb-11 min-h-0 flex-1 before:absolute before:-inset-x-6 before:-top-9 before:-bottom-11 lg:mx-6"
    ${measured}
    @pointerdown=${(press: Event) => press.target === press.currentTarget && select(null)}
  >
    ${repeat(
      pieces,
      piece => piece.id,
      piece => [drawn(piece), piece.id === floor.selected ? tools(piece) : nothing],
    )}
    ${
      pieces.length || !place.width
        ? nothing
        : html`<p class="pointer-events-none absolute inset-0 grid place-content-center text-center opacity-75">
            Esta zona está vacía.<br />Pon la primera mesa con «+ Mesa».
          </p>`
    }
  </div>`
}

const drawn = (piece: Piece) => {
  const isSelected = piece.id === floor.selected
  // The piece is turned by CSS, so the handles inside it turn along, while the tools are drawn
  // next to it and stay upright. Focus selects as a press does, which lets the keyboard reach a
  // piece and move it. A key stores something only if nudge has made use of it.
  return html`<div
    id="piece-${piece.id}"
    class="absolute cursor-move touch-none outline-none select-none before:absolute ${isWall(piece) ? 'before:-inset-2' : 'before:-inset-1'} ${lookOf(piece, isSelected)} ${isSelected ? 'z-1' : ''}"
    style="${boxOf(piece, scale)};rotate:${piece.rotation}deg"
    tabindex="0"
    role="group"
    aria-label=${nameOf(piece)}
    @focus=${() => select(piece.id)}
    @pointerdown=${(press: PointerEvent) => startTableDrag(press, piece.id)}
    @keydown=${(event: KeyboardEvent) => nudge(event) && storeSoon(piece.id)}
  >
    ${wordsOn(piece, scale, hasRoom(piece) ? pencil(piece, 'btn-xs') : nothing)}
    ${isSelected ? Object.keys(corners).map(corner => handle(piece, corner as keyof typeof corners)) : nothing}
  </div>`
}

/** Whether a table is drawn large enough for a button in it. A finger needs all of it to take hold. */
function hasRoom(piece: Piece) {
  const { width, height } = roomForWords(piece)
  // The smaller side decides. At a scale of 0.5, 100 units make 50 pixels and are enough, while 90
  // make 45 and are not. Where the main pointer is a finger the answer is no at any size.
  return Math.min(width, height) * scale >= 50 && matchMedia('(pointer: fine)').matches
}

/**
 * The pencil can lie inside a piece that starts a drag when pressed. Without stopPropagation a
 * press on the button would also take hold of the table.
 */
const pencil = ({ id, ...piece }: Piece, look: string) => html`<button
  class="btn btn-circle btn-ghost pointer-events-auto ${look}"
  aria-label="Ajustes: ${nameOf({ id, ...piece })}"
  title="Ajustes"
  @pointerdown=${(press: Event) => press.stopPropagation()}
  @click=${() => openTableSettings(id)}
>✏️</button>`

/** How far outside of a piece its handles stand: where it is small or the hand a finger, they would take its place. */
const besides = (piece: Piece) => (hasRoom(piece) ? 6 : 14)

const handle = (piece: Piece, corner: keyof typeof corners) => {
  const [across, down] = corners[corner]
  const out = besides(piece)
  // For 'tr' and a gap of 14 this gives left 100% + 14px and top 0% - 14px. Corners with equal
  // signs lie on the falling diagonal and so share one cursor, the other two share the other.
  return html`<span
    class="absolute size-4 -translate-1/2 touch-none rounded-full border-2 border-primary bg-base-100 before:absolute before:-inset-2 ${across === down ? 'cursor-nwse-resize' : 'cursor-nesw-resize'}"
    style="left:calc(${across < 0 ? `0% - ${out}px` : `100% + ${out}px`});top:calc(${down < 0 ? `0% - ${out}px` : `100% + ${out}px`})"
    @pointerdown=${(press: PointerEvent) => startTableResize(press, piece.id, corner)}
  ></span>`
}

/** Under the chosen piece, or above it where the plan ends. */
function tools(piece: Piece) {
  const { left, right, top, bottom } = cornersOf(piece)
  // The middle of the piece, but at least 44 pixels from either side so that the buttons are not
  // cut off. On a plan 400 wide, a middle at 10 becomes 44 and one at 390 becomes 356.
  const middle = Math.min(Math.max(((left + right) / 2) * scale, 44), place.width - 44)
  const out = besides(piece) + 8
  // Example with a height of 500, a scale of 1 and out at 14: a bottom edge at 480 gives 532,
  // which is within 540, and the tools go below at 494. An edge at 490 gives 542, so they go
  // above; with the top at 430 that is y 376.
  const isLow = bottom * scale + out + 38 > place.height + 40
  const y = isLow ? top * scale - out - 40 : bottom * scale + out
  // A wall gets the bin here. A table gets the pencil here only if it has no room for one inside,
  // so there is never a second.
  return html`<div
    class="absolute z-2 flex -translate-x-1/2 gap-1 rounded-full bg-base-100 shadow-md"
    style="left:${middle}px;top:${y}px"
  >
    <button
      class="btn btn-circle btn-ghost cursor-grab touch-none"
      aria-label="Girar"
      title="Girar"
      @pointerdown=${(press: PointerEvent) => startTableRotate(press, piece.id)}
    >🔄</button>
    ${isWall(piece) ? bin(piece) : hasRoom(piece) ? nothing : pencil(piece, '')}
  </div>`
}

const bin = ({ id }: Piece) => html`<button
  class="btn btn-circle btn-ghost"
  aria-label="Eliminar muro"
  title="Eliminar muro"
  @click=${() => deleteWall(id)}
>🗑️</button>`
