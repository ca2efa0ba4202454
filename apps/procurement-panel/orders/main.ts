/** A purchase list for one supplier, who gets it by WhatsApp or mail. Nothing of it is stored. */
import { html, nothing } from 'lit-html'
import { sumMoney } from '../../../domain/money.ts'
import { currency, formatPrice } from '../../shared/currency.ts'
import { redraw } from '../../shared/draw.ts'
import { publish } from '../../shared/handlers.ts'
import { icon } from '../../shared/icon.ts'
import { less, listView, more, searchField } from '../../shared/kit/index.ts'
import { notRead } from '../../shared/kit/notice.ts'
import { writeOnWhatsApp } from '../../shared/whatsapp.ts'
import { type Ingredient, ingredients, page, stockOf, suppliers } from '../data.ts'
import { heading } from '../frame.ts'
import { initProcurementPage } from '../start.ts'

/** By the ingredients' ids, in the order of their first use. */
const quantities = new Map<string, number>()
/**
 * Written by the radios in the summary. Only the id is kept, and written looks the supplier up
 * again when the order is sent.
 */
let supplierId = ''

/**
 * The one place where quantities change, used by the buttons of the cards and published for
 * callers outside.
 */
function modOrderItem(id: string, by: number) {
  // Never falls below zero: 2 and -1 give 1, 0 and -1 stay 0. An ingredient back at 0 keeps its
  // entry in the map, so it returns to its old place in the order when it is added again.
  quantities.set(id, Math.max(0, (quantities.get(id) ?? 0) + by))
  redraw()
}

/**
 * The order as it stands, worked out from quantities and the catalogue at each call. Summary,
 * total and message all start from it, so they agree on what counts as ordered.
 */
const ordered = () =>
  [...quantities].flatMap(([id, quantity]) => {
    // A quantity of 0 ends the expression before the search. An id the catalogue does not hold, or
    // a catalogue not read yet, gives no row, and the entry is left out below without being
    // removed from the map.
    const row = quantity && ingredients.rows?.find(one => one.id === id)
    return row ? { row, quantity, unit: row.unidad_compra || 'Ud' } : []
  })

// ---------------------------------------------------------------- drawing

const orders = () => html`
  ${heading('Nuevo Pedido', 'Elige lo que falta y envíalo a un proveedor.')}
  <div class="grid items-start gap-6 lg:grid-cols-[minmax(0,1fr)_24rem]">
    <section class="grid min-w-0 gap-4" aria-label="Productos">
      ${searchField(ingredients, 'Buscar ingrediente...', { look: 'w-full' })}
      <div id="order-product-list">
        ${listView(ingredients, {
          draw: card,
          look: 'grid grid-cols-[repeat(auto-fill,minmax(min(100%,17rem),1fr))] gap-2',
          empty: ingredients.search ? 'Ningún ingrediente coincide.' : 'Todavía no hay ingredientes.',
          sign: 'inventory_2',
          next: ingredients.search
            ? nothing
            : html`<a class="btn btn-primary" href="/procurement-panel/inventory">Ir al inventario</a>`,
        })}
      </div>
      ${wayToSummary()}
    </section>
    ${summary()}
  </div>`

/**
 * The minus button is closed at 0; modOrderItem holds that limit as well, for calls that do not
 * come from here.
 */
function card(row: Ingredient) {
  const quantity = quantities.get(row.id) ?? 0
  return html`<article class="card h-full flex-row items-center gap-3 bg-base-100 px-4 py-3">
    <div class="min-w-0 flex-1">
      <b class="block font-medium wrap-anywhere">${row.nombre}</b>
      <span class="text-sm opacity-75">Stock: ${stockOf(row)}</span>
    </div>
    ${less({ words: `Menos ${row.nombre}`, take: () => modOrderItem(row.id, -1), closed: !quantity })}
    <output class="money min-w-7 text-center text-xl">${quantity}</output>
    ${more({ words: `Más ${row.nombre}`, take: () => modOrderItem(row.id, 1) })}
  </article>`
}

/**
 * Quantities count purchase units, and the reference price is taken per such unit: 3 at 2.00 and 2
 * at 5.00 make 6.00 + 10.00 = 16.00. It is an estimate from the catalogue and is not part of the
 * message to the supplier.
 */
const costOf = (lines: ReturnType<typeof ordered>) =>
  sumMoney(
    lines.map(({ row, quantity }) => quantity * row.precio_referencia),
    currency().decimals,
  )

/** On a phone it stands below all ingredients. */
const wayToSummary = () =>
  ordered().length
    ? html`<button
        class="btn btn-primary btn-lg sticky bottom-18 justify-between shadow-lg lg:hidden"
        @click=${() => document.getElementById('order-summary')?.scrollIntoView()}
      >Ver pedido (${ordered().length}) <span class="money">${formatPrice(costOf(ordered()))}</span></button>`
    : nothing

