/** Products go into the cart, and its lines are changed: quantity, course, note. */
import type { KeptOption } from '../../../domain/orders/order-line.ts'
import { anotherMenu, isLaterPart } from '../../../domain/set-menus/index.ts'
import {
  type CartLine,
  isProduct,
  linesLike,
  lineWithNote,
  nameOf,
} from '../../shared/dining-room/cart-lines.ts'
import { askWishes } from '../../shared/dining-room/modifiers.ts'
import type { Product } from '../../shared/dining-room/records.ts'
import { optionsOf, productWith } from '../../shared/dining-room/restaurant.ts'
import { askWeight } from '../../shared/dining-room/weight.ts'
import { redraw } from '../../shared/draw.ts'
import { idempotencyKey } from '../../shared/idempotency-key.ts'
import { mostrarNotificacion } from '../notice.ts'
import { cart } from './cart.ts'
import { askNote } from './note.ts'

export function setCashierCourse(course: number) {
  cart.course = course
  redraw()
}

/** A dish that is weighed or has options asks for them first. */
export async function quickAddProduct(productId: string) {
  const product = productWith(productId)
  if (!product) return
  if (product.precio_tipo === 'peso') return addWeighed(product)
  const groups = optionsOf(product)
  const wishes = groups.length ? await askWishes(product, groups) : { options: [], note: '' }
  if (wishes) add(product, wishes.options, wishes.note)
}

/** Every weighing is a line of its own. */
async function addWeighed(product: Product) {
  const weighed = await askWeight(product)
  if (!weighed) return
  const { grams: _pesoGramos, price: _precioOverride } = weighed
  put({ product, quantity: 1, course: cart.course, modifiers: [], _pesoGramos, _precioOverride })
}

function add(product: Product, modifiers: KeptOption[], note: string) {
  const { course, lines } = cart
  const line = lineWithNote(linesLike(lines, product, course, modifiers), note)
  if (!line) return put({ product, quantity: 1, course, modifiers, note })
  line.quantity++
  show(line)
}

function put(line: CartLine, place = cart.lines.length) {
  cart.lines.splice(place, 0, line)
  show(line)
}

/** A long cart rolls to what was touched last. */
function show(line: CartLine) {
  redraw()
  requestAnimationFrame(() =>
    document.getElementById(`quick-line-${cart.lines.indexOf(line)}`)?.scrollIntoView({ block: 'nearest' }),
  )
}

// ---------------------------------------------------------------- by the line's place in the cart

/** One more set menu is a menu of its own, with the same dishes. */
export function quickAddRowQty(position: number, change: 1 | -1) {
  const line = cart.lines[position]
  if (!line) return
  if (line.isMenuHeader && change > 0)
    return put({ ...line, ...anotherMenu(line, idempotencyKey()) }, position + 1)
  line.quantity += change
  if (line.quantity < 1) removeQuickAddItem(position)
  redraw()
}

/** The later courses of a menu that was begun before are for its guest alone. */
export const canBeMore = (line: CartLine) => !line.isMenuHeader || !isLaterPart(line)

export function removeQuickAddItem(position: number) {
  cart.lines.splice(position, 1)
  redraw()
}

export function setQuickAddItemPase(position: number, course: number) {
  const line = cart.lines[position]
  if (line && isProduct(line)) line.course = course
  redraw()
}

/** A note on a line of several units is for one of them, which becomes a line of its own. */
export async function openQuickAddNoteModal(position: number) {
  const line = cart.lines[position]
  if (!line || !isProduct(line)) return
  const note = await askNote(nameOf(line), line.note)
  if (note === undefined) return
  const place = cart.lines.indexOf(line)
  if (place < 0) return mostrarNotificacion(`⚠️ ${nameOf(line)} ya está en cocina, sin esta nota.`, 'warning')
  if (note && note !== line.note && line.quantity > 1) {
    line.quantity--
    return put({ ...line, quantity: 1, note }, place + 1)
  }
  line.note = note
  redraw()
}
