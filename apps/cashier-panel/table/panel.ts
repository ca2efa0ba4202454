/** The panel of the open table: its bill, what can be done with it, and the ways of paying. */
import { html, nothing } from 'lit-html'
import { openDishesOf, stillToCome } from '../../../domain/orders/still-to-come.ts'
import type { TableBill } from '../../../domain/orders/table-bill.ts'
import { tableLabel } from '../../../domain/tables.ts'
import { dinersAt } from '../../shared/dining-room/diners.ts'
import { isStillBrought, orders, ordersOfEarlierGuests, tables } from '../../shared/dining-room/live.ts'
import { dishList } from '../../shared/dining-room/named-dishes.ts'
import type { Table } from '../../shared/dining-room/records.ts'
import { icon, iconButton } from '../../shared/icon.ts'
import { moreFollows } from '../../shared/more-follows.ts'
import { clubBadge, clubRow, freeMenuBanner } from '../club/panel.ts'
import { cancelarComanda, liberarMesa } from '../floor/free-table.ts'
import { openChangeTableModal } from '../floor/move-table.ts'
import { reenviarComandaActual } from '../printing/resend.ts'
import { openQuickAddMenu } from '../quick-add/open.ts'
import { selectedTable } from '../table-at-hand.ts'
import { readBillAgain, type Visit, visit } from './bill.ts'
import { editCashierMesaPax } from './diners.ts'
import { handDown } from './hand.ts'
import { lineList } from './lines.ts'
import { closeTableOverlay, selectMesa } from './open.ts'
import { paidTicketsButton } from './paid-tickets.ts'
import { figures, payButtons } from './pay.ts'
import { printProforma } from './pro-forma.ts'
import { sharedCartNotice } from './shared-cart.ts'
import { strip } from './strip.ts'

/**
 * Draws the side panel from the selected table and the current visit, and nothing when either is
 * missing. The middle shows the lines of a bill with orders, a sentence when there are none, or a
 * skeleton while an occupied table has no bill yet. Notices about a failed reading, departed
 * guests and dishes still owed to earlier ones stand between that scrolling area and the payment
 * area. The parts keep no state of their own: they read the visit and the live tables and orders
 * at each drawing, and taps go to handlers from other modules.
 */
export function tablePanel() {
  const table = selectedTable()
  if (!table || !visit) return nothing
  // An isCurrent of false only sets aria-busy: the lines already read stay on view meanwhile.
  const { bill, isCurrent } = visit
  // The state alone does not decide: a table marked 'libre' whose bill still holds orders keeps
  // its payment buttons and footer. While the bill is null such a table counts as free, and so
  // shows no skeleton.
  const isFree = table.estado === 'libre' && !bill?.comandas.length
  // what comes and goes stands below the lines, which keep their place
  return html`<aside
    class="flex h-full min-h-0 flex-col border-base-300 bg-base-100 max-lg:min-w-0 max-lg:flex-1 max-md:overflow-y-auto max-md:pb-[env(safe-area-inset-bottom)] lg:w-104 lg:shrink-0 lg:border-l xl:w-120"
    aria-label="Mesa ${tableLabel(table)}"
    @pointerdown=${handDown}
  >
    ${head(table, isFree)} ${freeMenuBanner()}
    <div class="min-h-0 flex-1 overflow-y-auto border-y max-md:min-h-36 border-base-300" role="region" aria-label="Resumen de Cuenta" aria-busy=${!isCurrent}>
      ${bill?.comandas.length ? lineList(bill.division !== null) : bill || isFree ? noOrders(bill) : skeleton}
      ${paidTicketsButton(table)}
    </div>
    ${failure(visit)} ${departure(visit)} ${paidBefore(table)} ${sharedCartNotice()}
    <div class="grid grid-cols-1 gap-2 px-4 pt-2 pb-3">
      ${isFree ? nothing : [strip(closeTableOverlay), clubRow()]} ${figures(isFree)} ${isFree ? addFirst : payButtons()}
    </div>
    ${isFree ? nothing : foot()}
  </aside>`
}

