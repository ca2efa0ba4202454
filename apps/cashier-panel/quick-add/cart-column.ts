/** The cart beside the products: its lines by course, what they come to, and the button that sends them. */
import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { formatPrice } from '../../shared/currency.ts'
import {
  type CartLine,
  isProduct,
  type MenuLine,
  nameOf,
  totalOfCart,
  unitsIn,
} from '../../shared/dining-room/cart-lines.ts'
import { iconButton } from '../../shared/icon.ts'
import { less, more } from '../../shared/kit/index.ts'
import { cart } from './cart.ts'
import {
  canBeMore,
  openQuickAddNoteModal,
  quickAddRowQty,
  removeQuickAddItem,
  setCashierCourse,
  setQuickAddItemPase,
} from './lines.ts'
import { backToMenu, ofOrder } from './turns.ts'

/**
 * Reads the cart at hand anew on every call, so a change made to it shows only after a redraw, and
 * a cart that replaces it is picked up by the same route. While a cart is being sent the button
 * keeps its place and is marked busy rather than disabled; `confirmQuickAdd` itself turns down a
 * second call for a cart that is still on its way. An empty cart disables it.
 */
export function cartColumn(confirm: () => unknown) {
  const { lines, sending } = cart
  return html`<aside
    class="${ofOrder()} flex flex-col border-base-300 bg-base-100 max-md:min-h-0 max-md:flex-1 md:w-104 md:shrink-0 md:border-l md:max-lg:row-span-2"
    aria-label="Platos Seleccionados"
  >
    ${backToMenu()}
    <header class="grid gap-2 px-4 py-3">
      <div class="flex items-center justify-between gap-2">
        <h2 class="font-bold">Platos Seleccionados <span class="badge money">${unitsIn(lines)}</span></h2>
        <div data-urgente-toggle="compact"></div>
      </div>
      <div class="flex items-center gap-3">
        <span class="text-sm opacity-70">Pase</span>
        ${courseTabs(cart.course, setCashierCourse, 'btn-lg flex-1', 'join flex-1')}
      </div>
    </header>
    <div class="min-h-0 flex-1 overflow-y-auto overscroll-contain border-y border-base-300">
      ${
        lines.length
          ? groups.map(group)
          : html`<p class="px-8 py-16 text-center opacity-70">Selecciona platos de la carta para añadir a la mesa</p>`
      }
    </div>
    <footer class="grid gap-3 p-4 pb-[max(1rem,env(safe-area-inset-bottom))]">
      <p class="flex items-baseline justify-between">
        Total a añadir <b class="money text-3xl">${formatPrice(totalOfCart(lines))}</b>
      </p>
      <button
        class="btn btn-primary btn-xl ${sending ? 'pointer-events-none' : ''}"
        ?disabled=${!lines.length}
        aria-busy=${sending}
        @click=${confirm}
      >
        ${sending ? html`<span class="loading loading-spinner"></span> AÑADIENDO…` : 'CONFIRMAR Y AÑADIR'}
      </button>
    </footer>
  </aside>`
}

/**
 * Keeps no state of its own: the pressed button follows from `chosen`, and a tap only reports the
 * course. That lets it serve both the course for new lines, in the header, and the course of a
 * single row.
 */
const courseTabs = (chosen: number, choose: (course: number) => void, size: string, look = 'join') => html`
  <span class=${look} role="group" aria-label="Pase">
    ${[1, 2, 3].map(
      course => html`<button
        class="btn join-item ${size} ${chosen === course ? 'btn-neutral' : ''}"
        aria-pressed=${chosen === course}
        @click=${() => choose(course)}
      >${course}º</button>`,
    )}
  </span>`

// ---------------------------------------------------------------- lines, by course

const groups = [
  { title: 'MENÚS', holds: (line: CartLine) => !isProduct(line) },
  ...[1, 2, 3].map(course => ({
    title: `${course}º PASE`,
    // Set menus are caught by the first group and products by the group of their course, so a line
    // stands under one heading. A product's course has to be 1, 2 or 3: with another number it
    // would count in the total below but be drawn nowhere.
    holds: (line: CartLine) => isProduct(line) && line.course === course,
  })),
]

