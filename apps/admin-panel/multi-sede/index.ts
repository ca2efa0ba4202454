/** All restaurants of an owner beside each other, with the sales of this month. */
import { html, nothing } from 'lit-html'
import type { Functions } from '../../../domain/rows.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { publish } from '../../shared/handlers.ts'
import { icon } from '../../shared/icon.ts'
import { isBusy, newList, once } from '../../shared/kit/index.ts'
import { tableView } from '../../shared/kit/table.ts'
import { amountIn } from '../../shared/sales/money.ts'
import { heading } from '../heading.ts'
import { signedInEmail } from '../login/account.ts'
import { restaurants } from '../restaurants/list.ts'
import { _switchLocal } from '../restaurants/switch.ts'
import { needsAccount, signInLink } from '../restaurants/with-account.ts'
import type { View } from '../view.ts'

/**
 * The backend names each row by local_id. The id is added in the read below, and the button of
 * each table row uses it to switch to that restaurant.
 */
type Branch = Functions['cifras_por_sede']['answer'][number] & { id: string }

/** People who are in with a PIN, which is good for one restaurant. */
const notSignedIn = 'Usuario no autenticado'

/**
 * Has the shape of a failed backend answer, so the read below can fail before any call to the
 * figures and be handled like every other failure. The message is what draw later compares.
 */
const unread = (message: string) => ({
  data: null,
  error: { code: '', message, details: null, hint: null },
  count: null,
})

/**
 * The steps depend on each other: first the account, then its restaurants, then the figures for
 * those of them that are its own. Failing at one step keeps the later ones from running.
 */
const branches = newList<Branch>({
  async read() {
    if (!(await signedInEmail())) return unread(notSignedIn)
    await restaurants.load()
    // The reason why the restaurants could not be read is handed on as this list's own failure.
    if (!restaurants.rows) return unread(restaurants.failure)
    const own = restaurants.rows.filter(restaurant => restaurant.isOwn)
    const answer = await backendClient.rpc('cifras_por_sede', { p_locales: own.map(({ id }) => id) })
    return answer.error ? answer : { ...answer, data: answer.data.map(row => ({ ...row, id: row.local_id })) }
  },
})

/**
 * The list itself is the key of once, and isBusy asks with the same key; that is what disables the
 * refresh button and spins its icon.
 */
const loadMultiSedeAnalytics = () => once(branches, branches.load)

publish({ loadMultiSedeAnalytics })

export const multiSede: View = {
  open: loadMultiSedeAnalytics,
  // Only the missing account replaces the page with the sign-in. Other failures stay with the
  // table, which has its own text for them.
  draw: () => html`
    ${heading(
      'Panel Multi-Sede',
      'Analítica consolidada de todas tus sucursales.',
      html`<button class="btn bg-base-100" ?disabled=${isBusy(branches)} @click=${loadMultiSedeAnalytics}>
        ${icon('refresh', isBusy(branches) ? 'animate-spin' : '')} Actualizar
      </button>`,
    )}
    ${branches.failure === notSignedIn ? withoutAccount() : [totals(), comparison()]}`,
}

const withoutAccount = () => html`
  <section class="card items-start gap-4 bg-base-100 p-5">
    ${needsAccount('Aquí comparas las ventas de todos tus restaurantes.')} ${signInLink('')}
  </section>`

/**
 * Without orders the mean is 0, where a plain division would give NaN.
 */
const mean = (sales: number, orders: number) => (orders ? sales / orders : 0)

/** Sales in several currencies are not added up. */
function totals() {
  const rows = branches.rows ?? []
  const isMixed = new Set(rows.map(({ simbolo }) => simbolo)).size > 1
  // The first row lends its currency to the totals. If the symbols differ, simbolo is null so that
  // no single currency is claimed; without rows money is undefined and all three figures become a
  // dash.
  const money = rows[0] && { ...rows[0], ...(isMixed ? { simbolo: null } : {}) }
  const sales = rows.reduce((sum, { ventas }) => sum + ventas, 0)
  const orders = rows.reduce((sum, { pedidos }) => sum + pedidos, 0)
  // The mean is taken from the totals, not from the means of the branches: 1000 from 10 orders and
  // 300 from 30 give 1300 / 40 = 32.5, not the 55 between 100 and 10.
  const numbers = {
    'Ventas Globales': money && amountIn(money, sales),
    'Pedidos Acumulados': money && orders,
    'Ticket Medio': money && amountIn(money, mean(sales, orders)),
  }
  // The dash stands for null or undefined only, so a month with 0 orders is still shown as 0.
  return html`
    <dl class="grid gap-3 sm:grid-cols-3 lg:gap-4">${Object.entries(numbers).map(
      ([title, value]) => html`<div class="card bg-base-100 p-4 lg:px-5">
        <dt class="text-sm opacity-75">${title}</dt>
        <dd class="money text-4xl wrap-anywhere">${value ?? '—'}</dd>
      </div>`,
    )}</dl>
    ${isMixed ? html`<p class="mt-3 opacity-75">Tus sedes cobran en monedas distintas: sus importes no se suman.</p>` : nothing}`
}

/**
 * Columns sort by the raw value in by, not by the text that draw makes of it, so amounts are
 * ordered as numbers. While one switch is running, the buttons of all rows are disabled, as they
 * share the key "switch".
 */
const comparison = () => html`
  <section class="card mt-4 bg-base-100 pt-4">
    <h2 class="px-4 text-lg font-semibold">Comparativa por Sucursal (Mes actual)</h2>
    <p class="mb-3 px-4 text-sm opacity-75">Cuenta también los pedidos que aún no se han cobrado.</p>
    ${tableView(branches, {
      columns: {
        Sede: {
          width: 'minmax(0,2fr)',
          draw: ({ nombre }) => html`<b class="font-semibold">${nombre}</b>`,
          by: ({ nombre }) => nombre,
        },
        Ventas: {
          kind: 'amount',
          draw: branch => amountIn(branch, branch.ventas),
          by: ({ ventas }) => ventas,
        },
        Pedidos: { kind: 'amount', draw: ({ pedidos }) => pedidos, by: ({ pedidos }) => pedidos },
        'Ticket Medio': { kind: 'amount', draw: branch => amountIn(branch, meanOf(branch)), by: meanOf },
        Acción: {
          width: '8rem',
          kind: 'buttons',
          draw: ({
            id,
          }) => html`<button class="btn" ?disabled=${isBusy('switch')} @click=${() => _switchLocal(id)}>
              Gestionar
            </button>`,
        },
      },
      isInCard: true,
      loading: 'Sincronizando todas las sedes...',
      failed: 'Error cargando métricas',
      empty: 'No hay sucursales asociadas a esta cuenta.',
      sign: 'domain',
    })}
  </section>`

/**
 * Serves both the drawing and the sorting of its column, so the order always fits the figures
 * shown.
 */
const meanOf = ({ ventas, pedidos }: Branch) => mean(ventas, pedidos)
