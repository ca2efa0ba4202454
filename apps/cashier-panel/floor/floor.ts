/** The floor: the room that is shown, with how every table of it stands. */
import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { isWall } from '../../../domain/tables.ts'
import { tables } from '../../shared/dining-room/live.ts'
import { noTablesHere } from '../../shared/dining-room/no-tables.ts'
import type { Table } from '../../shared/dining-room/records.ts'
import { icon } from '../../shared/icon.ts'
import { withRest } from '../later.ts'
import { page } from '../state.ts'
import { floorPlan, isTooNarrow, measured } from './plan.ts'
import { roomSwipe, shownRoom } from './rooms.ts'
import { tableTile, tileNow } from './tile.ts'

/**
 * Each draw works from `page` and the live tables: placeholders while the start is loading, the
 * bar's grid for a virtual room, and otherwise a grid or the drawn plan, as the measured width
 * decides. Grid and plan make their tiles with the same `tableTile`. `measured` watches this
 * element, and `isTooNarrow` and `floorPlan` depend on its size, so the plan stays blank until a
 * first width is known and a redraw follows.
 */
export const floorScreen = () => html`
  <main
    id="salon-view"
    ${measured}
    class="relative min-w-0 flex-1 overflow-hidden bg-base-100"
    aria-busy=${page.start === 'loading'}
    @touchstart=${roomSwipe.start}
    @touchend=${roomSwipe.end}
  >
    ${page.start === 'loading' ? loadingTables : shownRoom()?.es_virtual ? bar() : html`${isTooNarrow() ? sideBySide(tablesHere()) : floorPlan()} ${emptyRoom()}`}
  </main>`

/**
 * Walls are left out because they mean something only on the plan. A room that holds nothing but
 * walls therefore counts as empty in `emptyRoom`.
 */
const tablesHere = () => tables.all().filter(table => table.salon_id === page.roomId && !isWall(table))

/**
 * `first` stands outside the keyed list, ahead of the tables. The column width keeps three tiles
 * abreast on a phone: with 336px inside the padding, 33% less 1rem is about 95px, less than 7rem.
 */
const sideBySide = (tables: Table[], first: unknown = nothing) => html`
  <div class="grid max-h-full grid-cols-[repeat(auto-fill,minmax(min(7rem,33%-1rem),1fr))] gap-4 overflow-y-auto p-5 max-md:gap-3 max-md:p-3">
    ${first}
    ${repeat(
      tables,
      table => table.id,
      table => tableTile(tileNow(table), { look: 'relative h-28' }),
    )}
  </div>`

/** Nobody stands at a free table of the bar; the one just made has its panel open. */
const bar = () =>
  sideBySide(
    tablesHere().filter(({ id, estado }) => estado !== 'libre' || id === page.tableId),
    html`<button class="card h-28 items-center place-content-center border-2 border-dashed border-warning bg-base-100 text-center" @click=${() => withRest(rest => rest.crearMesaVirtual())}>
      ${icon('add')} Nueva Mesa Virtual
    </button>`,
  )

function emptyRoom() {
  if (tablesHere().length) return nothing
  return html`<p class="absolute inset-0 grid place-content-center p-8 text-center text-base-content/70">
    ${noTablesHere()}
  </p>`
}

/**
 * Built once, since it depends on no state.
 */
const loadingTables = html`
  <p class="sr-only">Cargando...</p>
  <div class="grid grid-cols-[repeat(auto-fill,7rem)] gap-10 p-10">
    ${Array.from({ length: 12 }, () => html`<div class="skeleton h-28"></div>`)}
  </div>`
