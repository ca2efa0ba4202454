/** The dishes of a course in the form: free ones, products of the menu, and choices among several products. */
import { html, nothing } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { repeat } from 'lit-html/directives/repeat.js'
import { laterDessert } from '../../../../domain/orders/readers.ts'
import { isLater } from '../../../../domain/set-menus/menu.ts'
import { redraw } from '../../../shared/draw.ts'
import { icon } from '../../../shared/icon.ts'
import { idempotencyKey } from '../../../shared/idempotency-key.ts'
import { isBusy, once, photo } from '../../../shared/kit/index.ts'
import { chosenFile, drawnSmall, storeFile } from '../../../shared/kit/picture.ts'
import { grip, sortable } from '../../../shared/kit/sortable.ts'
import { showToast } from '../../../shared/toast.ts'
import { modifierGroups, products, stations } from '../../catalogue.ts'
import { chooseProducts } from './choose-products.ts'
import { type DraftCourse, type DraftDish, type DraftOption, isBlank, newDish } from './draft.ts'
import { addButton, edit, type MenuForm, rowAmount, rowButton, rowText, typeName } from './row-fields.ts'

// ---------------------------------------------------------------- handlers

/** The new dish is typed at once. */
function addDmItem(course: DraftCourse) {
  // The dish joins the draft and is drawn before typeName looks for its field. It counts as blank
  // until something is filled in, and contentOf leaves blank ones out.
  const dish = newDish()
  course.dishes.push(dish)
  redraw()
  typeName(dish)
}

/** A list of dishes is typed without leaving the keyboard: after each one comes the next, after the last a new one. */
export function typeNext(course: DraftCourse, dish?: DraftDish) {
  // Going on from an empty row does nothing, so that pressing on doesn't pile up blank dishes.
  if (dish && isBlank(dish)) return
  // Without a dish the call comes from the name of the course, and the search starts at its first
  // dish; otherwise it starts just after the given one.
  const later = course.dishes.slice(dish ? course.dishes.indexOf(dish) + 1 : 0)
  // Products and the line for a later dessert are passed over, since they are drawn without a name
  // field. In a course with a free soup, a product and a free flan, the soup leads to the flan,
  // and the flan to a new dish.
  const next = later.find(one => one.kind !== 'product' && !isLater(one))
  next ? typeName(next) : addDmItem(course)
}

/** Guests may leave a dessert for later, where it stands among the dishes. */
const lacksLater = ({ nombre, dishes }: DraftCourse) => /postre/i.test(nombre) && !dishes.some(isLater)

/**
 * No flag marks this line: it is a free dish with a set name, which dishRow tells from the others
 * by isLater. Once it is there, lacksLater no longer offers the button.
 */
const addLater = (course: DraftCourse) =>
  edit(() => course.dishes.push(newDish({ nombre_libre: laterDessert })))

async function addProducts(course: DraftCourse) {
  // Nothing is left out here, unlike in addSelectableOption: the same product may stand in a
  // course twice, each time as a dish with an id of its own.
  const chosen = await chooseProducts({ title: course.nombre || 'Platos de la carta' })
  // The name is copied into the dish, so that its row can be drawn without looking the product up.
  // Leaving the dialog gives nothing to go through.
  for (const { id, nombre } of chosen ?? [])
    course.dishes.push(newDish({ kind: 'product', producto_id: id, nombre_libre: nombre }))
  redraw()
}

/** The rest of the row stays, should the person come back to the kind that needs it. */
async function handleDmItemSource(dish: DraftDish, kind: DraftDish['kind']) {
  // The kind isn't changed yet: takeProduct does so only once a product is chosen, so a dish is
  // never a product without an id on this path.
  if (kind === 'product') return takeProduct(dish)
  // A product that becomes free keeps its name as text to start from; only the tie to the product
  // is cut.
  Object.assign(dish, { kind, producto_id: null })
  redraw()
  typeName(dish)
}

