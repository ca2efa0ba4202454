/** The table map: one room at a time, and how every table of it stands. */
import { html, nothing } from 'lit-html'
import { guard } from 'lit-html/directives/guard.js'
import { repeat } from 'lit-html/directives/repeat.js'
import { isWall } from '../../../domain/tables.ts'
import { serviceTime } from '../../shared/clock.ts'
import { currency, formatPrice } from '../../shared/currency.ts'
import { liveOrdersOf, tables } from '../../shared/dining-room/live.ts'
import { noTablesHere } from '../../shared/dining-room/no-tables.ts'
import type { Room } from '../../shared/dining-room/records.ts'
import { restaurant } from '../../shared/dining-room/restaurant.ts'
import { tableLooks } from '../../shared/dining-room/table-looks.ts'
import { isBusyTable, isOpenIn, type Tile, tileOf } from '../../shared/dining-room/tiles.ts'
import { redraw } from '../../shared/draw.ts'
import { toggleFullScreen } from '../../shared/full-screen.ts'
import { icon, iconButton } from '../../shared/icon.ts'
import logo from '../../shared/logo.svg'
import { onTurn } from '../../shared/swipe.ts'
import { withRest } from '../later.ts'
import { hasUnsentCart } from '../order/kept-carts.ts'
import { page } from '../state.ts'
import { silenceCall } from './calls.ts'
import { passButton } from './pass.ts'
import { roomsWithTab, scrollToMiddle, switchSalon } from './rooms.ts'

// ---------------------------------------------------------------- handlers

/** Only busy tables are shown. */
let onlyBusy = false

export function toggleOccupiedFilter() {
  onlyBusy = !onlyBusy
  redraw()
}

/** The tap on a tile: silences a call first, then opens the table. */
export async function handleMesaClick(id: string) {
  const table = tables.get(id)
  if (!table) return
  // A silenced call uses up the tap, and a second one opens the table. If silencing failed the tap
  // goes on, unless the waiter left the floor during the wait: opening the table then would pull
  // them off the screen they are on.
  if (table.llamada_camarero && ((await silenceCall(table)) || page.screen !== 'floor')) return
  withRest(rest => (table.estado === 'libre' ? rest.askDiners(table) : rest.openComanderoView(id)))
}

const newVirtualTable = () => withRest(rest => rest.crearMesaVirtual())

/** The tap on the bell: shows the first table that calls. */
function goToCall() {
  // The call is not silenced here, so further taps lead to the same table for as long as it is the
  // first that calls.
  const calling = tables.all().find(table => table.llamada_camarero)
  if (!calling) return
  switchSalon(calling.salon_id)
  // The tile carries this id in tableTile and exists once the other room is drawn; the 100 ms
  // leave time for that.
  setTimeout(() => scrollToMiddle(`mesa-${calling.id}`), 100)
}

// ---------------------------------------------------------------- the swipe from room to room

const swipe = onTurn(by => {
  const rooms = roomsWithTab()
  const current = rooms.findIndex(room => room.id === page.roomId)
  // Past either end the index finds nothing and the swipe is ignored: in the first room a step of
  // -1 asks for rooms[-1], which is undefined. A room without a tab has current -1, and a step of
  // 1 would then land on the first room, hence the test that current is not negative.
  const next = rooms[current + by]
  if (current >= 0 && next) switchSalon(next.id)
})

// ---------------------------------------------------------------- the screen

export const floorScreen = () => html`
  <div class="mx-auto flex h-full max-w-2xl flex-col">
    ${header()} ${page.start === 'none' ? noRestaurant : html`${roomStrip()} ${tableGrid()} ${passButton()}`}
  </div>`

/**
 * Stands in for the rooms, the tables and the pass button while page.start is 'none'. It holds
 * nothing that changes and can be a constant, whereas noTables is a function because its words
 * depend on the filter at the moment of drawing.
 */
const noRestaurant = html`
  <main class="grid flex-1 place-content-center gap-2 p-8 text-center">
    <h2 class="text-xl font-bold">No se encontró ningún local.</h2>
    <p class="opacity-70">Accede al panel de administración para configurar tu restaurante.</p>
  </main>`

