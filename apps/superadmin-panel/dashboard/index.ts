/** How many restaurants there are, and who came last. */
import { html } from 'lit-html'
import { backendClient } from '../../shared/backend/index.ts'
import { figureCard } from '../../shared/console/figure-card.ts'
import type { ConsoleView } from '../../shared/console/index.ts'
import { dayOf } from '../../shared/console/written.ts'
import { newList } from '../../shared/kit/index.ts'
import { tableView } from '../../shared/kit/table.ts'

/**
 * Shows how many restaurants are registered and a short table of them. Both are drawn from
 * `registered`, which loadOperatorDashboard fills when the view opens.
 */
const registered = newList({ read: () => backendClient.rpc('superadmin_get_locales'), perPage: 8 })

export const loadOperatorDashboard = () => registered.load()

export const dashboard: ConsoleView = {
  key: 'dashboard',
  label: 'Dashboard',
  short: 'Dashboard',
  title: 'Dashboard',
  sign: 'dashboard',
  open: loadOperatorDashboard,
  // The card counts all rows while the table gets a shallow copy of the list cut to the first
  // eight: with 30 rows the card says 30 and the table has 8. Unread rows stay null in the copy,
  // so the table can still tell them from an empty answer.
  draw: () => html`
    <div class="mb-6 grid gap-4 sm:grid-cols-2 lg:grid-cols-4">
      ${figureCard('Total Locales', registered.rows?.length ?? '—', 'Registrados')}
    </div>
    <h2 class="mb-3 text-xl font-bold">Últimos Registros</h2>
    ${tableView(
      { ...registered, rows: registered.rows?.slice(0, 8) ?? null },
      {
        columns: {
          Restaurante: { draw: ({ nombre }) => nombre || '—' },
          Registrado: { width: '9rem', kind: 'number', draw: ({ creado_en }) => dayOf(creado_en) },
        },
        empty: 'Sin datos',
        sign: 'storefront',
      },
    )}`,
}
