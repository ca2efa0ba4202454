/** The lines of the bill. A tap picks a unit, one on the count all of them; the sign at the end opens what else can be done. */
import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { nameWithOptions } from '../../../domain/orders/readers.ts'
import { formatPrice } from '../../shared/currency.ts'
import { icon } from '../../shared/icon.ts'
import { openDialog } from '../../shared/kit/index.ts'
import { _toggleItemUrgente, deleteFromSummary, inviteItem } from './line-changes.ts'
import { lockedItems } from './locked-lines.ts'
import { billRows, offered, pick, pickedOf, toggleItemSelection } from './picks.ts'
import { type BillRow, isOpen } from './rows.ts'

/**
 * Draws the rows of the bill, open ones as buttons that pick units and closed ones mainly for
 * reading, and offers further actions in a dialog. Nothing is stored here: rows, picked counts and
 * colleagues' locks are read anew at each drawing. Picking works with the row's index in the
 * present list, while the actions in line-changes get an order id and a position. The key lets
 * lit-html keep a row's elements with that row when others come or go, so index and key must not
 * be exchanged.
 */
export const lineList = (isDivided: boolean) => html`
  <ul class="divide-y divide-base-300">
    ${repeat(
      billRows(),
      row => row.key,
      (row, index) => (isOpen(row) ? openRow(row, index, isDivided) : closedRow(row)),
    )}
  </ul>`

/**
 * The strict comparison means that a line without seen, or without the mark, is no gift.
 */
const isGift = ({ line }: BillRow) => line.seen?.line.es_regalo === true

// ---------------------------------------------------------------- what is still to be paid

function openRow(row: BillRow, index: number, isDivided: boolean) {
  const { line, units } = row
  // This number also decides what count shows: 1 picked of a single unit is a check, 2 of 3 is
  // 2/3, and with none picked it is units.length times line.units. Three units of 0.1 read 0.3
  // there, because toFixed(3) removes the rounding noise of the multiplication.
  const picked = pickedOf(row)
  // With several units the count is a button of its own beside the name, because buttons cannot be
  // nested and the two taps do different things. With one unit it is merely drawn inside the large
  // button.
  const several = units.length > 1
  // A row can stand for several places in the bill, and locks are kept by place. The first name
  // found is shown, so of two colleagues on the same row only one appears.
  const colleague = row.places.map(place => lockedItems[place]).find(Boolean)
  // The most that a tap on the count picks: with 3 free and 2 picked it goes to 3, and with 3
  // picked it goes back to 0. At 0 the large button is marked as disabled for screen readers but
  // still receives the tap.
  const free = offered(row).length
  return html`<li class="flex items-stretch ${picked ? 'bg-primary/10' : ''} ${isDivided ? 'opacity-70' : ''}">
    ${
      several
        ? html`<button
            class="flex w-16 shrink-0 items-center pl-4"
            aria-label="Todas las unidades: ${line.name}"
            data-every-tap
            @click=${() => pick(index, picked === free ? 0 : free)}
          >${count(row, picked)}</button>`
        : nothing
    }
    <button
      class="flex min-h-14 min-w-0 flex-1 items-center py-1.5 text-left"
      aria-pressed=${picked > 0}
      aria-disabled=${!free}
      data-every-tap
      @click=${() => toggleItemSelection(index)}
    >
      ${several ? nothing : html`<span class="flex w-16 shrink-0 pl-4">${count(row, picked)}</span>`}
      <span class="min-w-0 flex-1 pr-3 leading-tight">
        <span class="line-clamp-2 text-lg leading-tight wrap-break-word">${line.name}</span>
        ${details(row)}
        ${colleague ? html`<span class="badge badge-warning badge-sm max-w-full">${icon('lock', 'text-xs')} <span class="truncate">Seleccionando: ${colleague}</span></span>` : nothing}
      </span>
      <span class="money text-lg ${isGift(row) ? 'text-success' : ''}">${formatPrice(row.amount)}</span>
    </button>
    ${
      picked && several
        ? html`<button class="btn btn-ghost h-auto w-12 px-0 text-2xl" aria-label="Una unidad menos: ${line.name}" data-every-tap @click=${() => pick(index, picked - 1)}>−</button>`
        : html`<button class="btn btn-ghost h-auto w-12 px-0 opacity-60" aria-label="Más opciones: ${line.name}" @click=${() => openOptions(row)}>${icon('more_vert')}</button>`
    }
  </li>`
}

/** How many there are; of picked ones, how many of them. A tap on it takes them all. */
const count = ({ line, units }: BillRow, picked: number) => html`
  <span class="money flex h-9 w-10 items-center justify-center rounded-full text-sm ${picked ? 'bg-primary text-primary-content' : 'bg-base-200 text-base!'}">
    ${picked === 1 && units.length === 1 ? icon('check') : picked ? `${picked}/${units.length}` : Number((units.length * line.units).toFixed(3))}
  </span>`