/**
 * While the suppliers are still being read, neither the failure nor the "Todavía no hay
 * proveedores" appears: the length of a missing list is undefined, not 0.
 */
function summary() {
  // Taken once, so that the preview and the total beneath it come from the same lines.
  const lines = ordered()
  return html`<section
    id="order-summary" class="card scroll-mt-20 gap-5 bg-base-100 p-5 lg:sticky lg:top-20" aria-label="Resumen del Pedido">
    <h2 class="text-xl font-bold">Resumen del Pedido</h2>
    <fieldset class="grid gap-2 lg:max-h-64 lg:overflow-y-auto">
      <legend class="mb-2 text-sm font-medium">Seleccionar Proveedor</legend>
      ${notRead('No se han podido leer los proveedores.', suppliers.failure, suppliers.load)}
      ${suppliers.rows?.length === 0 ? html`<p class="text-sm opacity-75">Todavía no hay proveedores.</p>` : nothing}
      ${suppliers.rows?.map(
        ({ id, nombre, contacto_nombre }) => html`<label
          class="flex min-h-12 cursor-pointer items-center gap-3 rounded-field border border-base-300 px-3 py-2 has-checked:border-primary has-checked:bg-primary/10"
        >
          <input
            class="radio radio-primary radio-sm"
            type="radio"
            name="supplier"
            .checked=${id === supplierId}
            @change=${() => {
              supplierId = id
              redraw()
            }}
          />
          <span class="min-w-0 leading-tight wrap-anywhere">
            <b class="block font-medium">${nombre}</b>
            ${contacto_nombre ? html`<span class="text-sm opacity-75">${contacto_nombre}</span>` : nothing}
          </span>
        </label>`,
      )}
    </fieldset>
    <div class="grid gap-2">
      <h3 class="text-sm font-medium">Vista Previa</h3>
      ${lines.length ? nothing : html`<p class="text-sm opacity-75">El pedido está vacío</p>`}
      <ul class="grid gap-1">
        ${lines.map(
          ({ row, quantity, unit }) => html`<li class="flex gap-3">
            <span class="min-w-0 flex-1 wrap-anywhere">${row.nombre} x${quantity} ${unit}</span>
            <span class="money">${formatPrice(quantity * row.precio_referencia)}</span>
          </li>`,
        )}
      </ul>
      <p class="flex items-baseline justify-between border-t border-base-300 pt-2">
        Total Estimado <b class="money text-2xl">${formatPrice(costOf(lines))}</b>
      </p>
    </div>
    <div class="grid grid-cols-2 gap-2">
      <button class="btn btn-primary btn-lg" @click=${sendOrderWhatsApp}>${icon('chat')} WhatsApp</button>
      <button class="btn btn-lg" @click=${sendOrderMail}>${icon('mail')} Email</button>
    </div>
  </section>`
}

// ---------------------------------------------------------------- sending

/** The supplier and the order's text. What is missing is told here. */
function written() {
  // Looked up at the moment of sending, so a supplier who has left the list since the choice
  // counts as not chosen.
  const supplier = suppliers.rows?.find(({ id }) => id === supplierId)
  // The void makes the answer undefined, which both senders take as the sign to stop. Only the
  // first thing missing is told, the supplier before the empty order.
  if (!supplier) return void alert('Selecciona un proveedor')
  const lines = ordered()
  if (!lines.length) return void alert('El pedido está vacío')
  // Each entry ends its own line, as in "- 3 Kg de Tomate". With the line break that follows the
  // list in the text, an empty line stands before the thanks.
  const list = lines.map(({ row, quantity, unit }) => `- ${quantity} ${unit} de ${row.nombre}\n`).join('')
  return {
    supplier,
    text: `Hola ${supplier.nombre}, te paso un pedido de ${page.restaurantName}:\n\n${list}\nGracias!`,
  }
}

/**
 * Hands over the plain text of the order, whereas the mail has to encode it for its address.
 */
function sendOrderWhatsApp() {
  const order = written()
  if (order) writeOnWhatsApp(order.supplier.telefono ?? '', order.text)
}

/**
 * Opens a draft in the person's own mail program; sending it is left to them. A supplier without
 * an address gets a draft with no recipient, to be filled in there.
 */
function sendOrderMail() {
  const order = written()
  if (!order) return
  // Encoded because a name such as "Sal & Mar" would otherwise end the subject at the ampersand.
  const subject = encodeURIComponent(`Pedido de ${page.restaurantName}`)
  // The line breaks of the list survive only in encoded form. The browser passes a mailto address
  // to the mail program, so the page and its order stay open.
  location.href = `mailto:${encodeURIComponent(order.supplier.email ?? '')}?subject=${subject}&body=${encodeURIComponent(order.text)}`
}

publish({ modOrderItem })
// The function is handed over, not its result, so that the page can be drawn again with the
// quantities of the moment.
initProcurementPage(orders)
