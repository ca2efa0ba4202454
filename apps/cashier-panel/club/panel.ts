/** The club in the panel of a table: who is its member, what there is for that person, and a menu that is free now. */
import { html, nothing } from 'lit-html'
import { hasMenuOf } from '../../../domain/club.ts'
import { billLines } from '../../../domain/orders/bill-lines.ts'
import { formatPrice } from '../../shared/currency.ts'
import { redraw } from '../../shared/draw.ts'
import { icon, iconButton } from '../../shared/icon.ts'
import { confirmDelete, isBusy, openDialog } from '../../shared/kit/index.ts'
import { mostrarNotificacion } from '../notice.ts'
import { visit } from '../table/bill.ts'
import { openClubCashbackModal } from './cashback.ts'
import { fullCardsHere, link, memberHere, menuOf, nameOf, priceOf, seatingHere } from './member.ts'
import { openClubFreeMenuModal, openClubPrizesModal, takeFreeMenu } from './prizes.ts'
import { openMesaClubModal } from './search.ts'

/** In the panel's head. On a narrow till its colour alone says that there is a member. */
export function clubBadge() {
  const member = memberHere()
  // Also drawn while the table's member is still being read, since memberHere() gives null until
  // then.
  if (!member) return iconButton('loyalty', '+ Cliente Club', openMesaClubModal, 'h-14 w-11 xl:w-14')
  return html`<button
    class="btn h-14 flex-nowrap gap-1 border-0 bg-secondary/10 px-3 text-secondary xl:px-2"
    aria-label="Club: ${nameOf(member)}, ${member.puntos} pts"
    @click=${openMember}
  >
    ${icon('loyalty')}
    <span class="hidden max-w-14 text-left text-xs leading-tight xl:block">
      <span class="block truncate">${nameOf(member).split(' ')[0]}</span><span class="money">${member.puntos} pts</span>
    </span>
  </button>`
}

/**
 * One list for the row beside the payments and for the member's dialog, so an entry added here
 * appears in both; the row leaves out the sign. Each of these functions checks for itself that
 * there is a member.
 */
const benefits: [sign: string, words: string, open: () => unknown][] = [
  ['savings', 'Cashback', openClubCashbackModal],
  ['featured_seasonal_and_gifts', 'Premios', openClubPrizesModal],
  ['lunch_dining', 'Menú gratis', openClubFreeMenuModal],
]

/** Beside the ways of paying: what the member can use on this bill. */
export function clubRow() {
  // Read afresh at each draw, so the row follows a member who is linked, changed or removed, and
  // shows the points and cashback of the last read.
  const member = memberHere()
  const button = 'btn h-11 px-2 text-xs'
  return html`<div class="flex items-center gap-1 text-sm" role="group" aria-label="Cliente del Club">
    ${
      member
        ? html`<button class="min-h-11 min-w-0 flex-1 text-left leading-tight" @click=${openMember}>
              <b class="block truncate">${nameOf(member)}</b>
              <span class="money block truncate text-xs text-secondary">${member.puntos} pts · ${formatPrice(member.saldo_cashback)}</span>
            </button>
            ${benefits.map(([, words, open]) => html`<button class=${button} @click=${open}>${words}</button>`)}`
        : html`<p class="min-w-0 flex-1 opacity-75">Sin cliente del Club</p>
            <button class=${button} @click=${openMesaClubModal}>Asociar</button>`
    }
  </div>`
}

/**
 * The buttons in here close this dialog before they open the next one, so that the two do not
 * stack. "Quitar" hands its `close` to unlinkMesaClub instead, and the dialog goes only once the
 * member is really off the table.
 */
