/** A dish of a set menu as its course offers it. */
import { html, nothing } from 'lit-html'
import {
  type Composition,
  dishName,
  isFull,
  isLater,
  isSoldOut,
  type MenuCourse,
  type MenuDish,
  optionGroupsOf,
  picksOfDish,
  takeBackDish,
} from '../../../domain/set-menus/index.ts'
import { formatPrice } from '../../shared/currency.ts'
import { icon } from '../../shared/icon.ts'
import { photo } from '../../shared/kit/photo.ts'
import { less, more } from '../../shared/kit/step.ts'
import { openDialog } from '../../shared/modal.ts'
import { showProductDetails } from '../menu/product.ts'
import { productOf } from '../state.ts'
import { changeMenus, larder } from './composing.ts'
import { openDmPickCustomizer } from './dish-options.ts'
import { openProducts } from './products.ts'
import { takeDish } from './take-dish.ts'

/** A tap anywhere on the card takes the dish, as its button does. */
export function dishCard(composition: Composition, course: MenuCourse, dish: MenuDish) {
  const product = productOf(dish)
  const name = dishName(dish, product)
  // One dish can be spread over several picks, so their quantities are added: picks of 2 and 1
  // show as 3.
  const units = picksOfDish(composition, course.id, dish).reduce((sum, { qty }) => sum + qty, 0)
  const isGone = isSoldOut(larder(), dish)
  // A full course closes each of its dishes for adding, even those still in stock; units already
  // taken can still be taken back with the minus button.
  const isClosed = isGone || isFull(composition, course.id)
  const take = () => takeFrom(course, dish)
  // Clicks on the picture and on the plus and minus buttons bubble up to the card. Without the
  // closest('button') test, one tap on plus would take two units, and a tap on minus or the
  // picture would add one.
  const tap = ({ target }: Event) => isClosed || (target as Element).closest('button') || take()
  // Conditions that fail leave false, 0, null or undefined in the list, and the filter drops them.
  // Vegan is asked first, so a dish marked as both shows only VEGANO.
  const tags = [
    isGone && 'AGOTADO',
    product?.es_vegano ? 'VEGANO' : product?.es_vegetariano && 'VEGETARIANO',
    (dish.opciones_productos?.length || optionGroupsOf(larder(), dish.producto_id).length) && 'OPCIONES',
  ].filter(Boolean)
  // The outline is decided before the dimming: a dish with units in a full course is outlined and
  // not faded.
  return html`<li
    class="flex gap-3 rounded-box bg-base-100 p-2 ${units ? 'outline-2 outline-primary' : isClosed ? 'opacity-60' : ''}"
    data-every-tap
    @click=${tap}
  >
    ${dishPicture(dish, 'size-18', () => showDmItemDetails(dish))}
    <div class="flex min-w-0 flex-1 flex-col">
      <h4 class="leading-snug font-semibold wrap-anywhere" dir="auto">${name}</h4>
      <p class="line-clamp-2 text-sm leading-snug opacity-75 wrap-anywhere" dir="auto">
        ${isLater(dish) ? 'Te lo recordamos, y eliges entonces.' : product?.descripcion}
      </p>
      <div class="mt-auto flex min-h-11 flex-wrap items-center gap-x-1.5 gap-y-1">
        ${tags.map(tag => html`<span class="badge badge-sm">${tag}</span>`)}
        ${dish.suplemento ? html`<span class="font-bold">+${formatPrice(dish.suplemento)}</span>` : nothing}
        <span class="ms-auto flex items-center gap-1">
          ${
            units
              ? html`${less({
                  words: `Quitar ${name}`,
                  take: () => changeMenus(menus => takeBackDish(menus, course.id, dish)),
                })}
                  <b class="min-w-6 text-center text-lg">${units}</b>`
              : nothing
          }
          ${more({ words: `Añadir ${name}`, take, closed: isClosed })}
        </span>
      </div>
    </div>
  </li>`
}

/**
 * A dish with several products only opens their list here, and nothing is taken until one is
 * tapped there. Any other dish is taken at once, by its id alone.
 */
function takeFrom({ id: course }: MenuCourse, dish: MenuDish) {
  if (dish.opciones_productos?.length) return openProducts(course, dish)
  const pick = takeDish({ course, dish: dish.id })
  // The dish is already in the course when its options are asked, so leaving that dialog keeps the
  // dish and does not undo the tap. When the course was full or the dish gone there is no pick,
  // and nothing opens.
  if (pick?._variantOf) openDmPickCustomizer(course, pick.id)
}

// ---------------------------------------------------------------- what it is

const tones = [
  'bg-primary/15',
  'bg-secondary/15',
  'bg-accent/15',
  'bg-info/15',
  'bg-success/15',
  'bg-warning/20',
  'bg-error/10',
]

/** Where there is no picture, the same dish always has the same colour. */
export function dishPicture(dish: MenuDish, size: string, show?: () => void) {
  // The product's picture goes before the dish's own. With || an empty address counts as none,
  // too.
  const address = productOf(dish)?.imagen_url || dish.imagen_libre
  // The character codes of the id are summed and the remainder picks the tone: 'ab' gives 97 + 98
  // = 195, and 195 % 7 = 6, the last of the seven. Adding or removing a tone therefore recolours
  // most dishes.
  const tone = tones[[...dish.id].reduce((sum, sign) => sum + sign.charCodeAt(0), 0) % tones.length]
  const look = `relative grid shrink-0 place-items-center overflow-hidden rounded-field ${size} ${tone}`
  const inside = html`${icon(isLater(dish) ? 'schedule' : 'restaurant', 'text-3xl opacity-50')}${address ? photo(address) : nothing}`
  // Only with a handler does it become a button. In the card that also keeps a tap on the picture
  // from taking the dish; without a handler it is a plain span, as in the details dialog below.
  return show
    ? html`<button class=${look} aria-label="Ver ${dishName(dish, productOf(dish))}" @click=${show}>${inside}</button>`
    : html`<span class=${look}>${inside}</span>`
}

/**
 * A dish whose product is on the page shows that product's details. One without has only its own
 * name, picture and surcharge to show, and sends the diner to the waiter for the rest.
 */
function showDmItemDetails(dish: MenuDish) {
  const product = productOf(dish)
  if (product) return showProductDetails(product.id, { inMenu: true })
  return openDialog(close => ({
    title: dishName(dish),
    close,
    body: html`<div class="grid gap-4 pb-5">
      ${dishPicture(dish, 'h-40 w-full')}
      ${dish.suplemento ? html`<p class="font-bold">+${formatPrice(dish.suplemento)} de suplemento</p>` : nothing}
      <p>
        Plato específico del menú. Pregunta al camarero si tienes alguna duda sobre ingredientes o alérgenos.
      </p>
    </div>`,
  }))
}