/**
 * Lines keep the cart's order within their group, and the price in the heading is that of this
 * group alone. The line object itself is the key for `repeat`, so a row's elements stay with their
 * line when others are put in or removed before it; this works because quantity, note and course
 * are changed on the object instead of on a copy.
 */
function group({ title, holds }: (typeof groups)[number]) {
  const lines = cart.lines.filter(holds)
  if (!lines.length) return nothing
  return html`<section>
    <h3 class="sticky top-0 z-1 flex justify-between bg-base-200 px-4 py-1.5 font-sans text-xs font-semibold">
      ${title} <span class="money">${formatPrice(totalOfCart(lines))}</span>
    </h3>
    <ul class="divide-y divide-base-200">${repeat(
      lines,
      line => line,
      line => cartRow(line),
    )}</ul>
  </section>`
}

/**
 * The columns of the picker pass none of this, so their rows have course buttons and list the
 * dishes of a menu as plain words.
 */
interface RowLook {
  /** False for an order that is taken along: it has no courses. */
  byCourse?: boolean
  /** Draws the dishes of a set menu. */
  dishes?: (menu: MenuLine) => unknown
}

/**
 * The position is the line's place in the whole cart, not in its group, because the handlers in
 * `lines.ts` and the row's id count that way. With a second-course line at 0 and a first-course
 * line at 1, the latter is drawn first but remains `quick-line-1`. Positions shift when a line is
 * removed, so each such change must be followed by a redraw, or the buttons would act on a
 * neighbour. Minus on a quantity of 1 removes the line.
 */
export function cartRow(line: CartLine, { byCourse = true, dishes }: RowLook = {}) {
  const position = cart.lines.indexOf(line)
  const name = nameOf(line)
  return html`<li id="quick-line-${position}" class="grid gap-1 py-2 pr-2 pl-4 max-sm:pl-3">
    <div class="flex items-start gap-3 pr-2">
      <span class="min-w-0 flex-1 leading-snug font-medium break-words">${name}${weightOf(line)}</span>
      <span class="money">${formatPrice(totalOfCart([line]))}</span>
    </div>
    ${dishes && line.isMenuHeader ? dishes(line) : chosenWith(line)}
    <div class="flex items-center gap-1 max-sm:gap-0">
      ${less({ words: `Menos ${name}`, take: () => quickAddRowQty(position, -1), look: 'size-11' })}
      <b class="money min-w-7 text-center">${line.quantity}</b>
      ${more({ words: `Más ${name}`, take: () => quickAddRowQty(position, 1), look: 'size-11', closed: !canBeMore(line) })}
      <span class="flex-1"></span>
      ${
        isProduct(line)
          ? html`${byCourse ? courseTabs(line.course, course => setQuickAddItemPase(position, course), 'size-11 px-0') : nothing}
              ${iconButton(line.note ? 'edit_note' : 'add_notes', `Nota para ${name}`, () => openQuickAddNoteModal(position), 'size-11')}`
          : nothing
      }
      ${iconButton('delete', 'Quitar', () => removeQuickAddItem(position), 'size-11 opacity-70')}
    </div>
  </li>`
}

/**
 * A weighing of 350 shows as "(350g)" after the name; a product sold by the piece has no weight
 * and shows nothing.
 */
const weightOf = (line: CartLine) =>
  isProduct(line) && line._pesoGramos
    ? html` <span class="opacity-70">(${line._pesoGramos}g)</span>`
    : nothing

/** The dishes of a set menu; options and note of a product. */
function chosenWith(line: CartLine) {
  // A line that is neither a menu nor a product gets an empty list, so the code below needs no
  // case for it.
  const words = line.isMenuHeader
    ? line.subItems.map(({ nombre }) => nombre)
    : isProduct(line)
      ? line.modifiers.map(({ nombre }) => nombre)
      : []
  // Words and note are drawn independently: a menu may carry a note too, and an empty note leaves
  // no element behind.
  return html`${words.length ? html`<small class="leading-snug opacity-70">${words.join(' · ')}</small>` : nothing}
    ${line.note ? html`<small class="line-clamp-6 pr-2 wrap-anywhere">📝 ${line.note}</small>` : nothing}`
}
