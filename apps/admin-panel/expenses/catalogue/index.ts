/** The catalogue of supplier prices for each product, and how they have changed. */
import { html, nothing } from 'lit-html'
import type { Rows } from '../../../../domain/rows.ts'
import { inField } from '../../../../domain/typed-number.ts'
import { backendClient } from '../../../shared/backend/index.ts'
import { redraw } from '../../../shared/draw.ts'
import { iconButton } from '../../../shared/icon.ts'
import {
  busyLabel,
  deleteRow,
  newList,
  numberIn,
  once,
  percentageIn,
  searchField,
} from '../../../shared/kit/index.ts'
import { tableView } from '../../../shared/kit/table.ts'
import { showToast } from '../../../shared/toast.ts'
import { page } from '../../state.ts'
import { gdRefreshAlerts } from '../alerts.ts'
import { gdMoney } from '../money.ts'
import type { Tab } from '../tab.ts'
import { pendingMatches, pendingView } from './pending.ts'

type Product = Rows['productos_catalogo']

const products = newList({
  read: () =>
    backendClient
      .from('productos_catalogo')
      .select()
      .eq('local_id', page.adminLocalId)
      .order('actualizado_el', { ascending: false }),
  words: ({ nombre_display }) => [nombre_display],
})

/**
 * The keys are the values of `filter`, the words are the button labels. A further key would load
 * and show the whole catalogue until `gdLoadCatalogo` and the table's row filter know about it.
 */
const filters = { todos: 'Todos', alertas: '⚠️ Con alerta', pendientes: 'Revisar pendientes 🔎' }
let filter: keyof typeof filters = 'todos'

/**
 * Looks at `filter` when it is called, so the same function serves for opening the tab, switching
 * the filter and reloading after a change.
 */
const gdLoadCatalogo = () => (filter === 'pendientes' ? pendingMatches : products).load()

export const catalogueTab: Tab = {
  open: gdLoadCatalogo,
  // A click on a filter redraws before it loads, so the pressed button shows at once and the rows
  // follow. The search field belongs to `products` and is left out where the pending matches are
  // shown.
  draw: () => html`
    <div class="mb-4 flex flex-wrap gap-3">
      <div class="flex flex-wrap gap-2" role="group" aria-label="Mostrar">
        ${Object.entries(filters).map(
          ([key, words]) => html`<button
            class="btn ${key === filter ? 'btn-primary' : 'bg-base-100'}"
            aria-pressed=${key === filter}
            @click=${() => {
              filter = key as typeof filter
              products.page = 0
              redraw()
              gdLoadCatalogo()
            }}
          >${words}</button>`,
        )}
      </div>
      ${filter === 'pendientes' ? nothing : searchField(products, 'Buscar producto...')}
    </div>
    ${filter === 'pendientes' ? pendingView(gdLoadCatalogo) : catalogue()}`,
}

const catalogue = () =>
  tableView(products, {
    columns: {
      Producto: {
        draw: ({ nombre_display, variacion_pendiente_revision }) => html`${nombre_display}
          ${variacion_pendiente_revision ? html`<span class="badge badge-error badge-sm">ALERTA</span>` : nothing}`,
      },
      'Unid.': { width: '4rem', draw: ({ unidad_base }) => unidad_base },
      'Precio actual': {
        width: '7rem',
        kind: 'amount',
        draw: ({ precio_ultimo }) => gdMoney(precio_ultimo),
      },
      Anterior: {
        width: '7rem',
        kind: 'amount',
        // A previous price of 0 is shown as a dash, just like a missing one.
        draw: ({ precio_anterior }) => (precio_anterior ? gdMoney(precio_anterior) : '—'),
      },
      Variación: {
        width: '6rem',
        kind: 'amount',
        draw: ({ ultima_variacion_pct }) => variation(ultima_variacion_pct ?? 0),
      },
      Umbral: { width: '6rem', draw: threshold },
      '': { width: '10rem', kind: 'buttons', draw: actions },
    },
    // Works on rows already loaded: outside "alertas" the first test is true and each row passes.
    filter: product => filter !== 'alertas' || product.variacion_pendiente_revision,
    empty: 'El catálogo está vacío. Sube facturas para alimentarlo automáticamente.',
    sign: 'sell',
  })