function header() {
  // All tables are asked and not just those of the room shown, so a call from another room lights
  // the bell too, and goToCall can lead there.
  const calling = tables.all().some(table => table.llamada_camarero)
  return html`<header class="flex items-center gap-1 bg-base-100 py-2 pr-2 pl-4 shadow-xs">
    <img class="size-9 rounded-xl object-contain" src=${logo} alt="" data-brand-logo>
    <h1 class="line-clamp-2 min-w-0 flex-1 pl-2 leading-tight font-bold @max-[21rem]:sr-only" data-brand-name>Zantivo</h1>
    <button class="btn btn-square relative ml-auto ${calling ? 'border-warning bg-warning/40' : 'btn-ghost'}" aria-label="Llamadas" title="Llamadas" @click=${goToCall}>
      ${icon('notifications', calling ? 'bell-swing' : '')}
      ${calling ? html`<span class="status status-error absolute top-2 right-2"></span>` : nothing}
    </button>
    ${iconButton('local_bar', 'Mesa Virtual (cliente de pie)', newVirtualTable)}
    ${iconButton('fullscreen', 'Pantalla Completa', toggleFullScreen)}
    <span id="zv-topbar-slot"></span>
  </header>`
}

function roomStrip() {
  if (page.start === 'loading') return html`<div class="skeleton mx-4 my-3 h-9 rounded-full"></div>`
  return html`<div class="flex items-center gap-2 pt-2 pr-4 pb-1">
    <nav class="room-strip flex flex-1 gap-2 overflow-x-auto py-1 pr-6 pl-4" aria-label="Salones">
      ${repeat(
        roomsWithTab(),
        room => room.id,
        room => roomTab(room),
      )}
    </nav>
    <button
      class="btn rounded-full px-3 text-[.8rem] ${onlyBusy ? 'btn-primary' : 'btn-ghost'}"
      aria-pressed=${onlyBusy}
      @click=${toggleOccupiedFilter}
    >
      ${icon('filter_alt')} ${onlyBusy ? `Solo ocupadas (${shownTables().length})` : 'Todas'}
    </button>
  </div>`
}

/**
 * The tab of a virtual room also bears the number of its open tables, counted anew from all tables
 * at each drawing. An ordinary room shows its name alone.
 */
function roomTab(room: Room) {
  const current = room.id === page.roomId
  const look = current ? (room.es_virtual ? 'btn-warning' : 'btn-neutral') : 'bg-base-100'
  return html`<button
    id="salon-${room.id}"
    class="btn shrink-0 rounded-full px-3 text-[.8rem] ${look}"
    aria-current=${current}
    @click=${() => switchSalon(room.id)}
  >
    ${
      room.es_virtual
        ? html`${icon('local_bar')}${room.nombre} (${tables.all().filter(table => isOpenIn(room, table)).length})`
        : room.nombre
    }
  </button>`
}

// ---------------------------------------------------------------- the tables

const shownRoom = () => restaurant.rooms.find(room => room.id === page.roomId)

/** The tables of the room shown: all of them, or the busy ones. At the bar nobody stands at a free table. */
function shownTables() {
  // Without a matching room this is undefined and the ordinary rule applies. At the bar the state
  // alone decides and the filter has no effect; elsewhere the live orders are looked up once the
  // filter is on.
  const bar = shownRoom()?.es_virtual
  return tables
    .all()
    .filter(
      table =>
        table.salon_id === page.roomId &&
        !isWall(table) &&
        (bar ? table.estado !== 'libre' : !onlyBusy || isBusyTable(table, liveOrdersOf(table))),
    )
}

/**
 * Each tile is guarded by the values of its Tile, the unsent mark and the currency code: while
 * these stay identical, tableTile is not called again. Whatever else tableTile comes to read has
 * to join that list, or the tile keeps its old look. The guard compares by identity, so an object
 * built anew in each Tile would defeat it.
 */
function tableGrid() {
  if (page.start === 'loading') return loadingTables
  const bar = shownRoom()?.es_virtual === true
  const tables = shownTables()
  // Read once, so that all tiles of one drawing measure their time from the same moment.
  const now = serviceTime()
  return html`<main
    class="grid flex-1 auto-rows-min grid-cols-3 gap-3 overflow-y-auto px-4 pt-3 pb-28 sm:grid-cols-4"
    @touchstart=${swipe.start}
    @touchend=${swipe.end}
  >
    ${bar ? virtualTableTile : nothing}
    ${repeat(
      tables,
      table => table.id,
      table => {
        const tile = tileOf(table, liveOrdersOf(table), currency(), now)
        const unsent = hasUnsentCart(table)
        return guard([...Object.values(tile), unsent, currency().code], () => tableTile(tile, bar, unsent))
      },
    )}
    ${!tables.length && !bar ? noTables() : nothing}
  </main>`
}

