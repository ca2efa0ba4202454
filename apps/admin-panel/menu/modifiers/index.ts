/** Groups of options that a dish can have: how the meat is done, what else goes on the pizza. */
import { html, nothing } from 'lit-html'
import { formatPrice } from '../../../shared/currency.ts'
import { publish } from '../../../shared/handlers.ts'
import { icon, iconButton } from '../../../shared/icon.ts'
import { deleteRow, listView } from '../../../shared/kit/index.ts'
import { type ModifierGroup, modifierGroups, products } from '../../catalogue.ts'
import { heading } from '../../heading.ts'
import { openGroup } from './form.ts'

/**
 * `load` is called here without its object, so it must not rely on `this`.
 */
const initModificadores = modifierGroups.load
const _getAllMods = () => modifierGroups.rows ?? []

/**
 * Without an id the form opens empty, for a new group.
 */
async function _editMod(id?: string) {
  const group = _getAllMods().find(one => one.id === id)
  // An id that is no longer in the list opens nothing; otherwise the form for a new group would
  // appear in place of the one asked for.
  if (id && !group) return
  if (await openGroup(group)) initModificadores()
}

/**
 * The question tells how many of the loaded products offer the group. With three of them it adds
 * "3 platos dejarán de ofrecerlo", and with none, or with products not loaded, that sentence is
 * left out.
 */
function _deleteMod(id: string) {
  const dishes = (products.rows ?? []).filter(({ modificadores_ids }) =>
    modificadores_ids.includes(id),
  ).length
  // `dishes &&` gives the number 0 when there are none, and `loss || ''` below keeps that 0 out of
  // the question.
  const loss = dishes && `\n\n${dishes === 1 ? 'Un plato dejará' : `${dishes} platos dejarán`} de ofrecerlo.`
  return deleteRow('modificadores', id, `Eliminar este grupo de modificadores?${loss || ''}`, modifierGroups)
}

publish({ initModificadores, _getAllMods, _editMod, _deleteMod })

export const modifiersTab = () => html`
  ${heading(
    'Modificadores ⚙️',
    'Crea grupos de opciones/extras que se asignan a platos (punto de la carne, extras, etc.).',
    html`<button class="btn btn-primary" @click=${() => _editMod()}>${icon('add')} Nuevo Grupo</button>`,
  )}
  ${listView(modifierGroups, {
    draw: card,
    look: 'grid gap-4 sm:grid-cols-2 xl:grid-cols-3',
    skeleton: 'h-40',
    empty: 'Sin grupos de modificadores',
    sign: 'tune',
    next: html`<p class="opacity-75">Crea grupos como "Punto de la carne", "Extras pizza", "Sin ingredientes"...</p>`,
  })}`

/**
 * The buttons hand on the id alone, so `_editMod` takes the row from the list as it is at the
 * click. Whatever is not "radio" is shown as multiple, the same rule that `openGroup` follows.
 */
const card = ({ id, nombre, tipo, opciones }: ModifierGroup) => html`
  <article class="card h-full gap-3 bg-base-100 p-4">
    <div class="flex items-start gap-2">
      <div class="min-w-0 flex-1">
        <h2 class="text-lg font-semibold wrap-anywhere">${nombre}</h2>
        <p class="text-sm opacity-75">${tipo === 'radio' ? '📍 Unica eleccion' : '☑️ Multiple eleccion'}</p>
      </div>
      ${iconButton('edit', `Editar: ${nombre}`, () => _editMod(id))}
      ${iconButton('delete', `Eliminar: ${nombre}`, () => _deleteMod(id))}
    </div>
    ${
      opciones.length
        ? html`<ul class="flex flex-wrap gap-2">${opciones.map(option)}</ul>`
        : html`<p class="opacity-75">Sin opciones aún</p>`
    }
  </article>`

/**
 * A price that is null, 0 or no number shows no amount, as none of these is greater than 0. A
 * price of 1.5 appears with a plus sign, since it is added to that of the dish.
 */
const option = ({ nombre, precio }: ModifierGroup['opciones'][number]) => html`<li
  class="badge h-auto min-h-7 max-w-full py-0.5"
>
  <span class="min-w-0 wrap-anywhere">${nombre}</span>
  ${Number(precio) > 0 ? html`<b class="money text-sm">+${formatPrice(precio)}</b>` : nothing}
</li>`
