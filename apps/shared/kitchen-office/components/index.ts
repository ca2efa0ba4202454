/** Components, made in advance and used in dishes: sauces, stocks, doughs. */
import { html, nothing } from 'lit-html'
import { fold } from '../../../../domain/fold.ts'
import { backendClient } from '../../backend/index.ts'
import { formatPrice } from '../../currency.ts'
import { redraw } from '../../draw.ts'
import { icon } from '../../icon.ts'
import { idempotencyKey } from '../../idempotency-key.ts'
import { once, searchField } from '../../kit/index.ts'
import { panel } from '../../kit/notice.ts'
import { mayLeaveForm } from '../../kit/page-form.ts'
import { showToast } from '../../toast.ts'
import { costOfComponent, hasMoved, loadRecipes } from '../data.ts'
import { longList, newLongList } from '../long-list.ts'
import { entry, nothingChosen, oldCost, panes, showDetail } from '../panes.ts'
import { type Component, office, openComponent, type Tab } from '../state.ts'
import { componentDetail, fieldsOf, nameField } from './detail.ts'

/**
 * Lives as long as the module, so the search survives redraws and a change of the open component.
 */
const list = newLongList()

/**
 * open reads the data afresh, and draw builds both panes from what office holds at that moment.
 * After a change of office it is therefore enough to call redraw.
 */
export const components: Omit<Tab, 'label'> = {
  open: loadRecipes,
  draw: () => {
    const component = openComponent()
    return panes(
      componentList(),
      component
        ? componentDetail(component)
        : nothingChosen(
            'science',
            'Selecciona una receta o crea una nueva',
            'Salsas, marinadas, fondos, masas… reutilizables en tus platos',
          ),
    )
  },
}

/** Unsaved text in the open component is asked about. */
async function mayLeaveComponent() {
  // With no component open there is nothing to lose, so the answer is yes without a question.
  const component = openComponent()
  return !component || mayLeaveForm(fieldsOf(component))
}

export async function openRecetaDetail(id: string) {
  // Choosing the component that is already open asks nothing and just brings its detail into view
  // again. For another one, a refusal leaves the open id, and with it the typed text, as it was.
  if (id !== office.openComponentId && !(await mayLeaveComponent())) return
  office.openComponentId = id
  showDetail(true)
}

export function filterRecetas(search: string) {
  list.search = search
  redraw()
}

export const createNuevaReceta = () =>
  once('new-component', async () => {
    // Asked before the insert, so that a person who stays with the unsaved text does not leave an
    // unwanted 'Nueva receta' in the list.
    if (!(await mayLeaveComponent())) return
    // The id is made here, so the new row can be opened and its name field found without reading
    // the id from the answer.
    const id = idempotencyKey()
    const { error } = await backendClient.from('recetas_componente').insert({
      id,
      local_id: office.restaurantId,
      nombre: 'Nueva receta',
      rendimiento_cantidad: 1,
      rendimiento_unidad: 'ud',
    })
    if (error) return showToast(`Error: ${error.message}`, 'error')
    // The new row has to be in office.components before its id is opened, or there would be no
    // component to draw and no name to select.
    await loadRecipes()
    await openRecetaDetail(id)
    // its name is typed over the one that it has
    requestAnimationFrame(() => nameField(id)?.select())
  })

function componentList() {
  // Search and text are folded alike, and name and category are searched as one string. An empty
  // search is contained in every string, so it finds all components.
  const wanted = fold(list.search.trim())
  const found = office.components.filter(({ nombre, categoria }) =>
    fold(`${nombre} ${categoria ?? ''}`).includes(wanted),
  )
  return html`
    <div class="flex items-center gap-2 px-3 pb-2">
      ${searchField(list, 'Buscar receta...', { look: 'h-12 flex-1' })}
      <button class="btn btn-primary h-12" @click=${createNuevaReceta}>${icon('add')} Nueva</button>
    </div>
    ${
      found.length
        ? longList(list, found, componentEntry)
        : html`<div class="px-3">
            ${
              office.components.length
                ? panel('science', 'Sin coincidencias')
                : panel('science', 'No hay recetas todavía', 'Pulsa "+ Nueva" para crear la primera')
            }
          </div>`
    }`
}

const componentEntry = (component: Component) => {
  const { id, nombre, categoria, rendimiento_cantidad, rendimiento_unidad, imagen_url } = component
  // This is the cost by today's prices, whereas dishes count the stored total. Where the two have
  // drifted apart, the line below gets the oldCost mark. A cost of 0 shows as a dash, not as a
  // price.
  const cost = costOfComponent(id)
  return entry({
    isOpen: id === office.openComponentId,
    open: () => openRecetaDetail(id),
    picture: imagen_url,
    sign: 'science',
    name: nombre || 'Sin nombre',
    line: html`${hasMoved(component) ? oldCost : nothing} ${categoria ? `${categoria} · ` : nothing}${
      rendimiento_cantidad ? `${rendimiento_cantidad} ${rendimiento_unidad || 'ud'}` : 'Sin rendimiento'
    }`,
    figure: html`<b class="money 2xl:text-2xl">${cost > 0 ? formatPrice(cost) : '—'}</b>`,
  })
}