/**
 * Built once when the module loads, which works because nothing in it depends on the table.
 */
const addFirst = html`
  <button class="btn btn-primary btn-xl" @click=${() => openQuickAddMenu()}>${icon('add')} Añadir productos</button>`

/** On a narrow screen they leave the table's name its place. */
const headButton = 'h-14 w-11 xl:w-14'

/** A tap on the table's name changes the number of its diners. */
function head(table: Table, isFree: boolean) {
  // The two counts have different sources and may differ: this one comes from dinersAt, the one
  // below from the bill. A 0 here reads 'Sin comensales'.
  const diners = dinersAt(table)
  // Is 0 until the bill has been read, and at 0 the phone sign is left out.
  const joined = visit?.bill?.comensales ?? 0
  // The diners button covers the whole name area through its absolute after layer, which is sized
  // by the nearest positioned ancestor, the relative box around the heading. Giving the button a
  // position of its own would shrink the tappable area to the button. A free table has no such
  // button, so its name does not react.
  return html`<header class="flex min-h-17 items-center gap-1 py-1.5 pr-2 pl-4 max-sm:pr-1">
    <div class="relative min-w-0 flex-1">
      <h2 class="line-clamp-2 text-2xl leading-tight font-bold wrap-break-word">Mesa ${tableLabel(table)}</h2>
      ${
        isFree
          ? html`<p class="text-sm text-success">Libre</p>`
          : html`<p class="flex flex-wrap items-center gap-x-3 text-sm">
              <button class="-my-3 flex min-h-11 items-center gap-1 text-left whitespace-nowrap after:absolute after:-inset-y-2 after:inset-x-0" @click=${editCashierMesaPax}>
                ${diners === 1 ? '1 comensal' : `${diners || 'Sin'} comensales`} ${icon('edit', 'text-xs opacity-60')}
              </button>
              ${joined ? html`<span class="flex items-center gap-0.5 opacity-75">${icon('smartphone', 'text-xs')} ${joined} ${joined === 1 ? 'Usuario' : 'Usuarios'}</span>` : nothing}
            </p>`
      }
    </div>
    ${
      isFree
        ? nothing
        : html`${clubBadge()} ${iconButton('print', 'Imprimir Ticket', printProforma, headButton)}
            <button class="btn h-14 px-3 max-sm:flex-col max-sm:gap-0 max-sm:px-2 max-sm:text-xs xl:px-4" aria-label="Añadir productos" title="Añadir productos" @click=${openQuickAddMenu}>
              ${icon('add')} Añadir
            </button>`
    }
    ${iconButton('close', 'VOLVER', closeTableOverlay, headButton)}
  </header>`
}

// ---------------------------------------------------------------- the bill, or what there is instead

const failure = ({ fault }: Visit) =>
  fault
    ? html`<div class="flex items-center gap-3 bg-error/10 py-2 pr-2 pl-4" role="alert">
        <p class="flex-1">Error de red: ${fault}</p>
        <button class="btn h-12" @click=${readBillAgain}>Reintentar</button>
      </div>`
    : nothing

function noOrders(bill: TableBill | null) {
  // The dishes are worked out only for a bill with esperan set. Otherwise, as for a free table
  // without a bill, the list is empty and the plain sentence is shown.
  const awaited = bill?.esperan ? stillToCome(bill) : []
  return html`
    <p class="flex min-h-[calc(100%-3rem)] flex-col items-center justify-center gap-2 p-6 text-center opacity-75">
      ${icon('receipt_long', 'text-4xl')}
      ${awaited.length ? html`<span>Todo pagado. Falta por servir: ${dishList(awaited)}</span>` : 'Mesa sin comandas activas'}
    </p>`
}

/**
 * The grey bars say nothing to a screen reader, so the status role and its label carry the
 * message.
 */
