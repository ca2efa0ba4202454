/** A dish that leaves the choice of several products: one tap takes one, and in a full course swaps it. */
import { html, nothing } from 'lit-html'
import {
  addOrSwapProduct,
  type Composition,
  isFull,
  type MenuDish,
  pickedIn,
  pickProduct,
  picksOfDish,
  quotaOf,
} from '../../../../domain/set-menus/index.ts'
import { formatPrice } from '../../currency.ts'
import { openDialog } from '../../kit/index.ts'
import { openModifierSheet } from '../modifiers.ts'
import { optionsOf } from '../restaurant.ts'
import { dishWith, productOf } from './menus.ts'
import { chooseDishes, menuRun } from './run.ts'

/** Stays open until the course is full. */
export function openProductPicker(courseId: string, dishId: string) {
  const run = menuRun()
  const dish = dishWith(courseId, dishId)
  // A dish without a choice of products has nothing to pick here, so no dialog opens.
  if (!run || !dish?.opciones_productos?.length) return
  return openDialog(close => ({
    title: dish.nombre_libre || 'Elegir',
    close,
    body: products(run.composition, courseId, dish, async productId => {
      // Waits for the options sheet as well, so that fullness is judged on the composition after
      // the change. With a quota of 2 and one dish picked, the next product closes the dialog. In
      // a course already full it closes after any tap, even if the sheet was left without an
      // answer.
      await takeProduct(courseId, dishId, productId)
      if (isFull(run.composition, courseId)) close()
    }),
    actions: html`<button class="btn btn-lg btn-block" @click=${() => close()}>Hecho</button>`,
  }))
}

/** A product with options asks for them first. */
export async function takeProduct(courseId: string, dishId: string, productId: string) {
  const dish = dishWith(courseId, dishId)
  const choice = dish?.opciones_productos?.find(({ producto_id }) => producto_id === productId)
  const product = choice && productOf(choice)
  if (!dish || !product) return
  const groups = optionsOf(product)
  // An empty list means there was nothing to ask and goes on to the pick; only a missing answer
  // from the sheet stops here.
  const options = groups.length ? await openModifierSheet(product, groups, { inMenu: true }) : []
  if (!options) return
  const pick = pickProduct(dish, choice, product, options)
  // The change is applied to the composition as it is after the sheet has closed, not to one read
  // before it, so dishes chosen meanwhile are kept.
  chooseDishes(courseId, composition => addOrSwapProduct(composition, courseId, pick))
}

/**
 * Draws the progress line and one button per product. Products that are unknown or inactive get no
 * button, though units picked earlier still count towards the quota.
 */
function products(
  composition: Composition,
  courseId: string,
  dish: MenuDish,
  take: (productId: string) => void,
) {
  // These count the whole course, whereas `picks` below holds only this dish. With 2 of 3 picked
  // the line reads "Faltan 1 · 2/3"; at 3 it offers a swap instead.
  const [picked, quota] = [pickedIn(composition, courseId), quotaOf(composition, courseId)]
  // One product may be spread over several picks, so each button adds up their quantities: picks
  // of 1 and 2 show ×3.
  const picks = picksOfDish(composition, courseId, dish)
  const look = picked >= quota ? 'text-success' : picked ? 'text-accent' : 'text-secondary'
  return html`
    <p class="pb-3 font-medium ${look}">
      ${picked >= quota ? 'Toca otro plato para cambiar' : `Faltan ${quota - picked} · ${picked}/${quota}`}
    </p>
    <div class="grid grid-cols-2 gap-2">
      ${dish.opciones_productos?.map(choice => {
        const product = productOf(choice)
        if (!product || product.activo === false) return nothing
        const units = picks
          .filter(pick => pick.producto_id === product.id)
          .reduce((sum, pick) => sum + pick.qty, 0)
        return html`<button
          class="flex min-h-16 items-center gap-2 rounded-box border-2 p-3 text-left leading-tight active:bg-base-200 ${units ? 'border-primary bg-primary/10' : 'border-base-300'}"
          data-every-tap
          @click=${() => take(product.id)}
        >
          <span class="min-w-0 flex-1">
            <span class="font-medium break-words">${product.nombre}</span>
            <small class="block opacity-70">${choice.suplemento ? `+${formatPrice(choice.suplemento)}` : 'Incluido'}</small>
          </span>
          ${units ? html`<b class="money">×${units}</b>` : nothing}
        </button>`
      })}
    </div>`
}
