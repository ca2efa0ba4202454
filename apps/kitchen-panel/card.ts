/** Draws a card of the board: folded or open, with its dishes by set menu and course. */
import { html, nothing } from 'lit-html'
import { guard } from 'lit-html/directives/guard.js'
import { ref } from 'lit-html/directives/ref.js'
import { repeat } from 'lit-html/directives/repeat.js'
import { minutesSince } from '../../domain/orders/kitchen-board.ts'
import { notesOfOrder } from '../../domain/orders/readers.ts'
import { icon } from '../shared/icon.ts'
import { type Card, isAllAtPass, notesKey, type Section } from './card-view.ts'
import { isMarkedNew, marksOf } from './cards-on-board.ts'
import { measureAnew } from './columns.ts'
import { dishRow } from './dish-row.ts'
import { letGo } from './hand.ts'
import { page } from './state.ts'
import { breakable } from './syllables.ts'
import { todoListoEstacion } from './workflow.ts'

/** Minutes after which a card is late. */
const critical = 15

export const ageOf = ({ since }: Card, now: number) => minutesSince(since, now)

/**
 * Counted from the oldest dish not served yet. Exactly 15 minutes is late already, as in frame and
 * ageLook, which compare with the same limit.
 */
export const isCritical = (card: Card, now: number) => ageOf(card, now) >= critical

/** Folds a card, and opens it again. */
export function toggleMinimize(orderId: string) {
  const others = [...page.minimizedCards].filter(id => id !== orderId)
  // A new Set takes the place of the old one instead of being changed: tellMoves in
  // cards-on-board.ts compares page.minimizedCards by identity and would not notice an id added to
  // the same Set.
  page.minimizedCards = new Set(page.minimizedCards.has(orderId) ? others : [...others, orderId])
  letGo()
}

export const orderCard = (card: Card, now: number) => {
  const age = ageOf(card, now)
  const folded = page.minimizedCards.has(card.order.id)
  const { compactLayout, ticketFontSize, priorityCategoryIds } = page
  // openCard reads compactLayout from `page` itself, so it must be listed here, or an open card
  // would keep its old look. A change of letter size also has to pass the guard, so that the
  // card's ref runs and it is measured anew.
  const looks = [compactLayout, ticketFontSize, priorityCategoryIds]
  // The template is built again only when one of these values differs from the last drawing. That
  // works because an unchanged order keeps the same Card object, and because marksOf joins its
  // keys into a string, which compares by content where a new array would always differ.
  return guard([card, age, folded, marksOf(card), ...looks], () =>
    folded ? foldedCard(card, age) : openCard(card, age),
  )
}

// ---------------------------------------------------------------- what both forms share

/** A new function each time, which is what makes it hear of every drawing. */
const drawn = () => (element?: Element) => measureAnew(element)

/**
 * The first reason that applies gives the border: a released course, then urgent, then takeaway,
 * then late. A takeaway order of 20 minutes therefore keeps the takeaway border. The class
 * order-card is also what the sorting looks for as its draggable element. A card with nothing
 * cooking or at the pass is faded.
 */
function frame({ marched, order, takeaway, isActive }: Card, age: number) {
  const border = marched
    ? 'border-info'
    : order.urgente
      ? 'border-error'
      : takeaway
        ? 'border-secondary'
        : age >= critical
          ? 'border-accent'
          : 'border-base-300'
  return `order-card ${border} ${isActive ? '' : 'opacity-60 saturate-0'}`
}

/** Beside a table's number there is room for the order's age. */
const titleLook = ({ title, number }: Card) =>
  `card-title ${title.length + number.length > 6 ? 'card-title-long' : ''}`

/**
 * The released course goes before urgency here too, so an urgent order shows no urgent banner
 * while such a course is open. The caller gives the urgent words, as a folded card has a shorter
 * text.
 */
const banner = ({ marched, order }: Card, urgent: string) =>
  marched
    ? html`<p class="piece leads card-banner bg-info text-info-content">MARCHAR ${marched.label}</p>`
    : order.urgente
      ? html`<p class="piece leads card-banner bg-error text-error-content">${urgent}</p>`
      : nothing

/**
 * At tables 8 minutes is still plain, 9 to 14 takes the primary colour, and 15 the accent.
 * Takeaway keeps one colour at any age.
 */
const ageLook = (age: number, takeaway: boolean) =>
  takeaway
    ? 'bg-secondary text-secondary-content'
    : age >= critical
      ? 'bg-accent text-accent-content'
      : age > 8
        ? 'bg-primary text-primary-content'
        : 'bg-base-200'

const ageChip = ({ takeaway }: Card, age: number) => html`
  <span class="chip tabular-nums ${ageLook(age, takeaway)}">${icon('schedule', 'text-[1em]/none')}${age}m</span>`

// ---------------------------------------------------------------- open

