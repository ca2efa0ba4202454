/** The restaurants that a sales rep has brought, those that have left too. */
import { html } from 'lit-html'
import { subscriptionBadge } from '../../shared/console/state-badge.ts'
import { euros } from '../../shared/console/written.ts'
import { publish } from '../../shared/handlers.ts'
import { openDialog, stepOutOfDialog } from '../../shared/kit/index.ts'
import { table } from '../../shared/kit/table.ts'
import { reps } from '../reps-list.ts'
import { openRestaurantDetail } from '../restaurants/detail.ts'
import { salesFigures } from './data.ts'
import type { Sale } from './figures.ts'

/**
 * Opens a wide dialog with the sales of one rep, looked up by id among the reps already loaded; an
 * id that is not there opens nothing. The dialog's content comes from a callback that takes its
 * figures from salesFigures and hands the sales to the shared table. From a row, the last column
 * leads on to the restaurant's own page.
 */
export function openComercialRestaurantesModal(id: string) {
  const rep = reps.rows?.find(one => one.id === id)
  if (!rep) return
  return openDialog(close => {
    // Worked out inside the callback, so the figures are taken anew each time it runs, though for
    // the rep object found at opening.
    const { sales, active, monthly } = salesFigures(rep)
    return {
      title: `Restaurantes de ${rep.nombre}`,
      size: 'wide',
      close,
      body: html`
        <p class="mb-4 opacity-75">
          ${
            active
              ? `${active} restaurante(s) activo(s) · ${euros(monthly, 0)}/mes recurrente`
              : 'Este comercial todavía no tiene restaurantes asignados.'
          }
        </p>
        ${
          sales.length
            ? html`<div class="-mx-4">${table(
                sales.map(sale => ({ ...sale, id: sale.local_id })),
                { columns, isWide: true, isInCard: true },
              )}</div>`
            : html`<p class="py-8 text-center">Sin restaurantes activos. Asigna uno desde la sección Restaurantes.</p>`
        }`,
      actions: html`<button class="btn btn-lg" @click=${() => close()}>Cerrar</button>`,
    }
  })
}
publish({
  openComercialRestaurantesModal,
  closeComercialRestaurantesModal: stepOutOfDialog,
})

/**
 * The type is taken from the table's own second parameter, so each draw gets a Sale with the id
 * that was added from local_id. Rows and columns have to agree on that added field.
 */
const columns: Parameters<typeof table<Sale & { id: string }>>[1]['columns'] = {
  Restaurante: { draw: ({ nombre }) => nombre || '—' },
  Plan: {
    width: '8rem',
    draw: ({ plan_vendido }) => html`<span class="badge badge-soft">${plan_vendido || '—'}</span>`,
  },
  Periodo: { width: '6rem', draw: ({ periodo }) => periodo || '—' },
  'MRR aporta': {
    width: '7rem',
    kind: 'amount',
    draw: ({ precio_mensual }) => `${euros(precio_mensual, 0)}/mes`,
  },
  Estado: {
    width: '8rem',
    draw: ({ subscription_status }) => subscriptionBadge(subscription_status),
  },
  Ficha: {
    width: '5rem',
    kind: 'buttons',
    // This id is the sale's local_id, so the button opens the restaurant and not the sale. A
    // missing name is passed on as empty text.
    draw: ({ id, nombre }) =>
      html`<button class="btn btn-ghost px-2" @click=${() => openRestaurantDetail(id, nombre ?? '')}>Ficha</button>`,
  },
}
