/** Thanks whoever has paid: with what it earned in the club, the ticket, and the way to an invoice. */
import { html, nothing } from 'lit-html'
import type { Farewell } from '../../../domain/diners.ts'
import { quantityOf } from '../../../domain/orders/prices.ts'
import type { StillToCome, TableBill } from '../../../domain/orders/table-bill.ts'
import { formatPrice } from '../../shared/currency.ts'
import { smallBelow } from '../../shared/dining-room/named-dishes.ts'
import { icon } from '../../shared/icon.ts'
import { busyLabel, once } from '../../shared/kit/busy.ts'
import { showToast } from '../../shared/toast.ts'
import { wantedOf } from '../cart/names.ts'
import { chooseDessert, waitingDesserts } from '../set-menus/index.ts'
import { page } from '../state.ts'
import { show } from '../visit.ts'
import { ended } from './farewell.ts'

/**
 * Draws from `ended.farewell`, which `say` fills before it switches to this screen; until then
 * there is nothing to draw. An `estado` means that the visit is over: thanks, dishes still to come
 * and the way out. Without one, only a part is paid and the guest can go back to the menu.
 */
export function paidScreen() {
  const { farewell } = ended
  if (!farewell) return nothing
  return html`<div id="payment-success" class="waiting mx-auto w-full max-w-md grid-cols-1 justify-items-stretch">
    <p class="mx-auto grid size-20 place-items-center rounded-full bg-success/15">${icon('check_circle', 'text-6xl text-success')}</p>
    ${farewell.estado ? thanks : partPaid()} ${farewell.estado ? stillToCome(farewell) : nothing} ${earned(farewell)}
    <div class="grid gap-3">${tickets(farewell)}</div>
    ${
      farewell.estado
        ? html`<button class="btn btn-ghost btn-lg" @click=${leave}>Salir del Menú</button>`
        : html`<button class="btn btn-ghost btn-lg" @click=${() => show('open')}>Volver a la carta</button>`
    }
  </div>`
}

const thanks = html`<div class="grid gap-2">
  <h1 class="text-2xl font-bold">Cuenta Pagada. ¡Gracias por visitarnos!</h1>
  <p>Tu mesa ha sido liquidada con éxito.</p>
</div>`

/** The others are still to pay. */
function partPaid() {
  // No bill counts as nothing due. Dishes still to come are listed here only when nothing is left
  // to pay.
  const due = page.now.cuenta?.pendiente ?? 0
  return html`<div class="grid gap-2">
    <h1 class="text-2xl font-bold">Pago recibido. ¡Gracias!</h1>
    <p>${due ? `En la mesa quedan ${formatPrice(due)} por pagar.` : 'En la mesa no queda nada por pagar.'}</p>
    ${due ? nothing : stillToCome(page.now.cuenta, 'La mesa sigue siendo vuestra. Falta por llegar:')}
  </div>`
}

/**
 * Typed over every value of `que`, so a new state without words here does not compile.
 */
const standing: Record<StillToCome['que'], string> = {
  en_espera: 'saldrá después',
  postre: 'por elegir',
  sin_enviar: 'sin enviar',
  en_cocina: 'en cocina',
  en_pase: 'ya sale',
}

/** Paid dishes still come, whoever sits at the table by then. */
function stillToCome(
  of: Pick<TableBill, 'por_llegar'> | null,
  heading = 'Ya está pagado. Falta por llegar:',
) {
  // Without a bill, or with an empty list, the whole section is left out.
  const open = of?.por_llegar ?? []
  if (!open.length) return nothing
  // The diner is taken from the farewell, because `page.now.yo` can be empty once the visit has
  // ended. The button for choosing appears only if this finds desserts.
  const desserts = waitingDesserts(open, ended.farewell?.yo)
  return html`<section class="rounded-box bg-base-100 p-4 text-left" aria-label="Falta por llegar">
    <h2 class="font-bold">${heading}</h2>
    <ul>
      ${open.map(
        ({ que, linea }) =>
          html`<li class="wrap-anywhere">${quantityOf(linea)}x ${que === 'postre' ? 'Postre' : linea.nombre} <span class="opacity-75">(${standing[que]})</span>${smallBelow(wantedOf(linea))}</li>`,
      )}
    </ul>
    ${
      desserts.length
        ? html`<button class="btn btn-lg mt-3 w-full text-base" @click=${() => chooseDessert(desserts)}>${icon('icecream')}Elegir el postre</button>`
        : nothing
    }
  </section>`
}