const openCard = (card: Card, age: number) => html`
  <article
    class=${frame(card, age)}
    data-id=${card.order.id}
    data-name="${card.title} ${card.number}"
    aria-label="Comanda ${card.title} ${card.number}"
    ${ref(drawn())}
  >
    ${banner(card, 'URGENTE / REPETICIÓN')}
    <header class="piece leads card-handle">
      <button
        class="btn btn-ghost h-14 w-11 shrink-0 px-0"
        title="Minimizar"
        aria-label="Minimizar"
        @click=${() => toggleMinimize(card.order.id)}
      >
        ${icon('unfold_less')}
      </button>
      <h2 class=${titleLook(card)}>${card.title} ${card.number}</h2>
      <p class="card-facts">${ageChip(card, age)} ${pickUp(card)} ${page.compactLayout ? nothing : whoFor(card)}</p>
    </header>
    ${notes(card)} ${card.order.unreadable ? unreadable(card) : nothing}
    ${repeat(
      card.sections,
      section => section.key,
      section => sectionOf(card, section),
    )}
    ${card.allAtPass ? serveAll(card) : nothing}
  </article>`

/** Once everything is served, its place stays empty until the hand is gone. */
function serveAll(card: Card) {
  // Asked again of the rows as they are now, apart from card.allAtPass, which only decides whether
  // this block is drawn. When all rows are served none is going and the answer is false: the
  // button turns invisible but keeps its height, so the card does not shrink.
  const rows = card.sections.flatMap(({ courses }) => courses.flatMap(course => course.rows))
  return html`<div class="piece p-2">
    <button
      class="btn btn-success btn-block h-16 text-xl ${isAllAtPass(rows) ? '' : 'invisible'}"
      @click=${() => todoListoEstacion(card.order.id)}
    >
      ${icon('done_all')} TODO LISTO
    </button>
  </div>`
}

/**
 * The mark NUEVO hangs on notesKey, which begins with the order's id. So marksOf counts it among
 * the card's marks, and the guard in orderCard lets the card be drawn again when it comes or goes.
 */
function notes({ order }: Card) {
  const words = notesOfOrder(order)
  return words
    ? html`<div class="piece leads px-3 py-2 text-warning">
        <p class="dish-text">
          ${isMarkedNew(notesKey(order.id)) ? html`<span class="chip bg-success text-success-content">NUEVO</span>` : nothing}
          📝 ${breakable(words.toUpperCase())}
        </p>
      </div>`
    : nothing
}

/**
 * cardOf keeps an unreadable order on the board even without a single row, so this may be all that
 * stands under the header. It names the table if there is one, and otherwise the title, such as
 * BARRA.
 */
const unreadable = ({ title, order }: Card) => html`
  <p class="piece p-4 text-xl font-semibold text-error" role="alert">
    La comanda de ${order.mesas?.numero_mesa ? `la mesa ${order.mesas.numero_mesa}` : title} no se puede mostrar.
    Pregunta en sala qué lleva.
  </p>`

const whoFor = ({ takeaway, order }: Card) => html`
  <span class="block truncate">${takeaway ? 'Para Llevar' : order.datos_cliente.creado_por || 'Principal'}</span>`

const pickUp = ({ order }: Card) => {
  // Keeps the last five characters, so the stored value has to end in hours and minutes: both
  // "20:30" and a date followed by "20:30" give 20:30. Without a time there is no chip.
  const time = order.datos_cliente.hora_recogida?.slice(-5)
  return time
    ? html`<span class="chip bg-base-200">${icon('timer', 'text-[1em]/none')}${time}</span>`
    : nothing
}

/**
 * The course can serve as a key because cardOf sorts the rows by menu and course before they are
 * grouped, so each course comes once in a section. Course 0 gets no heading. `held` was taken from
 * the first row of the course, so a course whose first dish is cooking has the accent colour even
 * if others in it still wait.
 */
const sectionOf = (card: Card, { menu, courses }: Section) => html`
  <section class=${menu ? 'menu-box' : ''}>
    ${menu ? html`<h3 class="piece leads menu-name">${menu}</h3>` : nothing}
    ${repeat(
      courses,
      ({ course }) => course,
      ({ label, course, held, rows }) => html`
        ${
          course
            ? html`<h4 class="piece leads course-name ${held ? '' : 'text-accent'}">
                <span class="course-number">${course}º Pase</span>${label}
              </h4>`
            : nothing
        }
        <ul>
          ${repeat(
            rows,
            row => row.key,
            row => dishRow(card, row),
          )}
        </ul>`,
    )}
  </section>`

// ---------------------------------------------------------------- folded

const foldedCard = (card: Card, age: number) => html`
  <article class=${frame(card, age)} data-id=${card.order.id} ${ref(drawn())}>
    ${banner(card, 'URGENTE')}
    <button
      class="piece card-handle w-full px-4 text-left"
      aria-label="Abrir ${card.title}"
      @click=${() => toggleMinimize(card.order.id)}
    >
      <span class=${titleLook(card)}>${card.title} ${card.number}</span>
      ${ageChip(card, age)} ${icon('unfold_more')}
    </button>
  </article>`
