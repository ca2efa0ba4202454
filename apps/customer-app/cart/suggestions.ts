/** Suggestions of what a diner may like besides, offered once before the order goes out. */
import { html, nothing } from 'lit-html'
import { icon } from '../../shared/icon.ts'
import { isBusy, once } from '../../shared/kit/busy.ts'
import { openDialog } from '../../shared/modal.ts'
import { canBeOrdered, comesWith, priceOf } from '../menu/offer.ts'
import { dishPhoto } from '../menu/photo.ts'
import { type Product, page } from '../state.ts'
import { addToSharedCart } from './add.ts'
import { cartRows, isOwn } from './rows.ts'

/** Up to three desserts for those who have none, then featured dishes: four in all. */
function pickUpsellProducts(): Product[] {
  // A set of product ids, so a dish that lies in the cart twice counts once. Only the diner's own
  // rows go in: what others at the table chose can still be suggested.
  const own = new Set(
    cartRows()
      .filter(isOwn)
      .map(({ item_data }) => item_data.producto_id),
  )
  const offered = page.products.filter(product => canBeOrdered(product) && !own.has(product.id))
  // The first category whose name fits, or undefined when there is none; then no desserts are
  // picked and featured dishes may fill all four places.
  const dessert = page.categories.find(({ nombre }) => /postre|dessert/i.test(nombre))?.id
  // Looks through all products, because `offered` has already dropped the diner's own dishes and
  // would never show a dessert among them.
  const hasDessert = page.products.some(({ id, categoria_id }) => own.has(id) && categoria_id === dessert)
  const desserts =
    dessert && !hasDessert ? offered.filter(({ categoria_id }) => categoria_id === dessert).slice(0, 3) : []
  // A featured dessert that was already picked is not listed twice. With three desserts, one place
  // is left for these.
  const featured = offered.filter(product => product.destacado && !desserts.includes(product))
  return [...desserts, ...featured].slice(0, 4)
}

/** The offer was seen and left by the cross: the next press sends. */
let seen = false

/** True when the order is to go out now. */
export async function offerMore(): Promise<boolean> {
  const products = seen ? [] : pickUpsellProducts()
  // Cleared on every press, so skipping the offer holds for one press and the next order gets it
  // again.
  seen = false
  if (!products.length) return true
  const added = new Set<string>()
  const goOn = await openDialog<true>(close => ({
    title: '¿Quieres añadir algo más?',
    // Closes without a value, so `goOn` is not true and the order stays; both buttons below pass
    // true.
    close: () => close(),
    body: html`
      <p class="mb-2 opacity-75">Otros clientes también pidieron esto</p>
      <ul class="divide-y divide-base-300">${products.map(product => row(product, added))}</ul>`,
    actions: html`
      <button class="btn btn-primary btn-lg w-full" ?disabled=${products.some(({ id }) => isBusy(`more ${id}`))} @click=${() => close(true)}>
        Enviar Pedido
      </button>
      <button class="btn btn-ghost btn-lg w-full" @click=${() => close(true)}>No, gracias</button>`,
  }))
  seen = !goOn
  return goOn === true
}

const row = (product: Product, added: Set<string>) => html`
  <li class="flex items-center gap-3 py-2">
    ${product.imagen_url ? dishPhoto(product, 'size-12 rounded-field') : nothing}
    <span class="min-w-0 flex-1 wrap-anywhere">
      ${product.nombre}
      <span class="block text-sm opacity-75">${comesWith(product)}</span>
      <b>${priceOf(product)}</b>
    </span>
    <button
      class="btn btn-circle btn-lg ${added.has(product.id) ? 'btn-success' : 'btn-primary'}"
      aria-label="Añadir ${product.nombre}"
      ?disabled=${added.has(product.id) || isBusy(`more ${product.id}`)}
      @click=${() => add(product, added)}
    >${icon(added.has(product.id) ? 'check' : 'add')}</button>
  </li>`

const add = ({ id }: Product, added: Set<string>) =>
  once(`more ${id}`, async () => {
    // The button turns to a tick only when the cart took the dish; otherwise it can be pressed
    // again.
    if (await addToSharedCart({ producto_id: id, opciones: [], nota: '', cantidad: 1 })) added.add(id)
  })