const openMember = () =>
  openDialog(close => {
    // Looked up inside the callback, not before it: the member may be unlinked or changed while
    // the dialog is open, and the body then falls back to "Sin cliente del Club".
    const member = memberHere()
    return {
      title: 'Cliente del Club',
      close,
      body: member
        ? html`
            <p class="text-2xl font-bold wrap-break-word">${nameOf(member)}</p>
            <p class="opacity-75">${[member.telefono, member.email].filter(Boolean).join(' • ')}</p>
            <p class="money flex flex-wrap gap-x-6 py-4 text-xl text-secondary">
              <span>${member.puntos} pts</span><span>${formatPrice(member.saldo_cashback)} cashback</span>
            </p>
            <div class="flex gap-2 pb-2">
              ${benefits.map(
                ([sign, words, open]) =>
                  html`<button class="btn h-20 flex-1 flex-col text-base" @click=${() => {
                    close()
                    open()
                  }}>${icon(sign)} ${words}</button>`,
              )}
            </div>`
        : html`<p>Sin cliente del Club</p>`,
      actions: html`
        <button class="btn btn-ghost btn-lg" @click=${() => unlinkMesaClub(close)}>Quitar</button>
        <button class="btn btn-ghost btn-lg" @click=${() => {
          close()
          openMesaClubModal()
        }}>Cambiar</button>`,
    }
  })

/**
 * `done` runs only after a successful unlinking; a cancelled question or a fault leaves the
 * caller's dialog as it was.
 */
export async function unlinkMesaClub(done: () => void = () => {}) {
  // Taken before the question is asked. If other guests have sat down by the time the cashier
  // confirms, link() sees a different seating and leaves their member alone.
  const seating = seatingHere()
  if (!(await confirmDelete('¿Quitar el cliente del Club de esta mesa?', '👤', 'Quitar'))) return
  // link() answers null when it worked and otherwise the reason, which goes straight into the
  // notice. A change that was not made also counts as success if the table has no member by then.
  const fault = await link(null, seating)
  if (fault) mostrarNotificacion(`Error al quitar el cliente: ${fault}`, 'error')
  else done()
}

// ---------------------------------------------------------------- a menu that is free now

/** The guests for whom the cashier has put the offers away. */
let putAway: string | null = null

/**
 * Works out the offers anew at each draw. There are none without a bill, nor for the seating whose
 * banner was put away.
 */
function offers() {
  const bill = visit?.bill
  if (!bill || putAway === bill.sesion_id) return []
  const lines = billLines(bill.comandas)
  // The cards from fullCardsHere() are full already, as only those are read from the database.
  // What is left to check is that the card belongs to a menu and that this menu is on the bill, so
  // a full card alone brings up no banner.
  return fullCardsHere().filter(card => card.menu_id && hasMenuOf(lines, card, card.menus?.nombre))
}

/**
 * Its buttons are disabled while any club benefit is being spent, from here or from a dialog,
 * because they share the name 'club benefit'. After spending, the bill and the cards are read
 * again, and offers() decides from the new data.
 */
export function freeMenuBanner() {
  const cards = offers()
  if (!cards.length) return nothing
  return html`<div class="flex items-start bg-secondary/10 pl-4" role="status">
    <ul class="min-w-0 flex-1 py-1">
      ${cards.map(
        card => html`<li class="flex min-h-14 items-center gap-3">
          <span class="text-2xl" aria-hidden="true">🎁</span>
          <p class="min-w-0 flex-1 leading-tight">
            <b>¡Tarjeta llena!</b>
            <span class="block wrap-break-word">${menuOf(card)} GRATIS (${formatPrice(priceOf(card))})</span>
          </p>
          <button class="btn btn-secondary h-12" ?disabled=${isBusy('club benefit')} @click=${() => takeFreeMenu(card)}>APLICAR</button>
        </li>`,
      )}
    </ul>
    ${iconButton('close', 'Ahora no', _hideAutoFreeMenuBanner, 'size-14')}
  </div>`
}

export function _hideAutoFreeMenuBanner() {
  // Remembers the seating and not the table, so the next guests at the same table get their own
  // offers. It is one value in memory: the latest seating put away replaces the one before.
  putAway = visit?.bill?.sesion_id ?? null
  redraw()
}
