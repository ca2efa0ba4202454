/** The floor: the room that is shown, with how every table of it stands. */
import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { isWall } from '../../../domain/tables.ts'
import { tables } from '../../shared/dining-room/live.ts'
import { noTablesHere } from '../../shared/dining-room/no-tables.ts'
import { icon } from '../../shared/icon.ts'
import { withRest } from '../later.ts'
import { page } from '../state.ts'
import { floorPlan, measured } from './plan.ts'
import { roomSwipe, shownRoom } from './rooms.ts'
import { tableTile, tileNow } from './tile.ts'

export const floorScreen = () => html`
  <main
    id="salon-view"
    ${measured}
    class="relative min-w-0 flex-1 overflow-hidden bg-base-100"
    aria-busy=${page.start === 'loading'}
    @touchstart=${roomSwipe.start}
    @touchend=${roomSwipe.end}
  >
    ${page.start === 'loading' ? loadingTables : shownRoom()?.es_virtual ? bar() : html`${floorPlan()} ${emptyRoom()}`}
  </main>`

/** Nobody stands at a free table of the bar; the one just made has its panel open. */
const bar = () => html`
  <div class="grid max-h-full grid-cols-[repeat(auto-fill,minmax(7rem,1fr))] gap-4 overflow-y-auto p-5">
    <button class="card h-28 items-center place-content-center border-2 border-dashed border-warning bg-base-100 text-center" @click=${() => withRest(rest => rest.crearMesaVirtual())}>
      ${icon('add')} Nueva Mesa Virtual
    </button>
    ${repeat(
      tables
        .all()
        .filter(
          ({ id, salon_id, estado }) =>
            salon_id === page.roomId && (estado !== 'libre' || id === page.tableId),
        ),
      table => table.id,
      table => tableTile(tileNow(table), { look: 'relative h-28' }),
    )}
  </div>`

function emptyRoom() {
  if (tables.all().some(table => table.salon_id === page.roomId && !isWall(table))) return nothing
  return html`<p class="absolute inset-0 grid place-content-center p-8 text-center text-base-content/70">
    ${noTablesHere()}
  </p>`
}

const loadingTables = html`
  <p class="sr-only">Cargando...</p>
  <div class="grid grid-cols-[repeat(auto-fill,7rem)] gap-10 p-10">
    ${Array.from({ length: 12 }, () => html`<div class="skeleton h-28"></div>`)}
  </div>`
