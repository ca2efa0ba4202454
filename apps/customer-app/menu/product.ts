/** The sheet of a product: its allergens, its options, how many. */
import { html, nothing } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { allergenForGuests } from '../../../domain/allergens.ts'
import { type GuestChoice, pricedOptions, priceWith } from '../../../domain/guest-lines.ts'
import { isOneOf, withFirstOptions } from '../../../domain/options.ts'
import { currency, formatPrice } from '../../shared/currency.ts'
import { redraw } from '../../shared/draw.ts'
import { icon } from '../../shared/icon.ts'
import { less, more } from '../../shared/kit/step.ts'
import { dialogBox, openLayer } from '../../shared/modal.ts'
import { addToSharedCart } from '../cart/add.ts'
import { type ModifierGroup, type Product, page } from '../state.ts'
import { canBeOrdered, groupsOf, isWeighed, priceOf } from './offer.ts'
import { dishPhoto } from './photo.ts'

/** The diner's choice so far. */
interface Choice {
  /**
   * Replaced at each drawing of the sheet by the dish as it is now, so that `order` works with
   * current prices and options.
   */
  product: Product
  /** What the diner has tapped. */
  options: GuestChoice['opciones']
  /**
   * Stays between 1 and 99, because the step buttons are closed at both ends.
   */
  quantity: number
}

/** `inMenu`: a dish of a set menu, which is chosen there. */
export function showProductDetails(id: string, { inMenu = false } = {}) {
  // An id that is not in the menu opens nothing.
  const product = page.products.find(one => one.id === id)
  if (!product) return
  // Lives outside the function given to `openLayer`, so the taps and the quantity outlast each
  // redrawing. It is gone when the sheet closes: opening the dish again starts with one piece and
  // no options tapped.
  const choice: Choice = { product, options: [], quantity: 1 }
  openLayer(close => {
    // it may sell out, or cost more, while the diner chooses
    const now = page.products.find(one => one.id === id) ?? product
    // If the dish has left `page.products` meanwhile, the one found at opening stands in, so the
    // sheet still has something to show.
    choice.product = now
    // Decided again at each drawing. A dish that sells out while its sheet is open loses its
    // options and the add button, and gets the foot from `notOrdered`.
    const isOrdered = !inMenu && canBeOrdered(now)
    return dialogBox(
      { title: product.nombre, close, look: 'modal modal-bottom sm:modal-middle', id: 'product-modal' },
      html`<div class="modal-box flex max-h-[94dvh] flex-col p-0 sm:max-w-lg">
        <button
          class="btn btn-circle absolute top-3 right-3 z-1 border-0 bg-base-100 shadow"
          aria-label="Cerrar"
          @click=${() => close()}
        >${icon('close')}</button>
        <div class="min-h-0 flex-1 overflow-y-auto overscroll-contain">
          ${dishPhoto(product, product.imagen_url ? 'h-[clamp(5rem,26dvh,16rem)] w-full' : 'h-24 w-full')}
          <div class="grid gap-5 p-5">
            ${about(now)} ${isOrdered ? groupsOf(now).map(group => options(choice, group)) : nothing}
          </div>
        </div>
        ${isOrdered ? order(choice, close) : notOrdered(now, inMenu)}
      </div>`,
    )
  })
}

/**
 * Shown whether or not the dish can be ordered here, so allergens can also be read for dishes of a
 * set menu and for weighed ones. An empty list leaves out the heading as well, and does not claim
 * that there are none.
 */
const about = ({ nombre, descripcion, alergenos }: Product) => html`
  <div>
    <h2 class="text-2xl leading-tight font-bold wrap-anywhere" dir="auto">${nombre}</h2>
    <p class="mt-2 wrap-anywhere opacity-80" dir="auto">${descripcion || 'Sin descripción disponible.'}</p>
  </div>
  ${
    alergenos.length
      ? html`<div>
          <h3 class="mb-2 font-semibold">Alérgenos:</h3>
          <ul class="flex flex-wrap gap-2">
            ${alergenos
              .map(allergenForGuests)
              .map(
                ({ icon, name }) =>
                  html`<li class="rounded-full bg-base-200 px-3 py-1.5 text-sm"><span aria-hidden="true">${icon}</span> ${name}</li>`,
              )}
          </ul>
        </div>`
      : nothing
  }`

// ---------------------------------------------------------------- options