async function takeProduct(dish: DraftDish) {
  const [product] = (await chooseProducts({ title: 'Plato de la carta', onlyOne: true })) ?? []
  // Kind, id and name change together, so the row never shows the name of one product with the id
  // of another.
  if (product) Object.assign(dish, { kind: 'product', producto_id: product.id, nombre_libre: product.nombre })
  // Needed even when nothing was chosen: the list of kinds already shows "Carta" on the page, and
  // this drawing sets it back to the kind that the dish still has.
  redraw()
}

async function addSelectableOption(dish: DraftDish) {
  // Products that are already options are left out, because an option has the id of its product,
  // and both the rows and their amount fields are told apart by it.
  const chosen = await chooseProducts({
    title: 'Productos a elegir por el camarero',
    without: dish.options.map(({ id }) => id),
  })
  // An empty supplement is one that costs nothing more. The options that were there keep their
  // place and their amounts.
  dish.options.push(...(chosen ?? []).map(({ id }) => ({ id, suplemento: '' })))
  redraw()
}

/** The photo is stored while the person goes on; saving the menu meanwhile waits for it. */
function uploadDmItemPhoto(form: MenuForm, dish: DraftDish, event: Event) {
  const file = chosenFile(event)
  const id = photoOf(dish)
  // One photo at a time for each dish: a second file is ignored while the first is being stored.
  // Other dishes have ids of their own and can go on in parallel.
  if (!file || isBusy(id)) return
  const { uploads } = form
  // The entry is deleted whether storing succeeds or fails. That can't happen before the next line
  // has set it, as what is given to finally runs later, even if the promise is already settled.
  const storing = once(id, () => storePhoto(dish, file)).finally(() => uploads.delete(id))
  // Kept as a function that hands back the promise already running, so calling it waits for this
  // upload and starts no second one. It resolves to the message of storePhoto, or to undefined
  // when all went well.
  uploads.set(id, () => storing)
}

/**
 * One id for three uses: the busy mark, the entry in uploads and the spinner of photoButton. They
 * must agree, or the button would not show what is going on.
 */
const photoOf = ({ id }: DraftDish) => `${id}-photo`

/** Returns what went wrong. */
async function storePhoto(dish: DraftDish, file: File) {
  const small = await drawnSmall(file, 640)
  // A picture that can't be opened gets an answer of the same shape as a failed upload, so both
  // end in the lines below. Each file gets a fresh key as its name, so a changed photo is stored
  // beside the earlier one and not over it.
  const { data, error } = small
    ? await storeFile(small, 'productos', `menu-items/${idempotencyKey()}.jpg`)
    : { data: null, error: { message: 'no se puede abrir. Prueba con otra, en JPG o PNG.' } }
  // Written only on success: after a failure the dish keeps the photo it had.
  if (data) dish.imagen_libre = data
  if (error) showToast(`Error al subir la foto: ${error.message}`, 'error', 6000)
  return error?.message
}

// ---------------------------------------------------------------- drawing

export const dishList = (form: MenuForm, course: DraftCourse) => html`
  <ul
    class="grid gap-2"
    ${sortable({
      moved: ids => {
        course.dishes = ids.flatMap(id => course.dishes.find(dish => dish.id === id) ?? [])
        redraw()
      },
    })}
  >
    ${repeat(
      course.dishes,
      ({ id }) => id,
      dish =>
        html`<li class="rounded-field bg-base-100 p-1.5" data-id=${dish.id}>${dishRow(form, course, dish)}</li>`,
    )}
  </ul>
  <div class="flex flex-wrap gap-2">
    ${addButton('Añadir Plato a este Pase', () => addDmItem(course), { look: 'bg-base-100' })}
    ${addButton('Elegir de la carta', () => addProducts(course), { sign: 'menu_book', look: 'bg-base-100' })}
    ${lacksLater(course) ? addButton(`Permitir «${laterDessert}»`, addLater(course), { sign: 'schedule', look: 'bg-base-100' }) : nothing}
  </div>`

/**
 * The kind decides what the row holds. A free dish has a station and a photo; a product shows its
 * name as a button; a choice has no supplement of its own, as each option carries one, and dishOf
 * sends 0 for it.
 */