function earned({ ganado: won, por_ganar }: Farewell) {
  // Nothing earned yet: the note about later points appears only if `por_ganar` says that some
  // will come.
  if (!won)
    return por_ganar
      ? html`<p class="rounded-box bg-base-100 p-4">⭐ Tus puntos llegarán cuando se pague el resto de la cuenta.</p>`
      : nothing
  // The higher of the club's goal and the points from which a prize starts. A goal that is missing
  // or 0 counts as 100. Without `premio_desde` the result is Infinity, so no prize is announced.
  // With a goal of 100 and a prize from 150, it is 150.
  const goal = Math.max(page.clubRules?.puntos_meta || 100, won.premio_desde ?? Infinity)
  // True only for the payment that crosses the goal. With a goal of 150, a total of 160 of which
  // 20 are new was 140 before, so it is announced; a total of 180 with 20 new was 160 already, so
  // it is not.
  const isReached = won.total_puntos >= goal && won.total_puntos - won.puntos < goal
  return html`<section class="grid gap-1 rounded-box bg-base-100 p-4" aria-label="Club">
    <p class="text-2xl font-bold text-primary">+${won.puntos} PUNTOS</p>
    <p>Cashback ganado: <b>+${formatPrice(won.cashback)}</b></p>
    <p>Total puntos: ${won.total_puntos}</p>
    ${isReached ? html`<p class="font-semibold">🎉 ¡HAS DESBLOQUEADO UN PREMIO!<br>Canjéalo en tu próxima visita.</p>` : nothing}
  </section>`
}

/** The own ones; who has paid nothing with this phone gets those of the till. */
function tickets({ tickets, vendedor }: Farewell) {
  const own = tickets.filter(({ mio }) => mio)
  // Falls back to the full list only when not one ticket is marked `mio`; own tickets and those of
  // others are never mixed.
  const offered = own.length ? own : tickets
  return offered.map(ticket => {
    // The ticket object itself is the key of `once`, and `busyLabel` below must get the same
    // object: so only the pressed ticket shows that it is being prepared, while the others stay
    // usable.
    const download = () =>
      once(ticket, async () => {
        // The import stands inside the try as well, so a failed load of the PDF code ends in the
        // same message as a failed drawing.
        try {
          const { downloadTicket } = await import('../../shared/ticket-pdf.ts')
          await downloadTicket(ticket, vendedor, page.restaurant?.zona_horaria)
        } catch (error) {
          console.error('El ticket no se ha podido hacer:', error)
          showToast('El ticket no se ha podido descargar. Revisa tu conexión y vuelve a intentarlo.', 'error')
        }
      })
    // The amount is written above the buttons only when there are several tickets to tell apart.
    // The invoice button needs the seller's tax number, `nif`; without it no invoice is offered.
    return html`
      ${offered.length > 1 ? html`<p class="text-left font-medium">Ticket de ${formatPrice(ticket.importe)}</p>` : nothing}
      <button class="btn btn-primary btn-lg" @click=${download}>
        ${busyLabel(ticket, html`${icon('download')}Descargar Ticket`, 'Preparando...')}
      </button>
      ${vendedor.datos_fiscales.nif ? invoiceButton(ticket) : nothing}`
  })
}

const toInvoice = html`${icon('receipt_long')}Solicitar Factura`

/** The invoice is for who has paid: at the till, that is who has the receipt. */
const invoiceButton = ({ factura }: Farewell['tickets'][number]) =>
  factura
    ? html`<a class="btn btn-soft btn-primary btn-lg" href="../factura/?id=${factura}" target="_blank">${toInvoice}</a>`
    : html`<button
        class="btn btn-soft btn-primary btn-lg"
        @click=${() => showToast('Pide la factura con el código QR de tu ticket de caja.', 'info', 6000)}
      >${toInvoice}</button>`

/** To the page without a table: the next visit begins with its code. */
const leave = () => location.replace(location.pathname)
