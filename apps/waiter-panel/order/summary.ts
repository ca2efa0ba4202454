/** The order summary: what is in the cart above what the table has been sent, and the buttons to send and to charge. */
import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { tableLabel } from '../../../domain/tables.ts'
import { formatPrice } from '../../shared/currency.ts'
import { totalOfCart } from '../../shared/dining-room/cart-lines.ts'
import { redraw } from '../../shared/draw.ts'
import { iconButton } from '../../shared/icon.ts'
import { dialogBox, openLayer } from '../../shared/kit/index.ts'
import { openPaymentTerminalModal } from '../checkout/checkout.ts'
import { page } from '../state.ts'
import { owedTotal, selectedTable, sentOrders, sentTotal } from '../table-at-hand.ts'
import { cartRow } from './cart-rows.ts'
import { earlierGuests } from './earlier-guests.ts'
import { enviarComanda, releaseButton, setSendMode } from './send.ts'
import { linesOf, sentRow } from './sent-lines.ts'

/**
 * Set only while the summary is open, so it serves both as the way to close the layer and as the
 * sign that there is one.
 */
let close: (() => void) | undefined

/**
 * Opening twice keeps the first layer, because ??= calls openLayer only when close is unset.
 * Closing a summary that is not open does nothing.
 */
export function toggleOrderSummary(open: boolean) {
  if (!open) return close?.()
  // The callback has to forget the closer, or the next opening would find close still set and draw
  // no layer. It also drops what is left of a pull and the open note, so that the next opening
  // starts afresh.
  close ??= openLayer(orderSummary, () => {
    close = undefined
    pulled = 0
    page.noteOf = null
  })
}

// ---------------------------------------------------------------- pulled down, it closes

/** How many pixels a finger has pulled the summary down. */
let pulled = 0
/** Where the finger touched down; null when its movement belongs to the list. */
let pulledFrom: number | null = null

/**
 * These are objects rather than plain functions because lit-html hands such a listener's own
 * fields to addEventListener as its options. The move must not be passive: the browser ignores
 * preventDefault in a passive listener, and the page would scroll along with the finger.
 */
const pull = {
  start: {
    passive: true,
    handleEvent({ target, touches: [{ clientY }] }: TouchEvent) {
      // A list that is scrolled down needs the downward movement to get back to its top, so the
      // touch is left to it. With the list at its top, or a touch outside it such as on the
      // header, the finger pulls the summary.
      const list = (target as Element).closest('[data-lines]')
      pulledFrom = list?.scrollTop ? null : clientY
    },
  },
  move: {
    passive: false,
    handleEvent(event: TouchEvent) {
      if (pulledFrom === null) return
      // A finger that lands at 200 and is now at 350 has pulled 150; anywhere above 200 counts as
      // 0.
      pulled = Math.max(0, event.touches[0].clientY - pulledFrom)
      // Once the finger is back at its start or above it, the rest of the gesture belongs to the
      // list. Only the next touchstart can begin another pull.
      if (!pulled) pulledFrom = null
      else if (event.cancelable) event.preventDefault()
      redraw()
    },
  },
  // More than 120 pixels closes the summary: 120 lets it spring back, 121 does not. Resetting
  // pulled takes the inline translate and transition:none away at the redraw.
  end() {
    if (pulled > 120) toggleOrderSummary(false)
    pulled = 0
    redraw()
  },
}

// ---------------------------------------------------------------- the drawer

function orderSummary() {
  // The line object itself is the key of its cart row, so when a line is removed the rows after it
  // keep their own elements, with whatever is being typed in them.
  const { lines } = page.cart
  const sent = linesOf(sentOrders())
  return dialogBox(
    { id: 'order-summary', title: 'Comanda', close: leave, look: 'modal modal-bottom' },
    html`<section
      class="modal-box @container mx-auto flex h-[94dvh] max-h-none max-w-2xl flex-col overflow-hidden p-0"
      style=${pulled ? `translate:0 ${pulled}px;transition:none` : ''}
      @touchstart=${pull.start}
      @touchmove=${pull.move}
      @touchend=${pull.end}
    >
      ${head(lines.length + sent.length)}
      <div class="min-h-0 flex-1 overflow-y-auto overscroll-contain border-y border-base-300" data-lines>
        ${section(
          'Nuevos ítems (Sin enviar)',
          lines.length,
          repeat(lines, line => line, cartRow),
        )}
        ${section('Historial de la mesa', sent.length, sent.map(sentRow))}
        ${lines.length || sent.length ? nothing : html`<p class="py-16 text-center opacity-70">Mesa sin pedidos</p>`}
        ${earlierGuests()}
      </div>
      ${foot()}
    </section>`,
  )
}