function dishRow(form: MenuForm, course: DraftCourse, dish: DraftDish) {
  const name = dish.nombre_libre || 'plato sin nombre'
  const remove = edit(() => {
    course.dishes = course.dishes.filter(one => one !== dish)
  })
  // Asked only of free dishes, and before the rest is drawn, so this line gets neither a name
  // field nor an amount. Both kinds of row share the same remove.
  if (dish.kind === 'free' && isLater(dish)) return laterRow(remove)
  return html`
    <div class="flex flex-wrap items-start gap-1.5">
      ${grip(name)}
      <div class="min-w-40 flex-1">${dish.kind === 'product' ? productName(dish) : nameField(form, course, dish)}</div>
      <span class="sm:order-last">${rowButton('delete', `Quitar ${name}`, remove)}</span>
      <div class="flex flex-wrap items-start gap-1.5 max-sm:basis-full">
        ${kindChoice(dish, name)} ${dish.kind === 'free' ? [stationChoice(dish, name), photoButton(form, dish)] : nothing}
        ${
          dish.kind === 'choice'
            ? nothing
            : rowAmount(form, {
                id: `${dish.id}-surcharge`,
                label: `Suplemento de ${name}`,
                value: dish.suplemento,
                typed: text => {
                  dish.suplemento = text
                },
              })
        }
      </div>
    </div>
    ${dish.kind === 'choice' ? optionList(form, dish) : nothing}`
}

/** The line for a later dessert is no dish: there is nothing to cook, and nothing to pay. */
const laterRow = (remove: () => void) => html`
  <div class="flex items-center gap-1.5">
    ${grip(laterDessert)}
    <p class="min-w-0 flex-1 px-2 leading-tight">
      <b class="font-medium">${laterDessert}</b>
      <span class="block text-sm opacity-75">El cliente puede elegir el postre cuando llegue el momento.</span>
    </p>
    ${rowButton('delete', `Quitar ${laterDessert}`, remove)}
  </div>`

const nameField = (form: MenuForm, course: DraftCourse, dish: DraftDish) =>
  rowText(form, {
    id: `${dish.id}-name`,
    label: 'Nombre del plato',
    placeholder: dish.kind === 'choice' ? 'Nombre (ej: Maki del día)' : 'Nombre del plato',
    value: dish.nombre_libre,
    typed: text => {
      dish.nombre_libre = text
    },
    // Passes the dish along, so that typeNext goes on from this row and not from the top of the
    // course.
    next: () => typeNext(course, dish),
    // undefined means that the row is fine. A blank row passes because it isn't stored, and a
    // choice with products may go without a name. A free dish with just "2" as its supplement is
    // not blank, so it gets the message.
    check: text =>
      text.trim() || isBlank(dish) || (dish.kind === 'choice' && dish.options.length)
        ? undefined
        : 'Escribe el nombre o quita el plato.',
  })

/** Its name is the product's; a tap takes another one. */
const productName = (dish: DraftDish) => html`
  <button
    class="btn btn-ghost h-auto min-h-(--size) w-full justify-start px-2 py-1 text-left text-base leading-tight font-medium"
    type="button"
    title="Cambiar el plato"
    @click=${() => takeProduct(dish)}
  >
    <span class="min-w-0 wrap-break-word">${dish.nombre_libre}</span>
  </button>
  <div class="px-2">${freeOptions(dish.producto_id)}</div>`

/** Guests choose them in the menu, too, at no extra price. */
function freeOptions(productId: string | null) {
  // With no such product, or before the products are loaded, the list of groups is empty and no
  // note is drawn.
  const { modificadores_ids = [] } = products.rows?.find(({ id }) => id === productId) ?? {}
  // One option with a price other than 0 in a group of this product is enough for the note. A
  // price of 0 counts as none.
  const hasPricedOptions = modifierGroups.rows?.some(
    ({ id, opciones }) => modificadores_ids.includes(id) && opciones.some(({ precio }) => Number(precio)),
  )
  return hasPricedOptions
    ? html`<small class="block text-sm leading-tight opacity-75">En el menú, sus opciones no se cobran</small>`
    : nothing
}