function details(row: BillRow) {
  const { line, units, options, note } = row
  // Absent facts end up as false or an empty value, and the filter takes them out so that join
  // leaves no stray dots. A set menu shows neither options nor note here. A single dish without
  // either gives an empty list, and then no element is drawn.
  const facts = [
    units.length > 1 && `${formatPrice(line.amount)} / ud.`,
    ...(line.kind === 'menu' ? [] : options),
    line.kind !== 'menu' && note,
  ].filter(Boolean)
  return html`
    ${line.dishes.length ? html`<small class="block text-sm opacity-75">${line.dishes.map(dish => html`<span class="block">· ${dish}</span>`)}</small>` : nothing}
    ${facts.length ? html`<small class="block text-sm opacity-75">${facts.join(' · ')}</small>` : nothing}
    ${line.urgent ? html`<span class="badge badge-error badge-sm motion-safe:animate-pulse">SALE YA</span>` : nothing}
    ${isGift(row) ? html`<span class="badge badge-sm badge-soft badge-success">INVITACIÓN</span>` : nothing}`
}

// ---------------------------------------------------------------- what is only to be read

function closedRow({ line, units, amount }: BillRow) {
  // A closed row is drawn either as a discount or as paid: whatever is not of the kind 'discount'
  // gets the check and the word PAGADO.
  const isDiscount = line.kind === 'discount'
  // Set only for an unpaid Club discount, the one closed row that can be removed. It holds the
  // seen line because deleteFromSummary needs its position.
  const benefit = !line.paid && line.seen?.line.es_club_discount ? line.seen : null
  // The widths match those of an open row, so names and prices keep their columns. On the left,
  // padding 4, sign 10 and gap 2 make the 16 of the count. On the right, padding 12, or the delete
  // button's 10 with a gap of 2, equals the options button.
  return html`<li class="flex min-h-14 items-center gap-2 py-1.5 pl-4 ${benefit ? '' : 'pr-12'}">
    <span class="flex h-9 w-10 shrink-0 items-center justify-center ${isDiscount ? 'text-secondary' : 'text-success'}">
      ${icon(isDiscount ? 'loyalty' : 'check_circle')}
    </span>
    <span class="min-w-0 flex-1 leading-tight">
      <span class="line-clamp-2 wrap-break-word ${line.paid ? 'line-through opacity-75' : ''}">
        ${units.length > 1 ? `${units.length} × ` : ''}${nameWithOptions(line)}
      </span>
      <small class="mt-0.5 flex flex-wrap items-center gap-2 text-xs">
        <span class="badge badge-sm badge-soft ${isDiscount ? 'badge-secondary' : 'badge-success'}">
          ${isDiscount ? 'PREMIO' : 'PAGADO'}
        </span>
        <span class="opacity-75">${isDiscount ? 'VALOR PROMOCIONAL' : line.method ? `MÉTODO: ${line.method}` : ''}</span>
      </small>
    </span>
    <span class="money ${line.paid ? 'opacity-75' : ''}">${formatPrice(amount)}</span>
    ${
      benefit
        ? html`<button
            class="btn btn-ghost h-12 w-10 px-0 opacity-60"
            aria-label="Quitar: ${line.name}"
            @click=${() => deleteFromSummary(line.orderIds[0], benefit.position)}
          >${icon('delete')}</button>`
        : nothing
    }
  </li>`
}

// ---------------------------------------------------------------- what else can be done with a line

/** Stays true while the dialog is open: a colleague may change the bill meanwhile. */
const openOptions = ({ key, line: { name } }: BillRow) =>
  openDialog(close => {
    // Looked up by key and not by index, because a changed bill can move the row to another place.
    // Once it is gone a sentence replaces the buttons, so no action can start from it.
    const row = billRows().find(other => other.key === key)
    return {
      title: name,
      size: 'small',
      close,
      body: row ? options(row, close) : html`<p class="pb-5">Ya no está en la cuenta.</p>`,
    }
  })

function options(row: BillRow, close: () => void) {
  // An action gets one order and one position, those of row.line, even when the row stands for
  // several units.
  const { seen, orderIds, urgent } = row.line
  // The dialog closes before the action starts, since inviting and deleting open a question of
  // their own. For a line without seen the tap only closes the dialog.
  const option = (
    sign: string,
    words: string,
    use: (order: string, position: number) => unknown,
    hint = '',
  ) => html`
    <button
      class="btn btn-xl h-auto min-h-16 justify-start gap-4 py-2 text-left"
      @click=${() => {
        close()
        if (seen) use(orderIds[0], seen.position)
      }}
    >
      ${icon(sign)}<span>${words}${hint ? html`<small class="block text-sm font-normal opacity-75">${hint}</small>` : nothing}</span>
    </button>`
  // Both Sale Ya buttons call the same toggle, which is not told a direction; only the words
  // follow the urgent flag. A line that is already a gift is not offered as one again.
  return html`<div class="grid gap-3 pb-5">
    ${
      urgent
        ? option('bolt', 'Quitar Sale Ya', _toggleItemUrgente)
        : option('bolt', 'Sale Ya', _toggleItemUrgente, 'Promociona este item arriba en el KDS')
    }
    ${isGift(row) ? nothing : option('redeem', 'Invitar Producto', inviteItem)}
    ${option('delete', 'Borrar Producto', deleteFromSummary)}
  </div>`
}
