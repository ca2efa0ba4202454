/** The restaurants in the care of the rep, with the way into their back office. */
import { html } from 'lit-html'
import { backendClient } from '../shared/backend/index.ts'
import type { ConsoleView } from '../shared/console/index.ts'
import { subscriptionBadge } from '../shared/console/state-badge.ts'
import { dayOf, euros } from '../shared/console/written.ts'
import { iconButton } from '../shared/icon.ts'
import { newList } from '../shared/kit/index.ts'
import { tableView } from '../shared/kit/table.ts'
import { rep } from './session.ts'

/**
 * The table in clients draws from this list, and opening the view loads it. The rep is asked for
 * at each read and not when the module loads, so a rep remembered later is still found; without
 * one, null is sent.
 */
const assigned = newList({
  read: async () => {
    const answer = await backendClient.rpc('comercial_get_clientes', { p_comercial_id: rep()?.id ?? null })
    // A failed answer goes on as it came: there are no rows to map, and the list gets the error
    // itself.
    if (answer.error) return answer
    // The row's id becomes its local_id, even if the backend sent another id, because it is spread
    // first and id is set after it. The local_id stays in the row too, as the button of the last
    // column passes it to impersonate.
    return { ...answer, data: answer.data.map(client => ({ ...client, id: client.local_id })) }
  },
})

/** The tab takes this one's sign-in along; the backend decides whether it opens there. */
export const impersonate = (id: string, name: string) =>
  open(`../admin-panel/?${new URLSearchParams({ impersonate_local_id: id, impersonate_local_name: name })}`)

export const clients: ConsoleView = {
  key: 'clientes',
  label: 'Mis Clientes',
  short: 'Clientes',
  title: 'Mis Clientes',
  sign: 'storefront',
  open: assigned.load,
  // The keys of columns are their headings, in the order shown; the buttons have an empty one. A
  // row without a name shows '—' in the table, while impersonate gets the name just as it is in
  // the row.
  draw: () => html`
    <h2 class="mb-3 text-xl font-bold">Mis Clientes Asignados</h2>
    ${tableView(assigned, {
      columns: {
        Restaurante: { draw: ({ nombre }) => nombre || '—' },
        Plan: {
          width: '7.5rem',
          draw: ({ plan_suscripcion }) => html`<span class="badge">${plan_suscripcion || '—'}</span>`,
        },
        Estado: {
          width: '8.5rem',
          phone: 'beside',
          draw: ({ subscription_status }) => subscriptionBadge(subscription_status),
        },
        Bonus: { width: '4rem', kind: 'amount', draw: ({ bonus_euros }) => euros(bonus_euros, 0) },
        'Fecha venta': { width: '6rem', kind: 'number', draw: ({ fecha_venta }) => dayOf(fecha_venta) },
        '': {
          width: '3rem',
          kind: 'buttons',
          draw: ({ local_id, nombre }) =>
            iconButton('login', 'Entrar al panel del cliente', () => impersonate(local_id, nombre)),
        },
      },
      empty: 'Aun no tienes clientes asignados',
      sign: 'storefront',
    })}`,
}
