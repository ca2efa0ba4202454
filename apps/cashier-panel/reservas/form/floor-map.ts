/** The rooms with their tables: which ones the booking gets, and which ones others have around that time. */
import { html, nothing } from 'lit-html'
import { ref } from 'lit-html/directives/ref.js'
import { repeat } from 'lit-html/directives/repeat.js'
import { seatsAt } from '../../../../domain/booking-day.ts'
import { holdersOfTables } from '../../../../domain/bookings.ts'
import { fitRoom, roomForWords, shapeOf } from '../../../../domain/floor-plan.ts'
import { isWall, tableLabel } from '../../../../domain/tables.ts'
import { tables } from '../../../shared/dining-room/live.ts'
import type { Table } from '../../../shared/dining-room/records.ts'
import { redraw } from '../../../shared/draw.ts'
import { icon } from '../../../shared/icon.ts'
import { change } from '../../../shared/kit/index.ts'
import { type Booking, bookingsOn, pieces } from '../data.ts'
import { page } from '../state.ts'
import type { Entry } from './entry.ts'

/**
 * Draws the map on which tables are picked for a booking, with their seats set against the party
 * and the names of others who have them. A tap goes through toggleMesa into form.values.mesas_ids,
 * and look, badge and clashes are all derived from there. The holders are looked up once for each
 * drawing and handed to both plan and clashes, so that the two agree. The plan can only be laid
 * out once its box has been measured: the observer puts the size into place, which the whole
 * module shares, and draws again.
 */
export const chosenTables = ({ form }: Entry) => form.values.mesas_ids.flatMap(id => tables.get(id) ?? [])

/** Without those that the office has taken away since. */
export const tablesLeft = (ids: string[]) => (tables.all().length ? ids.filter(id => tables.get(id)) : ids)

/**
 * Puts a new array in place and leaves the old one as it is: form.first is a shallow copy of the
 * values, so a push would change what the form began with as well. A new table goes to the end,
 * and the first of them becomes mesa_id of a new booking. From a and b, a tap on a leaves b, and
 * another tap gives b, a.
 */
function toggleMesa({ form }: Entry, id: string) {
  const { mesas_ids } = form.values
  change(form, 'mesas_ids', mesas_ids.includes(id) ? mesas_ids.filter(one => one !== id) : [...mesas_ids, id])
}

/** The bookings that hold tables around the time of this one. */
function holders({ form, booking }: Entry) {
  const { fecha, hora } = form.values
  // The booking that is being changed is left out, or its own tables would show as taken by
  // somebody else.
  const others = bookingsOn(fecha)
    .all()
    .filter(({ id }) => id !== booking?.id)
  // Without an hour there is no time to compare with, so no table counts as held.
  return hora ? holdersOfTables(others, hora) : new Map<string, Booking>()
}

const nameOf = ({ nombre_cliente, hora }: Booking) => `${nombre_cliente || 'Reservada'} ${hora.slice(0, 5)}`

export function floorMap(entry: Entry) {
  // Tables that are gone since stay in the form until it is stored; here they are only left out of
  // the number.
  const count = tablesLeft(entry.form.values.mesas_ids).length
  const held = holders(entry)
  return html`<section class="flex min-w-0 flex-col gap-3 lg:sticky lg:top-0 lg:h-[calc(100dvh-10.75rem)]" aria-label="Mapa de Sala">
    <header class="flex flex-wrap items-center gap-x-3 gap-y-2">
      <div class="mr-auto">
        <h3 class="leading-tight font-bold">Mapa de Sala</h3>
        <p class="text-sm opacity-75">Planifica y asigna</p>
      </div>
      ${count ? html`<span class="badge badge-primary badge-soft">${count} mesas seleccionadas</span>` : nothing}
      ${capacity(entry)}
    </header>
    ${
      page.rooms.length > 1
        ? html`<nav class="flex gap-1.5 overflow-x-auto [scrollbar-width:none]" aria-label="Salones">
            ${page.rooms.map(
              ({ id, nombre }) => html`<button
                class="btn shrink-0 ${id === entry.roomId ? 'bg-base-300' : 'btn-ghost'}"
                type="button"
                aria-pressed=${id === entry.roomId}
                @click=${() => {
                  entry.roomId = id
                  redraw()
                }}
              >${nombre}</button>`,
            )}
          </nav>`
        : nothing
    }
    <div class="relative min-h-80 flex-1 overflow-hidden rounded-box bg-base-200" ${measured}>${plan(entry, held)}</div>
    ${clashes(entry, held)}
  </section>`
}

function capacity(entry: Entry) {
  const seats = seatsAt(chosenTables(entry))
  // An empty field parses to NaN and counts as a party of 0.
  const party = Number.parseInt(entry.form.values.pax, 10) || 0
  // Nothing typed and nothing chosen leaves nothing to compare. A party alone is enough to show
  // the line, so that 4 guests without a table read as too few seats.
  if (!seats && !party && !entry.form.values.mesas_ids.length) return nothing
  // Just enough is enough: 4 seats fit 4 guests, not 5.
  const fits = seats >= party
  return html`<p class="flex items-center gap-2 text-sm" role="status">
    <span class="sr-only">Capacidad Seleccionada</span>
    <span class="money">${seats} / ${party} personas</span>
    <span class="badge badge-soft font-semibold ${fits ? 'badge-success' : 'badge-error'}">${fits ? 'Correcto' : 'Insuficiente'}</span>
  </p>`
}

