/** One table of the floor: its state by colour, what it has ordered, and how long its guests have been there. */
import { html, nothing } from 'lit-html'
import { serviceTime } from '../../shared/clock.ts'
import { currency, formatPrice } from '../../shared/currency.ts'
import { liveOrdersOf } from '../../shared/dining-room/live.ts'
import type { Table } from '../../shared/dining-room/records.ts'
import { tableLooks } from '../../shared/dining-room/table-looks.ts'
import { type Tile, tileOf } from '../../shared/dining-room/tiles.ts'
import { icon } from '../../shared/icon.ts'
import { withRest } from '../later.ts'
import { page } from '../state.ts'

/** A tile is drawn again only when some of this has changed. */
export const tileNow = (table: Table) => ({
  ...tileOf(table, liveOrdersOf(table), currency(), serviceTime()),
  isOpen: table.id === page.tableId,
})

/**
 * `look` takes classes, `box` and `words` inline styles. The grid gives only `look` and lets the
 * layout size the tile; the plan gives all three, with positions and sizes in pixels.
 */
interface Place {
  look?: string
  box?: string
  /**
   * On the plan this turns the words back by the table's rotation, so they stay upright on a table
   * that stands askew.
   */
  words?: string
}

/** Where a table is too small for words, they say more than its colour. */
const signs: Record<Tile['state'], string> = {
  calling: '',
  paying: 'receipt_long',
  busy: 'group',
  free: '',
}

/**
 * The state picks colours, sign and the two lines of text. A busy table shows its amount above the
 * time its guests have been seated; a free one for four shows "Libre" above "Cap. 4".
 */
export function tableTile(tile: Tile & { isOpen: boolean }, { look = '', box = '', words = '' }: Place = {}) {
  const { id, label, state, seats, seatedFor } = tile
  // Renamed here because `box` and `words` are already the styles that come with `Place`.
  const { box: colours, words: stateInWords } = tableLooks[state]
  const amount = formatPrice(tile.amount)
  const lines = {
    calling: [
      html`<span class="table-wide">¡LLAMANDO!</span><span class="table-slim">¡LLAMA!</span>`,
      amount,
    ],
    paying: [amount, 'Cuenta'],
    busy: [amount, seatedFor],
    free: ['Libre', `Cap. ${seats}`],
  }[state]
  // It has to be a button for more than the click: `roomSwipe` looks for the nearest button to
  // tell a touch on a table from a swipe. The aria-label replaces the inner text for screen
  // readers, so it repeats the state in words and, unless the table is free, the amount.
  return html`<button
    id="mesa-${id}"
    class="table-tile border-2 ${colours} ${state === 'free' ? 'border-dashed' : ''} ${tile.isOpen ? 'outline-4 outline-offset-2 outline-base-content/40' : ''} ${look}"
    style=${box}
    aria-label="Mesa ${label}, ${stateInWords}${state === 'free' ? '' : `, ${amount}`}"
    aria-pressed=${tile.isOpen}
    @click=${() => withRest(rest => rest.selectMesa(id))}
  >
    <span class="table-words" style=${words}>
      <b class="font-display ${label.length > 4 ? 'table-name' : 'table-number'}">${label}</b>
      ${signs[state] ? icon(signs[state], 'table-sign') : nothing}
      <span class=${state === 'free' ? 'opacity-70' : 'money'}>${lines[0]}</span>
      <small class="table-more opacity-70">${lines[1]}</small>
      <span class="table-marks absolute -top-2.5 -right-2 flex gap-1">
        ${state === 'calling' ? html`<span class="badge badge-warning px-1">${icon('notifications_active', 'bell-swing text-lg/none')}</span>` : nothing}
        ${tile.discounted ? html`<span class="badge badge-secondary badge-sm px-1.5" title="Descuento">%</span>` : nothing}
        ${tile.dessertPending ? html`<span class="badge badge-sm px-1" title="Postre pendiente">⏳</span>` : nothing}
      </span>
    </span>
  </button>`
}
