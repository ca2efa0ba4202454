/** A line of the cart on the phone's screen. Its own diner changes it; the others see whose it is. */
import { html, nothing } from 'lit-html'
import type { OrderLine } from '../../../domain/orders/order-line.ts'
import { laterNote, optionNames } from '../../../domain/orders/readers.ts'
import { formatPrice } from '../../shared/currency.ts'
import { icon } from '../../shared/icon.ts'
import { less, more } from '../../shared/kit/step.ts'
import type { CartRow } from '../state.ts'
import { addNote, updateQty } from './edit.ts'
import { isGone, nameOf, nameOfCourse } from './names.ts'
import { linePicture } from './picture.ts'
import { amountOf, isBenefit, isOwn, ownNote, takesNote } from './rows.ts'

/**
 * Draws one row from its item_data, with the badges, set menu dishes and note that apply. Whether
 * the row is the diner's own decides the rest: an own row gets controls, whose buttons hand the
 * row to updateQty and addNote, while another's shows just its quantity. A set menu counts as sold
 * out as soon as one of its subItems is gone; a line without subItems is judged by itself.
 */
export function cartRow(row: CartRow) {
  const line = row.item_data
  const options = optionNames(line).join(', ')
  return html`<li class="py-3">
    <div class="flex items-start gap-3">
      ${linePicture(line)}
      <div class="min-w-0 flex-1">
        <p class="leading-snug font-semibold hyphens-auto wrap-anywhere" dir="auto">${nameOf(line)}</p>
        ${options ? html`<p class="text-sm wrap-anywhere opacity-75">${options}</p>` : nothing}
        ${isOwn(row) ? nothing : html`<p class="text-sm opacity-75">x${row.cantidad}</p>`}
      </div>
      <p class="text-right font-semibold whitespace-nowrap">${price(row)}</p>
    </div>
    ${(line.subItems ?? [line]).some(isGone) ? html`<span class="badge badge-error mt-2 font-semibold">Agotado</span>` : nothing}
    ${line._loyalty_free ? html`<span class="badge badge-success mt-2">🎁 Premio Club Zantivo</span>` : nothing}
    ${line.isMenuHeader ? dishes(line.subItems ?? []) : nothing} ${line.nota ? note(row) : nothing}
    ${isOwn(row) ? controls(row) : nothing}
  </li>`
}

/**
 * A prize shows its original price crossed out, not multiplied by the quantity. Other rows show
 * the amount for the whole line: 2 at 4.50 come to 9.00.
 */
const price = (row: CartRow) =>
  row.item_data._loyalty_free
    ? html`<s class="font-normal opacity-75">${formatPrice(row.item_data._original_price)}</s><br>GRATIS 🎁`
    : formatPrice(amountOf(row))

/**
 * A dish put off until later is known by its note, which must equal laterNote exactly; it gets
 * fixed words in place of a name.
 */
const dishes = (subItems: OrderLine[]) => html`
  <details class="mt-1 text-sm">
    <summary class="cursor-pointer py-2 font-medium">Ver platos del menú</summary>
    <dl class="grid gap-1 pb-1">
      ${subItems.map(
        dish => html`<div>
          <dt class="text-xs opacity-75">${nameOfCourse(dish)}</dt>
          <dd class="wrap-anywhere">${dish.nota === laterNote ? 'Por pedir más tarde...' : nameOf(dish)}</dd>
        </div>`,
      )}
    </dl>
  </details>`

/**
 * The full note is shown, but the button depends on what the diner has written. For a prize,
 * "Premio Club" alone leaves an empty ownNote and no button, while "Premio Club · sin sal" leaves
 * "sin sal", which can be edited.
 */
const note = (row: CartRow) => html`
  <p class="mt-2 flex items-center gap-2 rounded-field bg-warning/15 pl-3 text-sm">
    <span class="min-w-0 flex-1 py-2 wrap-anywhere"><b>Nota:</b> ${row.item_data.nota}</span>
    ${isOwn(row) && ownNote(row) ? html`<button class="btn btn-ghost h-11 px-3" @click=${() => addNote(row)}>Editar</button>` : nothing}
  </p>`

/**
 * Adding a note is offered only while ownNote is empty, and editing one only when it is not, so a
 * row never has both buttons. The bin takes off the row's whole quantity in one change: 3 and -3
 * give 0, which removes the line.
 */
function controls(row: CartRow) {
  const name = nameOf(row.item_data)
  // Without the steps, the bin is the one way to change a benefit's quantity. For other rows, a
  // minus at 1 removes the line as well.
  const canChange = !isBenefit(row)
  return html`<div class="mt-1 flex items-center justify-end gap-1">
    ${
      takesNote(row) && !ownNote(row)
        ? html`<button class="btn btn-ghost h-11 min-w-0 flex-1 justify-start px-0 text-left text-sm leading-tight font-medium whitespace-normal text-primary" @click=${() => addNote(row)}>
            Añadir nota especial
          </button>`
        : nothing
    }
    <button class="btn btn-ghost btn-square size-11" aria-label="Quitar ${name}" @click=${() => updateQty(row, -row.cantidad)}>
      ${icon('delete', 'text-xl text-error')}
    </button>
    ${
      canChange
        ? html`${less({ words: `Menos ${name}`, take: () => updateQty(row, -1), look: 'size-11' })}
            <output class="min-w-6 text-center text-lg font-bold">${row.cantidad}</output>
            ${more({ words: `Más ${name}`, take: () => updateQty(row, 1), look: 'size-11' })}`
        : nothing
    }
  </div>`
}
