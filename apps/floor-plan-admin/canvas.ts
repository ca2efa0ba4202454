/** The plan in its own size. Only the chosen piece moves, so that a finger can scroll over the others. */
import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import type { Side } from '../../domain/floor-editing.ts'
import { cornersOf, margin } from '../../domain/floor-plan.ts'
import { floor, type Piece, piecesOf, select, storeSketch, storeSoon } from '../shared/floor-plan/floor.ts'
import { drag, isHeld, nudge, stretch } from '../shared/floor-plan/hand.ts'
import { boxOf, isWall, lookOf, nameOf, wordsOn } from '../shared/floor-plan/look.ts'
import { icon } from '../shared/icon.ts'
import { closePanel, configure, followHand, typedLater } from './panel.ts'

/** As far as the pieces reach; at least what is seen. It does not grow under the hand. */
let size = { width: 0, height: 0 }

/**
 * Takes the furthest right and bottom edge and adds the margin: with right edges at 120 and 300
 * the width is 300 plus margin. The leading 0 covers an empty room, where Math.max without
 * arguments would give -Infinity.
 */
function sizeOf(pieces: Piece[]) {
  const corners = pieces.map(cornersOf)
  return {
    width: Math.max(0, ...corners.map(({ right }) => right + margin)),
    height: Math.max(0, ...corners.map(({ bottom }) => bottom + margin)),
  }
}

/**
 * Measures the plan as it is laid out. Because of min-w-full and min-h-full this can be more than
 * the size in its style, so a piece may also go to free space that no piece has reached yet.
 * Undefined as long as the plan is not in the document.
 */
const room = () => {
  const plan = document.getElementById('plan')
  return plan ? { width: plan.offsetWidth, height: plan.offsetHeight } : undefined
}

/**
 * Runs when a drag or a stretch has ended. The panel takes over the new place and size at once,
 * without waiting for the storing; if that does not succeed, the panel reads the piece a second
 * time, so that its fields agree with what the piece holds by then.
 */
const done = async (id: string) => {
  followHand(id)
  if (!(await storeSketch(id, typedLater))) followHand(id)
}

export function canvas() {
  const pieces = piecesOf(floor.roomId)
  // While a piece is held, the size of the last draw before stays in use. Measuring then would
  // change the scrollable area during the movement; the first draw after letting go measures anew.
  if (!isHeld) size = sizeOf(pieces)
  // A long press on a touch screen can open the context menu in the middle of a drag, so it is
  // suppressed. Clicks on pieces bubble up to the plan as well: the comparison of target and
  // currentTarget keeps them from clearing the selection. The hint in an empty room lets the
  // pointer through, so a click on it counts as one on the plan.
  return html`<main class="min-w-0 flex-1 overflow-auto" @contextmenu=${(event: Event) => event.preventDefault()}>
    <div
      id="plan"
      class="relative min-h-full min-w-full bg-[radial-gradient(var(--color-base-300)_1.5px,transparent_0)] bg-size-[20px_20px]"
      style="width:${size.width}px;height:${size.height}px"
      @click=${(event: Event) => event.target === event.currentTarget && leave()}
    >
      ${repeat(pieces, ({ id }) => id, tablePiece)}
      ${
        pieces.length
          ? nothing
          : html`<p class="pointer-events-none absolute inset-0 grid place-content-center p-8 text-center opacity-75">
              Esta zona está vacía.<br />Pon la primera mesa con «Añadir Mesa».
            </p>`
      }
    </div>
  </main>`
}

/**
 * The selection and the panel's form are kept apart, so both have to be cleared.
 */
function leave() {
  select(null)
  closePanel()
}

/** Its box stays upright, whichever way the table is turned. */
const tablePiece = (piece: Piece) => {
  const { id, capacidad, rotation } = piece
  const isSelected = id === floor.selected
  // The first press on a piece selects it, and a later one can drag it, since the handler uses
  // isSelected from the last draw. The room is measured at the press and not at the draw. The
  // button for configuring stops both of its events: the pointerdown would start a drag, and the
  // click would run the piece's own handler too.
  return html`<div
    id="piece-${id}"
    class="absolute outline-none select-none ${isSelected ? 'z-1 cursor-move touch-none' : 'cursor-pointer'}"
    style=${boxOf(piece)}
    tabindex="0"
    role="group"
    aria-label=${nameOf(piece)}
    @focus=${() => select(id)}
    @click=${() => select(id)}
    @pointerdown=${(press: PointerEvent) => isSelected && drag(press, id, { done, room: room() })}
    @keydown=${(event: KeyboardEvent) => {
      if (!nudge(event, room())) return
      followHand(id)
      storeSoon(id, typedLater)
    }}
  >
    <div class="absolute inset-0 ${lookOf(piece, isSelected)}" style="rotate:${rotation}deg">
      ${wordsOn(piece, 1, html`<small class="text-xs opacity-75">${capacidad ?? 0} pax</small>`)}
    </div>
    ${isSelected ? handles.map(handle(id)) : nothing}
    ${
      isWall(piece)
        ? nothing
        : html`<button
            class="btn btn-circle btn-sm absolute -top-3 -right-3 z-1 border-base-300 bg-base-100"
            aria-label="Configurar: ${nameOf(piece)}"
            title="Configurar"
            @pointerdown=${(press: Event) => press.stopPropagation()}
            @click=${(event: Event) => {
              event.stopPropagation()
              configure(id)
            }}
          >
            ${icon('edit', 'text-base')}
          </button>`
    }
  </div>`
}

/**
 * Each pair is across and down: -1 is left or top, 0 the middle, 1 right or bottom. The corners
 * come last and so lie above the sides where they overlap. On a wall 20px high they do: the marks
 * are 18px apart, but each takes presses on 28px.
 */
const handles: [Side, Side][] = [
  [0, -1],
  [1, 0],
  [0, 1],
  [-1, 0],
  [-1, -1],
  [1, -1],
  [1, 1],
  [-1, 1],
]
/**
 * The key is across times down. Top left and bottom right give 1, the other two corners -1, top
 * and bottom 0. For the top the product is -0, which as a key also reads "0".
 */
const cursors: Record<string, string> = {
  '0': 'cursor-ns-resize',
  '1': 'cursor-nwse-resize',
  '-1': 'cursor-nesw-resize',
}

/** The sides show a mark, the corners are there without one. They stand outside, so that a thin wall can still be moved. */
const handle =
  (id: string) =>
  ([across, down]: [Side, Side]) => {
    const isCorner = across && down
    // Left and right have the product 0 as well, so they are sorted out before the table is asked.
    const cursor = across && !down ? 'cursor-ew-resize' : cursors[across * down]
    // For across = -1 the left edge is 0% - 8px, for 0 it is 50%, for 1 it is 100% + 8px; the
    // translate then centres the mark on that point.
    return html`<span
      class="absolute size-3 -translate-1/2 touch-none rounded-full before:absolute before:-inset-2 ${cursor} ${isCorner ? '' : 'border-2 border-primary bg-base-100'}"
      style="left:calc(${50 + 50 * across}% + ${8 * across}px);top:calc(${50 + 50 * down}% + ${8 * down}px)"
      @pointerdown=${(press: PointerEvent) => stretch(press, id, [across, down], { done, upright: true })}
    ></span>`
  }