const skeleton = html`
  <div role="status" aria-label="Cargando pedido...">
    ${[60, 45, 70, 50].map(
      width => html`<div class="flex h-14 items-center gap-3 px-4">
        <span class="skeleton size-9 rounded-full"></span>
        <span class="skeleton h-5" style="width: ${width}%"></span>
      </div>`,
    )}
  </div>`

/** The guests whose bill the cashier was looking at are no longer at the table. */
function departure({ left, bill, tableId }: Visit) {
  // Everything below relies on left, which holds the orders of the guests who have gone, whereas
  // bill may already be that of the next ones.
  if (!left) return nothing
  // Follows the guests by their orders: each id is looked up among the live orders, and the
  // mesa_id found there among the tables. The first table that is not the panel's own is taken, so
  // orders spread over two other tables lead to one of them.
  const table = left.comandas
    .map(({ id }) => tables.get(orders.get(id)?.mesa_id ?? null))
    .find(other => other && other.id !== tableId)
  // The order of the cases matters. A table found above wins even if new guests sit here already;
  // only without one does sesion_id tell new guests from an empty table. With the orders now at
  // table 7 the cashier reads 'mesa 7' and gets a button that opens it.
  const words = table
    ? `Los clientes están ahora en la mesa ${tableLabel(table)}`
    : bill?.sesion_id
      ? 'Los clientes se han ido: hay otros en la mesa'
      : 'La mesa ha quedado libre'
  return html`<div class="flex items-center gap-3 bg-info/15 py-2 pr-2 pl-4" role="status">
    ${icon('info')}<p class="min-h-6 flex-1">${words}</p>
    ${table ? html`<button class="btn h-12" @click=${() => selectMesa(table.id)}>Ver mesa ${tableLabel(table)}</button>` : nothing}
  </div>`
}

/** Somebody may ask for it here, though the table is free or has other guests. */
function paidBefore(table: Table) {
  // The open dishes are wrapped as por_llegar because stillToCome takes them from that field, as
  // it does from a whole bill in noOrders. An empty result draws no section.
  const dishes = stillToCome({ por_llegar: openDishesOf(ordersOfEarlierGuests(table), isStillBrought) })
  return dishes.length
    ? html`<section class="max-h-32 shrink-0 overflow-y-auto bg-info/15 px-4 py-2 leading-tight" role="status">
        <p class="flex items-start gap-3">
          ${icon('room_service')}<span class="min-w-0 flex-1 wrap-anywhere">De la cuenta anterior, ya pagada, falta por servir: ${dishList(dishes)}</span>
        </p>
        ${moreFollows('-bottom-2 -mx-4')}
      </section>`
    : nothing
}

// ---------------------------------------------------------------- what is done more rarely

function foot() {
  // Without a hint the title attribute is left out altogether; passing undefined to lit-html would
  // leave an empty one.
  const action = (sign: string, words: string, use: () => unknown, hint?: string) => html`
    <button class="btn btn-ghost h-14 flex-1 flex-col flex-nowrap gap-0 px-1 text-xs leading-tight font-medium" title=${hint ?? nothing} @click=${use}>
      ${icon(sign)} ${words}
    </button>`
  // The div marked data-urgente-toggle gets no content from this template. Its child selectors
  // give whatever is placed inside the size and type of the neighbouring buttons, and the ghost
  // look as well unless the child has the class btn-error.
  return html`<footer class="flex border-t border-base-300 px-2">
    ${action('move_up', 'Cambiar de Mesa', openChangeTableModal)}
    ${action('print', 'Reenviar', reenviarComandaActual)}
    <div class="flex-1 *:h-14 *:w-full *:flex-col *:gap-0 *:px-1 *:text-xs *:font-medium [&>:not(.btn-error)]:btn-ghost" data-urgente-toggle="compact"></div>
    ${action('event_available', 'Liberar', liberarMesa, 'Liberar mesa (sin cobrar)')}
    ${action('delete_forever', 'CANCELAR COMANDA', cancelarComanda)}
  </footer>`
}