/** On a phone a free dish has room for the sign alone. */
const kindWidths = { choice: 'w-44', product: 'w-30', free: 'w-30 max-sm:w-15 max-sm:text-clip' }

/**
 * live compares with what the page shows and not with what was drawn last. When the person picks
 * "Carta" and then leaves the dialog, dish.kind has not changed, and without live the list would
 * stay on "Carta".
 */
const kindChoice = (dish: DraftDish, name: string) => html`<select
  class="select ${kindWidths[dish.kind]} text-base"
  aria-label="Tipo de ${name}"
  .value=${live(dish.kind)}
  @change=${({ target }: Event) => handleDmItemSource(dish, (target as HTMLSelectElement).value as DraftDish['kind'])}
>
  <option value="free">📝 Libre</option>
  <option value="choice">📋 Seleccionable</option>
  <option value="product">🍽 Carta</option>
</select>`

/**
 * The choice is marked on the options, as they may be drawn later than the list itself, once the
 * stations are loaded. The empty value stands for no station and is sent as null.
 */
const stationChoice = (dish: DraftDish, name: string) => html`<select
  class="select w-36 text-base max-sm:min-w-0 max-sm:flex-1 max-sm:ps-2"
  aria-label="Estación de ${name}"
  @change=${({ target }: Event) => {
    dish.estacion_id = (target as HTMLSelectElement).value
    redraw()
  }}
>
  <option value="">🍽 Estacion</option>
  ${stations.rows?.map(({ id, nombre }) => html`<option value=${id} .selected=${id === dish.estacion_id}>${nombre}</option>`)}
</select>`

/**
 * The label acts as the button, with the file field hidden from sight inside it but still within
 * reach of the keyboard. While a photo is being stored, a spinner takes the place of the sign and
 * of any earlier photo.
 */
function photoButton(form: MenuForm, dish: DraftDish) {
  const words = dish.imagen_libre ? 'Cambiar foto' : 'Subir foto del plato'
  return html`<label
    class="btn btn-square relative overflow-hidden has-focus-visible:outline-2 has-focus-visible:outline-offset-2"
    title=${words}
  >
    <input
      class="sr-only"
      type="file"
      accept="image/*"
      aria-label=${words}
      @change=${(event: Event) => uploadDmItemPhoto(form, dish, event)}
    />
    ${
      isBusy(photoOf(dish))
        ? html`<span class="loading loading-spinner"></span>`
        : [icon('photo_camera', 'opacity-70'), dish.imagen_libre ? photo(dish.imagen_libre) : nothing]
    }
  </label>`
}

// ---------------------------------------------------------------- a choice

const optionList = (form: MenuForm, dish: DraftDish) => html`
  <div class="mt-2 grid gap-2 rounded-field bg-base-200 p-3">
    <p class="text-sm font-medium">Productos a elegir por el camarero:</p>
    ${repeat(
      dish.options,
      ({ id }) => id,
      option => optionRow(form, dish, option),
    )}
    ${addButton('Añadir productos', () => addSelectableOption(dish), { look: 'bg-base-100' })}
  </div>`

function optionRow(form: MenuForm, dish: DraftDish, option: DraftOption) {
  // An option holds only an id and a supplement, so its name is looked up at each drawing. If the
  // product isn't in the catalogue, or that isn't loaded yet, the id is shown instead and the row
  // can still be removed.
  const name = products.rows?.find(({ id }) => id === option.id)?.nombre ?? option.id
  return html`<div class="flex items-start gap-1.5">
    <span class="min-w-0 flex-1 self-center leading-tight wrap-break-word">${name}${freeOptions(option.id)}</span>
    ${rowAmount(form, {
      id: `${dish.id}-${option.id}`,
      label: `Suplemento de ${name}`,
      value: option.suplemento,
      typed: text => {
        option.suplemento = text
      },
    })}
    ${rowButton(
      'close',
      `Quitar ${name}`,
      edit(() => {
        dish.options = dish.options.filter(one => one !== option)
      }),
    )}
  </div>`
}
