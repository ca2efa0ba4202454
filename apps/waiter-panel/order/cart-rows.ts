/** The lines of the cart in the order summary: their course, their note, and out again. */
import { html, nothing } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { ref } from 'lit-html/directives/ref.js'
import { formatPrice } from '../../shared/currency.ts'
import {
  type CartLine,
  isProduct,
  linesLike,
  nameOf,
  type ProductLine,
  unitsIn,
} from '../../shared/dining-room/cart-lines.ts'
import { soldOutIn } from '../../shared/dining-room/store-cart.ts'
import { redraw } from '../../shared/draw.ts'
import { iconButton } from '../../shared/icon.ts'
import { startWriting } from '../../shared/kit/start-writing.ts'
import { page } from '../state.ts'
import { dishOfMenu } from './sent-lines.ts'

// ---------------------------------------------------------------- handlers, by the line's place in the cart

/** The open note is for all units of its line, and stays so whatever becomes of its words. */
let isForAll = false

/** A note on a line of several is for one of them: with its first letter the others get a line of their own. */
export function updateItemNote(position: number, text: string) {
  const { lines } = page.cart
  const line = lines[position]
  // sent while it was being written
  if (!line) return
  if (isProduct(line) && !isForAll) {
    if (!text.trim()) takeInOthers(line)
    else if (line.quantity > 1) {
      lines.splice(position + 1, 0, { ...line, quantity: line.quantity - 1, note: '' })
      line.quantity = 1
    }
  }
  line.note = text
  redraw()
}

/** The same dish without a note, on lines of its own. */
const othersLike = (line: ProductLine) =>
  linesLike(page.cart.lines, line.product, line.course, line.modifiers).filter(
    other => other !== line && !other.note?.trim(),
  )

function takeInOthers(line: ProductLine) {
  const others = othersLike(line)
  line.quantity += unitsIn(others)
  page.cart.lines = page.cart.lines.filter(other => !others.some(one => one === other))
}

/** "Igual para los 3" */
function shareNote(line: ProductLine) {
  takeInOthers(line)
  isForAll = true
  redraw()
}

export function setItemCourse(position: number, course: number) {
  const line = page.cart.lines[position]
  if (isProduct(line)) line.course = course
  redraw()
}

/** Opens the note of a line, and closes the one that was open. */
export function toggleCartRow(position: number) {
  const line = page.cart.lines[position]
  page.noteOf = page.noteOf !== line && isProduct(line) ? line : null
  isForAll = !!line.note?.trim() && line.quantity > 1
  redraw()
}

export function removeItemFromCart(position: number) {
  page.cart.lines.splice(position, 1)
  redraw()
}

// ---------------------------------------------------------------- one line

/** With large letters they take the whole line, and the buttons the next one. */
const words = 'flex min-w-0 flex-1 basis-[9.5rem] items-center gap-3 py-1 text-left'

export function cartRow(line: CartLine, position: number) {
  const name = nameOf(line)
  // while it is written it stands in its field, which would slip away below it
  const note = page.noteOf === line ? '' : (line.note?.trim() ?? '')
  const colour = line._especial ? 'bg-accent/15' : line.isMenuHeader ? 'bg-secondary/15' : 'bg-primary/15'
  const facts = html`
    <span class="money grid size-9 shrink-0 place-items-center rounded-field ${colour}">${line.quantity}</span>
    <span class="min-w-0 flex-1 text-sm leading-tight">
      <span class="font-medium break-words">${name}</span>
      ${line._especial ? html`<span class="badge badge-accent badge-xs">ESPECIAL</span>` : nothing}
      ${soldOutIn(line).length ? html`<span class="badge badge-error badge-xs">AGOTADO</span>` : nothing}
      <small class="block opacity-70">${whereTo(line)}${note && ` · 📝 ${note}`}</small>
      ${isProduct(line) ? extras(line) : nothing}
      ${line.isMenuHeader ? line.subItems.map(dishOfMenu) : nothing}
    </span>`
  return html`<li class="py-1 pr-1 pl-3">
    <div class="flex flex-wrap items-center justify-end gap-1">
      ${
        isProduct(line)
          ? html`<button
              class="${words}"
              aria-expanded=${page.noteOf === line}
              title="Añadir nota"
              @click=${() => toggleCartRow(position)}
            >${facts}</button>`
          : html`<div class=${words}>${facts}</div>`
      }
      <span class="flex items-center gap-1">
        ${isProduct(line) ? courseButtons(line.course, position) : nothing}
        ${iconButton('delete', `Quitar ${name}`, () => removeItemFromCart(position), 'opacity-70')}
      </span>
    </div>
    ${page.noteOf === line && isProduct(line) ? noteField(line, position) : nothing}
  </li>`
}

function whereTo(line: CartLine) {
  if (!line._especial) return `Pase ${line.course}º`
  const course = line._pase ? `Pase ${line._pase}º` : 'Directo'
  return [course, line._estacion_nombre, formatPrice(line._precio)].filter(Boolean).join(' · ')
}

/** Weight and options that were chosen along with the dish. */
const extras = ({ _pesoGramos, modifiers }: ProductLine) => {
  const chosen = [_pesoGramos && `${_pesoGramos} g`, ...modifiers.map(({ nombre }) => nombre)].filter(Boolean)
  return chosen.length ? html`<small class="block">${chosen.join(' · ')}</small>` : nothing
}

const courseButtons = (chosen: number, position: number) => html`
  <span class="join shrink-0" role="group" aria-label="Pase">
    ${[1, 2, 3].map(
      course => html`<button
        class="btn join-item w-11 px-0 text-xs ${chosen === course ? 'btn-primary' : ''}"
        aria-pressed=${chosen === course}
        @click=${() => setItemCourse(position, course)}
      >${course}º</button>`,
    )}
  </span>`

function noteField(line: ProductLine, position: number) {
  const others = unitsIn(othersLike(line))
  return html`<input
      class="input mt-1 mb-2 w-[calc(100%-.5rem)]"
      placeholder="Añadir nota al plato..."
      aria-label="Nota para ${nameOf(line)}"
      autocomplete="off"
      enterkeyhint="done"
      .value=${live(line.note ?? '')}
      ${ref(startWriting)}
      @input=${({ target }: Event) => updateItemNote(page.cart.lines.indexOf(line), (target as HTMLInputElement).value)}
      @keydown=${({ key }: KeyboardEvent) => key === 'Enter' && toggleCartRow(position)}
    >
    ${
      others && line.note?.trim()
        ? html`<button class="btn btn-soft btn-primary mb-2" @click=${() => shareNote(line)}>
            Igual para los ${line.quantity + others}
          </button>`
        : nothing
    }`
}