/** A table that others have can be chosen all the same; it is said whose it is. */
function clashes(entry: Entry, held: Map<string, Booking>) {
  // Goes by the chosen tables, so a held table that nobody has picked is not mentioned here; the
  // empty array drops those that are free.
  const taken = chosenTables(entry).flatMap(table => {
    const holder = held.get(table.id)
    return holder ? `Mesa ${tableLabel(table)}: ${nameOf(holder)}` : []
  })
  return taken.length
    ? html`<p class="flex items-center gap-2 rounded-field bg-error/15 px-3 py-2 text-sm" role="status">
        ${icon('warning', 'text-error')}<span class="min-w-0 wrap-anywhere">${taken.join(' · ')}</span>
      </p>`
    : nothing
}

// ---------------------------------------------------------------- the plan

let place = { width: 0, height: 0 }

/**
 * The observer reports once as soon as it starts to observe, which gives the first size, and again
 * whenever the box changes. A width of 0 is passed over, so the last real size stays and the plan
 * does not vanish.
 */
const watcher = new ResizeObserver(([{ contentRect }]) => {
  if (!contentRect.width) return
  place = contentRect
  redraw()
})

/**
 * Made once for the module and not at each drawing: lit calls a new callback again every time, the
 * observer would start afresh, report at once and draw again, without end. When the box goes, lit
 * calls it without an element and the observer is only disconnected.
 */
const measured = ref(element => {
  watcher.disconnect()
  if (element) watcher.observe(element)
})

/**
 * A table that has never been given a position lies in the corner at 0, 0.
 */
const pieceOf = (table: Table) => ({ ...shapeOf(table.forma), x: table.pos_x ?? 0, y: table.pos_y ?? 0 })

function plan(entry: Entry, held: Map<string, Booking>) {
  const here = pieces().filter(({ salon_id }) => salon_id === entry.roomId)
  if (!here.length)
    return html`<p class="absolute inset-0 grid place-content-center p-6 text-center">Sin mesas en este salón</p>`
  // At the first drawing the box is there but not measured yet, and nothing can be fitted into a
  // width of 0. The observer draws again as soon as it knows the size.
  if (!place.width) return nothing
  // The walls count too, so they are fitted into the box along with the tables.
  const fit = fitRoom(here.map(pieceOf), place)
  return repeat(
    here,
    ({ id }) => id,
    table => {
      const piece = pieceOf(table)
      // From the units of the room to pixels: with fit.x at 20 and a scale of 0.5, a piece at x
      // 100 that is 80 wide gets left 70px and width 40px.
      const box = `left:${fit.x + piece.x * fit.scale}px;top:${fit.y + piece.y * fit.scale}px;
        width:${piece.width * fit.scale}px;height:${piece.height * fit.scale}px;rotate:${piece.rotation}deg`
      if (isWall(table)) return html`<div class="absolute rounded-sm bg-base-300" style=${box}></div>`
      const { width, height } = roomForWords(piece)
      // The words lie inside the turned table, so they are turned back by the same angle: 90
      // degrees and -90 leave them upright.
      const words = `width:${width * fit.scale}px;height:${height * fit.scale}px;rotate:${-piece.rotation}deg`
      return tile(entry, table, { box, words, isRound: piece.shape === 'circular' }, held.get(table.id))
    },
  )
}

function tile(
  entry: Entry,
  table: Table,
  { box, words, isRound }: { box: string; words: string; isRound: boolean },
  holder?: Booking,
) {
  const isChosen = entry.form.values.mesas_ids.includes(table.id)
  // Being chosen goes before being held: a table that is both looks chosen, and whose it is
  // remains in its title, its label and the line under the map.
  const look = isChosen
    ? 'z-1 scale-105 border-primary bg-primary text-primary-content'
    : holder
      ? 'border-error bg-error/10 text-error'
      : 'border-base-content/40 bg-base-100'
  const label = `Mesa ${tableLabel(table)}`
  return html`<button
    class="absolute border-2 ${isRound ? 'rounded-[50%]' : 'rounded-xl'} ${look}"
    style=${box}
    type="button"
    aria-pressed=${isChosen}
    aria-label=${[label, holder && nameOf(holder), `${table.capacidad ?? 0} personas`].filter(Boolean).join(', ')}
    title=${holder ? nameOf(holder) : nothing}
    @click=${() => toggleMesa(entry, table.id)}
  >
    <span class="table-words" style=${words}>
      <b class="font-display">${tableLabel(table)}</b>
      ${
        holder && !isChosen
          ? html`<small>${holder.nombre_cliente || 'Reservada'}</small><small>${holder.hora.slice(0, 5)}</small>`
          : html`<small>${icon('group')} ${table.capacidad ?? 0}</small>`
      }
    </span>
    ${isChosen ? html`<span class="absolute -top-2 -right-2 grid size-5 place-content-center rounded-full bg-success text-success-content">${icon('check', 'text-sm/none')}</span>` : nothing}
  </button>`
}
