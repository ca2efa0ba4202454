/** All restaurants of an owner beside each other, with the sales of this month. */
import { html, nothing } from 'lit-html'
import type { Functions } from '../../../domain/rows.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { redraw } from '../../shared/draw.ts'
import { publish } from '../../shared/handlers.ts'
import { icon } from '../../shared/icon.ts'
import { isBusy } from '../../shared/kit/index.ts'
import { oneAtATime } from '../../shared/one-at-a-time.ts'
import { amountIn } from '../../shared/sales/money.ts'
import { heading } from '../heading.ts'
import { signedInEmail } from '../login/account.ts'
import { restaurants } from '../restaurants/list.ts'
import { _switchLocal } from '../restaurants/switch.ts'
import type { View } from '../view.ts'

type Branch = Functions['cifras_por_sede']['answer'][number]

/** People who are in with a PIN, which is good for one restaurant. */
const notSignedIn = 'Usuario no autenticado'

const state = { branches: null as Branch[] | null, failure: '', isLoading: false }

const loadMultiSedeAnalytics = oneAtATime(async () => {
  state.isLoading = true
  redraw()
  const { data, error } = await readBranches()
  Object.assign(state, { branches: data ?? state.branches, failure: error?.message ?? '', isLoading: false })
  redraw()
})

async function readBranches() {
  if (!(await signedInEmail())) return { data: null, error: { message: notSignedIn } }
  await restaurants.load()
  if (!restaurants.rows) return { data: null, error: { message: restaurants.failure } }
  const own = restaurants.rows.filter(restaurant => restaurant.isOwn)
  return backendClient.rpc('cifras_por_sede', { p_locales: own.map(({ id }) => id) })
}

publish({ loadMultiSedeAnalytics })

export const multiSede: View = {
  open: loadMultiSedeAnalytics,
  draw: () => html`
    ${heading(
      'Panel Multi-Sede',
      'Analítica consolidada de todas tus sucursales.',
      html`<button class="btn bg-base-100" ?disabled=${state.isLoading} @click=${loadMultiSedeAnalytics}>
        ${icon('refresh', state.isLoading ? 'animate-spin' : '')} Actualizar
      </button>`,
    )}
    ${totals()}
    <section class="card mt-4 bg-base-100 p-4 lg:p-5">
      <h2 class="mb-3 text-lg font-semibold">Comparativa por Sucursal (Mes actual)</h2>
      ${comparison()}
    </section>`,
}

const mean = (sales: number, orders: number) => (orders ? sales / orders : 0)

/** Sales in several currencies are not added up. */
function totals() {
  const branches = state.branches ?? []
  const isMixed = new Set(branches.map(({ simbolo }) => simbolo)).size > 1
  const money = branches[0] && { ...branches[0], ...(isMixed ? { simbolo: null } : {}) }
  const sales = branches.reduce((sum, { ventas }) => sum + ventas, 0)
  const orders = branches.reduce((sum, { pedidos }) => sum + pedidos, 0)
  const numbers = {
    'Ventas Globales': money && amountIn(money, sales),
    'Pedidos Acumulados': money && orders,
    'Ticket Medio': money && amountIn(money, mean(sales, orders)),
  }
  return html`
    <dl class="grid gap-3 sm:grid-cols-3 lg:gap-4">${Object.entries(numbers).map(
      ([title, value]) => html`<div class="card bg-base-100 p-4 lg:px-5">
        <dt class="text-sm opacity-75">${title}</dt>
        <dd class="money text-4xl wrap-anywhere">${value ?? '—'}</dd>
      </div>`,
    )}</dl>
    ${isMixed ? html`<p class="mt-3 opacity-75">Tus sedes cobran en monedas distintas: sus importes no se suman.</p>` : nothing}`
}

function comparison() {
  const { branches, failure } = state
  if (failure)
    return html`<p class="py-4" role="alert">Error cargando métricas: ${failure}</p>
      ${failure === notSignedIn ? html`<a class="btn self-start" href="/admin-panel/login?force_reauth=1">Iniciar sesión</a>` : nothing}`
  if (!branches)
    return html`<p class="flex items-center gap-3 py-4" role="status">
      <span class="loading loading-spinner"></span> Sincronizando todas las sedes...
    </p>`
  if (!branches.length) return html`<p class="py-4">No hay sucursales asociadas a esta cuenta.</p>`
  return html`<table class="w-full">
    <thead class="text-sm max-sm:sr-only">
      <tr class="border-b border-base-300 text-left">
        ${['Sede', 'Ventas', 'Pedidos', 'Ticket Medio', 'Acción'].map(
          (title, place) =>
            html`<th class="py-2 pr-4 font-semibold ${place ? 'text-right last:pr-0' : ''}">${title}</th>`,
        )}
      </tr>
    </thead>
    <tbody>${branches.map(row)}</tbody>
  </table>`
}

/** On a phone each restaurant is a block of its own, and its numbers name themselves. */
function row(branch: Branch) {
  const { local_id, nombre, ventas, pedidos } = branch
  const number = (title: string, value: unknown) => html`<td
    class="money py-1 text-right max-sm:flex max-sm:justify-between sm:py-3 sm:pr-4"
  >
    <span class="font-sans font-normal opacity-75 sm:hidden" aria-hidden="true">${title}</span>${value}
  </td>`
  return html`<tr class="border-base-300 max-sm:block max-sm:py-3 not-last:border-b">
    <th class="py-1 pr-4 text-left font-semibold wrap-anywhere max-sm:block sm:py-3" scope="row">${nombre}</th>
    ${number('Ventas', amountIn(branch, ventas))} ${number('Pedidos', pedidos)}
    ${number('Ticket Medio', amountIn(branch, mean(ventas, pedidos)))}
    <td class="py-2 text-right max-sm:block">
      <button class="btn max-sm:btn-block" ?disabled=${isBusy('switch')} @click=${() => _switchLocal(local_id)}>
        Gestionar
      </button>
    </td>
  </tr>`
}