const leave = () => toggleOrderSummary(false)

/**
 * A count of zero leaves out the heading as well as the list. When both sections are empty, the
 * drawer says that the table has no orders.
 */
const section = (words: string, count: number, rows: unknown) =>
  count
    ? html`<h3 class="sticky top-0 z-1 bg-base-200 px-3 py-1 font-sans text-xs font-semibold">${words}</h3>
        <ul class="divide-y divide-base-200">${rows}</ul>`
    : nothing

/**
 * The count is of lines, not of units: a cart line with quantity 3 adds one.
 */
const head = (count: number) => {
  const table = selectedTable()
  return html`<header class="grid grid-cols-1 gap-2 px-3 pb-3">
    <button class="mx-auto w-24 py-2" aria-hidden="true" tabindex="-1" @click=${leave}>
      <span class="mx-auto block h-1 w-10 rounded-full bg-base-300"></span>
    </button>
    <div class="flex items-center gap-2">
      <div class="min-w-0 flex-1 leading-tight">
        <h2 class="line-clamp-2 text-lg leading-tight font-bold @max-[21rem]:text-base">Comanda ${table ? tableLabel(table) : '--'}</h2>
        <small class="opacity-70">${count} ítems en total</small>
      </div>
      <div class="join" role="group" aria-label="Cómo se envía">
        ${(['PASES', 'DIRECTO'] as const).map(
          mode => html`<button
            class="btn join-item px-3 text-xs @max-[21rem]:px-2 ${page.sendMode === mode ? 'btn-neutral' : ''}"
            aria-pressed=${page.sendMode === mode}
            @click=${() => setSendMode(mode)}
          >${mode}</button>`,
        )}
      </div>
      ${iconButton('close', 'Cerrar', leave)}
    </div>
    ${releaseButton()}
  </header>`
}

function foot() {
  const { lines, sending } = page.cart
  // With 12 in the cart and 30 sent, the figure is 12 and the words are "30 ya enviado", formatted
  // as a price. With an empty cart it is what is owed: 30 of 30 reads "ya enviado", 20 of 30 reads
  // "por cobrar". The words are left out while nothing has been sent.
  const [sent, owed] = [sentTotal(), owedTotal()]
  // with nothing left to send, what the table owes is the figure that counts
  const [figure, words] = lines.length
    ? [totalOfCart(lines), `${formatPrice(sent)} ya enviado`]
    : [owed, owed === sent ? 'ya enviado' : 'por cobrar']
  return html`<footer class="grid gap-2 px-3 pt-2 pb-[calc(.75rem+env(safe-area-inset-bottom))]">
    <p class="flex items-center gap-2 leading-tight">
      <span class="flex flex-1 flex-wrap items-baseline gap-x-2">
        Total Comanda ${sent ? html`<small class="opacity-70">${words}</small>` : nothing}
      </span>
      <b class="money text-2xl">${formatPrice(figure)}</b>
    </p>
    <div data-urgente-toggle></div>
    <div class="flex gap-2 *:h-auto *:min-h-13.5">
      <button id="cobrar-mesa-btn" class="btn btn-lg px-3 text-base @max-[21rem]:text-sm ${lines.length ? '' : 'btn-success'}" @click=${openPaymentTerminalModal}>
        COBRAR MESA
      </button>
      <button
        id="enviar-comanda-final"
        class="btn btn-lg flex-1 px-2 text-base @max-[21rem]:text-sm ${lines.length ? 'btn-primary disabled:bg-primary disabled:text-primary-content' : ''}"
        ?disabled=${sending}
        @click=${enviarComanda}
      >
        ${sending ? html`<span class="loading loading-spinner"></span> ENVIANDO...` : 'ENVIAR COMANDA'}
      </button>
    </div>
  </footer>`
}