function options(choice: Choice, group: ModifierGroup) {
  const isOne = isOneOf(group)
  // `choice.options` holds just the taps. `withFirstOptions` adds what applies without one, and
  // the filter keeps this group's part. `order` uses the same function, so what is marked here is
  // what gets priced and sent.
  const chosen = withFirstOptions([group], choice.options).filter(({ grupo }) => grupo === group.id)
  const isChosen = (name: string) => chosen.some(({ nombre }) => nombre === name)
  const turn = (nombre: string) => {
    // Keeps the taps in other groups and drops what this one replaces: the whole group where one
    // is chosen, otherwise just the same option. Where one is chosen, tapping "Pequeña" after
    // "Grande" removes "Grande".
    const others = choice.options.filter(one => one.grupo !== group.id || (!isOne && one.nombre !== nombre))
    // Only a checkbox can be tapped off: with "Queso" and "Bacon" chosen, a tap on "Bacon" leaves
    // "Queso". A radio tapped again is put back, so its group does not end up empty.
    choice.options = !isOne && isChosen(nombre) ? others : [...others, { grupo: group.id, nombre }]
    redraw()
  }
  // The browser switches an input by itself on a tap. `live` therefore compares with the input's
  // real state and not with the value drawn last, which could leave the two apart. The group's id
  // in `name` ties the radios of one group together and keeps other groups out of it.
  return html`<fieldset>
    <legend class="mb-1 font-semibold wrap-anywhere">
      ${group.nombre} <span class="font-normal opacity-75">- ${isOne ? 'Elige uno' : 'Elige varios'}</span>
    </legend>
    ${group.opciones.map(
      ({
        nombre,
        precio,
      }) => html`<label class="flex min-h-12 cursor-pointer items-center gap-3 border-b border-base-300 py-2">
        <input
          class=${isOne ? 'radio radio-primary' : 'checkbox checkbox-primary'}
          type=${isOne ? 'radio' : 'checkbox'}
          name="mod-${group.id}"
          .checked=${live(isChosen(nombre))}
          @click=${() => turn(nombre)}
        />
        <span class="min-w-0 flex-1 wrap-anywhere">${nombre}</span>
        ${Number(precio) > 0 ? html`<span class="font-medium">+${formatPrice(precio)}</span>` : nothing}
      </label>`,
    )}
  </fieldset>`
}

// ---------------------------------------------------------------- the foot

function order(choice: Choice, close: () => void) {
  // Read afresh at each drawing, after `showProductDetails` has put the current dish into
  // `choice`.
  const { product, quantity } = choice
  const groups = groupsOf(product)
  // The same list is priced below and sent to the cart, including first options that the diner
  // left untouched.
  const opciones = withFirstOptions(groups, choice.options)
  // For one piece with its options, rounded by the currency's decimals being passed along; the
  // total multiplies it. At 9.50 a piece, a quantity of 3 shows 28.50.
  const price = priceWith(pricedOptions(groups, opciones), product, currency().decimals)
  // Gives back the handler for a button and does not change anything yet. The handler adds to
  // `choice.quantity` and not to the `quantity` read above, so two quick taps before the next
  // drawing both count.
  const change = (by: number) => () => {
    choice.quantity += by
    redraw()
  }
  // The sheet closes without waiting for the cart to answer. The quantity goes along as one call,
  // so three pieces are not three calls.
  return html`<footer class="grid grid-cols-1 gap-3 border-t border-base-300 px-5 pt-3 pb-[max(1rem,env(safe-area-inset-bottom))] sideways:grid-cols-[1fr_auto]">
    <div class="flex flex-wrap items-center justify-between gap-x-3">
      <div class="flex items-center gap-2" role="group" aria-label="Cantidad">
        <span class="max-[22rem]:sr-only sideways:sr-only">Cantidad:</span>
        ${less({ words: 'Uno menos', take: change(-1), closed: quantity === 1 })}
        <output class="min-w-7 text-center text-xl font-bold">${quantity}</output>
        ${more({ words: 'Uno más', take: change(1), closed: quantity === 99 })}
      </div>
      <p class="text-end">
        <span class="block text-sm leading-none opacity-75">Total</span>
        <output class="text-xl font-bold">${formatPrice(price * quantity)}</output>
      </p>
    </div>
    <button
      class="btn btn-primary btn-lg w-full"
      @click=${() => {
        addToSharedCart({
          producto_id: product.id,
          opciones,
          nota: '',
          cantidad: quantity,
        })
        close()
      }}
    >Añadir al Carrito</button>
  </footer>`
}

/**
 * The reasons are tested in order: sold out comes first, then sold by weight, and what remains is
 * served within a set menu. A dish that is sold out and weighed reads "Agotado" and still shows
 * its price per unit of weight.
 */
function notOrdered(product: Product, inMenu: boolean) {
  // Within a set menu the weight does not matter: such a dish gets the words about the menu,
  // without a price or a hint to call the waiter.
  const isByWeight = isWeighed(product) && !inMenu
  return html`<footer class="flex items-center justify-between gap-3 border-t border-base-300 px-5 pt-4 pb-5">
    <span>${!product.activo ? 'Agotado' : isByWeight ? 'Pídelo al camarero' : 'Se sirve dentro del menú'}</span>
    ${isByWeight ? html`<strong class="text-xl">${priceOf(product)}</strong>` : nothing}
  </footer>`
}