/**
 * `.value` is bound without `live`, so a redraw leaves half-typed text alone as long as the stored
 * threshold is the same. For that reason `gdUpdateUmbral` is handed the input itself and writes
 * the stored value back by hand.
 */
const threshold = (product: Product) => html`<input
  class="input w-20 text-base"
  inputmode="decimal"
  aria-label="Umbral: ${product.nombre_display}"
  title="% mínimo para disparar alerta"
  .value=${inField(product.umbral_alerta_pct)}
  @change=${(event: Event) => gdUpdateUmbral(product, event.target as HTMLInputElement)}
/>`

const actions = ({ id, variacion_pendiente_revision }: Product) => html`
  ${
    variacion_pendiente_revision
      ? html`<button class="btn btn-primary mr-2" @click=${() => gdResolveAlert(id)}>
          ${busyLabel(id, 'Aceptar', 'Aceptar')}
        </button>`
      : nothing
  }
  ${iconButton('delete', 'Eliminar del catálogo', () => gdDeleteProducto(id))}`

/**
 * The arrow carries the direction, so the number is shown without its sign: 3.27 becomes "↑ 3.3%"
 * and -3.27 becomes "↓ 3.3%". Anything from -0.1 to 0.1, both included, counts as unchanged and
 * gets the dash. A rise has the error colour because it is a price the restaurant pays.
 */
function variation(change: number) {
  const [arrow, colour] =
    change > 0.1 ? ['↑', 'text-error'] : change < -0.1 ? ['↓', 'text-success'] : ['—', 'opacity-75']
  return html`<span class=${colour}>${arrow} ${Math.abs(change).toFixed(1)}%</span>`
}

// ---------------------------------------------------------------- changes

async function gdUpdateUmbral(product: Product, field: HTMLInputElement) {
  // Empty text and numbers below zero fall back to 5. A NaN fails the comparison too and ends at
  // the same default, while 0 passes and goes on to `percentageIn`.
  const umbral_alerta_pct = field.value.trim() && numberIn(field.value) >= 0 ? percentageIn(field.value) : 5
  const { error } = await backendClient
    .from('productos_catalogo')
    .update({ umbral_alerta_pct })
    .eq('id', product.id)
  if (error) showToast(`Error: ${error.message}`, 'error')
  else {
    // The row in memory changes only after the backend has accepted. After an error it keeps the
    // old threshold, which the last line of the method then puts back into the field.
    product.umbral_alerta_pct = umbral_alerta_pct
    showToast(`Umbral actualizado a ${umbral_alerta_pct}%`)
  }
  // what is stored, whatever has been typed
  field.value = inField(product.umbral_alerta_pct)
}

/**
 * The product's id is also the key that `busyLabel` reads in `actions`, so the two must stay the
 * same.
 */
const gdResolveAlert = (id: string) =>
  once(id, async () => {
    const { error } = await backendClient
      .from('productos_catalogo')
      .update({ variacion_pendiente_revision: false })
      .eq('id', id)
    if (error) showToast(`Error: ${error.message}`, 'error')
    else showToast('Alerta marcada como revisada')
    // Runs after a refusal as well, so the screen shows what is stored. Under "alertas" an
    // accepted product drops out of the table, because its flag comes back false.
    await Promise.all([gdLoadCatalogo(), gdRefreshAlerts()])
  })

/**
 * The alerts are refreshed only after a deletion that went through, since the product may have
 * carried one of them.
 */
async function gdDeleteProducto(id: string) {
  if (!(await deleteRow('productos_catalogo', id, forGood, products))) return
  showToast('Producto eliminado del catálogo')
  gdRefreshAlerts()
}

const forGood = `¿Eliminar este producto del catálogo?

(Se borra también su histórico de precios. Si vuelve a aparecer en una factura futura se creará como nuevo.)`
