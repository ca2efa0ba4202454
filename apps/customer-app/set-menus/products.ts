/** A dish that leaves the choice of several products, such as coffee or tea. */
import { html } from 'lit-html'
import { firstOptions, optionInMenu } from '../../../domain/options.ts'
import {
  isFull,
  type MenuDish,
  optionGroupsOf,
  pickedIn,
  picksOfDish,
  quotaOf,
} from '../../../domain/set-menus/index.ts'
import { formatPrice } from '../../shared/currency.ts'
import { openDialog } from '../../shared/modal.ts'
import { productOf } from '../state.ts'
import { composing, larder } from './composing.ts'
import { askOptions } from './dish-options.ts'
import { takeDish } from './take-dish.ts'

/** Stays open until the course is full. */
export function openProducts(course: string, dish: MenuDish) {
  const menus = composing()
  if (!menus) return
  return openDialog(close => {
    // Read from the menus each time the dialog is built, so that the number left and the counts on
    // the buttons follow what has been taken.
    const { composition } = menus
    // Waits for the options sheet, if there is one. Leaving that sheet takes nothing, and the list
    // stays open for another try. Fullness is then asked of menus.composition, since the
    // composition read above may date from before the take.
    const take = async (product: string) => {
      await takeProduct(course, dish.id, product)
      if (isFull(menus.composition, course)) close()
    }
    // Several picks of this dish can hold the same product with different options, so their
    // quantities are added: 2 and 1 show as ×3.
    const units = (id: string) =>
      picksOfDish(composition, course, dish).reduce(
        (sum, pick) => sum + (pick.producto_id === id ? pick.qty : 0),
        0,
      )
    // The number asked for is what the course still lacks: with a quota of 4 and 3 picked it reads
    // "Elige 1". Products that are not on the page, or not active, get no button.
    return {
      title: dish.nombre_libre || 'Elegir',
      close,
      body: html`<p class="pb-3">Elige ${quotaOf(composition, course) - pickedIn(composition, course)}</p>
        <div class="grid gap-2 pb-5">
          ${dish.opciones_productos?.map(({ producto_id, suplemento }) => {
            const product = productOf({ producto_id })
            return product?.activo
              ? html`<button
                  class="btn btn-lg h-auto min-h-14 justify-between gap-3 py-2 text-start leading-tight"
                  data-every-tap
                  @click=${() => take(producto_id)}
                >
                  <span class="min-w-0 wrap-anywhere" dir="auto">${product.nombre}</span>
                  <span class="shrink-0">${suplemento ? `+${formatPrice(suplemento)}` : ''} ${units(producto_id) ? `×${units(producto_id)}` : ''}</span>
                </button>`
              : ''
          })}
        </div>`,
    }
  })
}

/** A product with options asks for them first. */
async function takeProduct(course: string, dish: string, product: string) {
  // The options are those of the chosen product, not of the dish that offers it.
  const groups = optionGroupsOf(larder(), product)
  const title = productOf({ producto_id: product })?.nombre ?? ''
  // Without groups the answer is an empty list at once and no sheet opens. With groups, the sheet
  // starts from the first options already ticked.
  const chosen = groups.length
    ? await askOptions(title, groups, firstOptions(groups).map(optionInMenu), 'Añadir')
    : []
  // Leaving the sheet gives undefined, which passes through here and stops the next line. An empty
  // list is truthy, so a product without options is still taken.
  const options = chosen?.map(({ grupo: group, nombre: name }) => ({ group, name }))
  if (options) takeDish({ course, dish, product, options })
}
