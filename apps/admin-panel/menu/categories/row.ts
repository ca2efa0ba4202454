/** A category in the tree, with all that can be changed of it. */
import { html, nothing } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { iconButton } from '../../../shared/icon.ts'
import { grip } from '../../../shared/kit/sortable.ts'
import type { Category } from '../../catalogue.ts'
import { _addSubcategory, _renameCategory } from './names.ts'
import { _deleteCategory, _updateCatParent, changeCategory, childrenOf, roots } from './tree.ts'

/** `isOver`: something would be dropped into it by now. */
export const categoryRow = (category: Category, isOver = false) => html`
  <div
    class="flex flex-wrap items-center gap-x-1 rounded-field border bg-base-100 py-1 pr-1
      ${isOver ? 'border-primary bg-primary/10' : 'border-base-300'}"
    data-onto=${category.parent_id ? nothing : category.id}
  >
    ${grip(category.nombre)} ${colour(category)}
    <button
      class="flex min-h-11 min-w-0 flex-1 basis-28 items-center gap-2 px-2 text-left font-medium"
      type="button"
      title="Click para renombrar"
      data-loose
      @click=${() => _renameCategory(category)}
    >
      <span class="min-w-0 wrap-anywhere">${category.nombre}</span>
      ${category.parent_id ? html`<span class="badge badge-sm shrink-0">SUB</span>` : nothing}
    </button>
    <div class="flex min-w-0 items-center gap-1 max-sm:w-full max-sm:justify-end max-sm:pl-2">
      ${childrenOf(category).length ? nothing : parentChoice(category)} ${priority(category)} ${printOrder(category)}
      ${iconButton('edit', 'Renombrar categoría', () => _renameCategory(category), 'max-sm:hidden')}
      ${
        category.parent_id
          ? nothing
          : iconButton('create_new_folder', `Crear subcategoría dentro de ${category.nombre}`, () =>
              _addSubcategory(category),
            )
      }
      ${iconButton('delete', `Eliminar: ${category.nombre}`, () => _deleteCategory(category))}
    </div>
  </div>`

/**
 * Listens to `change` and not to `input`, so a colour is stored once it is chosen and not at each
 * step through the picker. A category without a colour shows the default, since a colour field
 * cannot be empty; that default is not stored by being shown.
 */
const colour = ({ id, nombre, color }: Category) => html`<input
  class="size-9 shrink-0 cursor-pointer rounded-full border-0 bg-transparent p-0.5"
  type="color"
  title="Color de categoría"
  aria-label="Color de categoría: ${nombre}"
  .value=${color ?? '#6366f1'}
  @change=${({ target }: Event) => changeCategory(id, { color: (target as HTMLInputElement).value })}
/>`

/**
 * `categoryRow` offers this only for a category without children, because moving one that has some
 * would make a third level. The category itself is left out of the choice, and the empty value
 * stands for a root, as in the drop zone. `live` compares with what the browser has selected: if a
 * move is not stored, the next drawing puts the old parent back, where a plain binding would see
 * no change and leave the choice standing.
 */
const parentChoice = (category: Category) => html`<select
  class="select w-40 min-w-0 max-sm:flex-1"
  title="Mover bajo otra raíz o volver a raíz"
  aria-label="Mover ${category.nombre} bajo otra raíz o volver a raíz"
  @change=${({ target }: Event) => _updateCatParent(category.id, (target as HTMLSelectElement).value)}
>
  <option value="" .selected=${live(!category.parent_id)}>— Raíz —</option>
  ${roots()
    .filter(({ id }) => id !== category.id)
    .map(
      ({ id, nombre }) =>
        html`<option value=${id} .selected=${live(id === category.parent_id)}>${nombre}</option>`,
    )}
</select>`

/**
 * The star, its colour and the pressed state all come from the category and not from the click, so
 * they cannot disagree. The new value is the opposite of the one drawn, and the last argument is
 * the message for a change that fails.
 */
const priority = ({ id, nombre, prioridad }: Category) => html`<button
  class="btn btn-ghost btn-square text-xl ${prioridad ? 'text-warning' : 'opacity-60'}"
  type="button"
  aria-pressed=${prioridad}
  aria-label="Prioritaria: ${nombre}"
  title=${
    prioridad
      ? 'Categoría prioritaria — sus comandas suben antes en el KDS. Click para quitar.'
      : 'Marcar como prioritaria (sale antes en el KDS, ej: postres)'
  }
  @click=${() => changeCategory(id, { prioridad: !prioridad }, 'Error al actualizar prioridad')}
>${prioridad ? '★' : '☆'}</button>`

/**
 * The place is brought into 1 to 99 by `placeIn`: "7" stays 7, "150" becomes 99, "-3" becomes 1,
 * and "0" or "abc" becomes 99. The result is written back into the field by hand, because the
 * binding only acts on a changed value: with 99 stored and "abc" typed, the place is 99 again and
 * the words would stay. Focusing selects the old number, so typing replaces it and does not add
 * digits to it.
 */
const printOrder = ({ id, nombre, orden_impresion }: Category) => html`<input
  class="input w-14 shrink-0 px-1 text-center text-base"
  inputmode="numeric"
  autocomplete="off"
  title="Orden de impresión en comanda (1=primero, 99=último)"
  aria-label="Orden de impresión: ${nombre}"
  .value=${String(orden_impresion)}
  @focus=${({ target }: Event) => (target as HTMLInputElement).select()}
  @change=${({ target }: Event) => {
    const field = target as HTMLInputElement
    const place = placeIn(field.value)
    field.value = String(place)
    changeCategory(id, { orden_impresion: place })
  }}
/>`

/** Words and 0 stand for the last place. */
const placeIn = (typed: string) => Math.min(99, Math.max(1, Number.parseInt(typed, 10) || 99))