function tableTile(tile: Tile, standing: boolean, unsent: boolean) {
  const { id, label, state, seatedFor } = tile
  const look = tableLooks[state]
  const seated = state !== 'free'
  // a name takes the whole line, and its mark sits on the edge
  const isName = label.length > 3
  // A label of up to three characters, like T12, keeps the badge beside it; from four on, like
  // Barra, the badge moves to the upper edge.
  return html`<button
    id="mesa-${id}"
    class="card relative h-28 border-2 p-2.5 text-left short:h-25 short:py-1.5 active:scale-[.98] ${look.box}"
    @click=${() => handleMesaClick(id)}
  >
    <span class="flex min-h-9 items-center justify-between gap-1">
      <span class="font-display min-w-0 font-bold ${sizeOf(label)}">${label}</span>
      <span class="badge badge-sm w-6 px-0 ${look.badge} ${isName ? 'absolute -top-2.5 right-2' : ''}" role="img" aria-label=${look.words}>${look.mark}</span>
    </span>
    <span class="mt-auto flex items-center text-xs">
      <span class="flex-1 opacity-70">${seatedFor}</span>
      ${standing ? icon('local_bar', 'text-lg/none opacity-70') : nothing} ${look.sign ? icon(look.sign, 'text-lg/none') : nothing}
    </span>
    ${seated ? html`<span class="money">${formatPrice(tile.amount)}</span>` : html`<span class="text-sm opacity-70">${tile.seats}p</span>`}
    <span class="absolute -top-2.5 left-2 flex gap-1">
      ${tile.discounted ? html`<span class="badge badge-secondary badge-sm px-1.5" title="Descuento">%</span>` : nothing}
      ${tile.dessertPending ? html`<span class="badge badge-sm px-1" title="Postre pendiente">⏳</span>` : nothing}
    </span>
    ${
      unsent
        ? html`<span class="badge badge-neutral badge-sm absolute right-2 -bottom-2.5 px-1.5" title="Pedido sin enviar">
            ${icon('shopping_basket', 'text-sm/none')}
          </span>`
        : nothing
    }
  </button>`
}

/** As large as the tile has room for. */
function sizeOf(label: string) {
  // '12' gets the largest size and 'Barra', with five letters, the next. 'Terraza 4' has nine
  // characters and no word over eight, so it gets two lines of normal size. 'Restaurante' is one
  // word of eleven and 'Mesa del fondo 12' has 17 characters in all: both get three smaller lines.
  if (label.length <= 2) return 'text-3xl'
  if (label.length <= 5) return 'text-2xl'
  const isLong = label.length > 16 || label.split(/\s+/).some(word => word.length > 8)
  return `break-words ${isLong ? 'line-clamp-3 text-[.8rem]/[1.1]' : 'line-clamp-2 text-base/[1.1]'}`
}

/**
 * Stands before the tables of the bar, which is why an empty bar needs no noTables. It does the
 * same as the button in the header.
 */
const virtualTableTile = html`<button
  class="card h-28 place-content-center short:h-25 items-center border-2 border-dashed border-warning bg-base-100"
  @click=${newVirtualTable}
>
  ${icon('add')} Nueva
</button>`

const noTables = () => html`
  <p class="col-span-full grid justify-items-center gap-2 py-16 text-center text-base-content/70">
    ${
      onlyBusy
        ? html`${icon('check_circle', 'text-success')} No hay mesas ocupadas en este salón`
        : noTablesHere()
    }
  </p>`

/**
 * Twelve placeholders fill whole rows in both layouts: four rows of three, or three rows of four
 * on wider screens.
 */
const loadingTables = html`
  <main class="grid flex-1 auto-rows-min grid-cols-3 gap-3 px-4 pt-3 sm:grid-cols-4" aria-busy="true">
    <p class="sr-only">Cargando información del local...</p>
    ${Array.from({ length: 12 }, () => html`<div class="skeleton h-28 short:h-25"></div>`)}
  </main>`
