/** A dish that leaves the choice of several products: one tap takes one, and in a full course swaps it. */
import { html, nothing } from 'lit-html'
import {
  addOrSwapProduct,
  isFull,
  type MenuDish,
  pickedIn,
  pickProduct,
  picksOfDish,
  quotaOf,
} from '../../../domain/set-menus/index.ts'
import { formatPrice } from '../../shared/currency.ts'
import { modal } from '../../shared/modal.ts'
import { openModifierSheet } from '../order/modifiers.ts'
import { page } from '../state.ts'
import { dishWith, optionsOf, productOf } from './menus.ts'
import { changeRun, chooseDishes, type MenuRun, type Sheet } from './run.ts'

// ---------------------------------------------------------------- handlers

export function openProductPicker(courseId: string, dishId: string) {
  // Opens nothing for a dish that is unknown or has no products to choose from, so the sheet can
  // count on finding its dish.
  if (dishWith(courseId, dishId)?.opciones_productos?.length)
    changeRun({ sheet: { kind: 'products', courseId, dishId } })
}

/**
 * Closing loses nothing: each product taken is already in the composition.
 */
export const _waiterDmClosePicker = () => changeRun({ sheet: null })

/** A product with options asks for them first. */
export function selectProductFromPicker(courseId: string, dishId: string, productId: string) {
  const dish = dishWith(courseId, dishId)
  const choice = dish?.opciones_productos?.find(({ producto_id }) => producto_id === productId)
  const product = choice && productOf(choice)
  if (!dish || !product) return
  // Runs at once for a product without options, or later, when the option sheet answers. That is
  // why the change is handed over as a function of the composition instead of using one read
  // before the wait.
  const take = (options: string[]) => {
    const pick = pickProduct(dish, choice, product, options)
    chooseDishes(courseId, composition => addOrSwapProduct(composition, courseId, pick))
    // Asked after the product is in, so the tap that fills the course closes the sheet. A swap in
    // a course that stays full closes it too.
    if (page.menuRun && isFull(page.menuRun.composition, courseId)) _waiterDmClosePicker()
  }
  // Only the names of the chosen options go on to the pick.
  const groups = optionsOf(product)
  if (groups.length) openModifierSheet(product, groups, options => take(options.map(({ nombre }) => nombre)))
  else take([])
}

// ---------------------------------------------------------------- the sheet

export function productsSheet(
  { composition }: MenuRun,
  { courseId, dishId }: Extract<Sheet, { kind: 'products' }>,
) {
  const dish = dishWith(courseId, dishId) as MenuDish
  // Both numbers are for the whole course, dishes outside this choice included. With 3 of 4 picked
  // the line reads "Faltan 1 · 3/4"; at 4 of 4 it turns to the invitation to swap.
  const [picked, quota] = [pickedIn(composition, courseId), quotaOf(composition, courseId)]
  // Only this dish's picks, for the count on each product. The same product may sit in several
  // picks, say with different options, so their quantities are added: 1 and 2 show ×3.
  const picks = picksOfDish(composition, courseId, dish)
  const look = picked >= quota ? 'text-success' : picked ? 'text-accent' : 'text-secondary'
  // A choice whose product cannot be found gets no button.
  return modal({
    title: dish.nombre_libre || 'Elegir',
    close: _waiterDmClosePicker,
    body: html`
      <p class="pb-3 font-medium ${look}">
        ${picked >= quota ? 'Toca otro plato para cambiar' : `Faltan ${quota - picked} · ${picked}/${quota}`}
      </p>
      <div class="grid grid-cols-2 gap-2">
        ${dish.opciones_productos?.map(choice => {
          const product = productOf(choice)
          if (!product) return nothing
          const units = picks
            .filter(pick => pick.producto_id === product.id)
            .reduce((sum, pick) => sum + pick.qty, 0)
          return html`<button
            class="flex min-h-16 items-center gap-2 rounded-box border-2 p-3 text-left leading-tight active:bg-base-200 ${units ? 'border-primary bg-primary/10' : 'border-base-300'}"
            data-every-tap
            @click=${() => selectProductFromPicker(courseId, dishId, product.id)}
          >
            <span class="min-w-0 flex-1">
              <span class="font-medium break-words">${product.nombre}</span>
              <small class="block opacity-70">${choice.suplemento ? `+${formatPrice(choice.suplemento)}` : 'Incluido'}</small>
            </span>
            ${units ? html`<b class="money">×${units}</b>` : nothing}
          </button>`
        })}
      </div>`,
    actions: html`<button class="btn btn-lg btn-block" @click=${_waiterDmClosePicker}>Hecho</button>`,
  })
}
