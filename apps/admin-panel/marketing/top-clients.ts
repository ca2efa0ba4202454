/** The members of the club: the first three on a podium, the others below each other, and any of them by a search. */
import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { formatPrice } from '../../shared/currency.ts'
import { icon } from '../../shared/icon.ts'
import { notRead } from '../../shared/kit/notice.ts'
import type { View } from '../view.ts'
import { openClientCard } from './card.ts'
import type { Gift } from './gifts.ts'
import { avatar, nameOf, segmentBadge } from './looks.ts'
import { loadRanking, type Member, metrics, rank, ranking, showMore } from './members.ts'

export const topClients: View = {
  open: loadRanking,
  draw: () => html`
    <div class="mb-4 flex flex-wrap items-end gap-3">
      <div class="min-w-0 flex-1 basis-48">
        <h2 class="text-lg font-bold">${ranking.found ? 'Directorio de Socios' : 'Top Clientes'}</h2>
        <p class="opacity-75">Miembros del Club</p>
      </div>
      ${search()} ${order()}
    </div>
    ${notRead('No se ha podido leer la lista de socios.', ranking.failure, loadRanking)}
    ${ranking.members ? list(ranking.members) : ranking.failure ? nothing : html`<div class="skeleton h-96" aria-busy="true"></div>`}`,
}

const search = () => html`
  <label class="input w-full text-base sm:w-80">
    ${icon('search', 'opacity-60')}
    <input
      type="search"
      placeholder="Buscar por email o nombre..."
      aria-label="Buscar por email o nombre"
      autocomplete="off"
      .value=${ranking.search}
      @input=${({ target }: Event) => rank({ search: (target as HTMLInputElement).value })}
    />
  </label>`

const order = () => html`
  <div class="tabs tabs-box w-full flex-nowrap bg-base-300/60 sm:w-fit" role="group" aria-label="Ordenar por">
    ${Object.entries(metrics).map(
      ([metric, { label }]) => html`<button
        class="tab flex-1 px-3 text-base-content ${metric === ranking.metric ? 'tab-active font-semibold' : ''}"
        aria-pressed=${metric === ranking.metric}
        @click=${() => rank({ metric: metric as keyof typeof metrics })}
      >${label}</button>`,
    )}
  </div>`

function list(members: Member[]) {
  if (!members.length)
    return html`<div class="card items-center gap-3 bg-base-100 px-6 py-12 text-center">
      ${icon('group', 'text-5xl opacity-50')}
      <p class="text-lg font-medium">No se encontraron clientes</p>
    </div>`
  const [{ total }] = members
  const others = ranking.found ? members : members.slice(3)
  return html`
    ${ranking.found ? nothing : podium(members.slice(0, 3))} ${others.length ? table(others) : nothing}
    ${
      members.length < total
        ? html`<div class="mt-4 flex flex-wrap items-center justify-center gap-3">
            <span class="text-sm opacity-75">Mostrando ${members.length} de ${total}</span>
            <button class="btn bg-base-100" @click=${showMore}>Mostrar más</button>
          </div>`
        : nothing
    }`
}

const shownValue = (member: Member) => metrics[ranking.by].value(member)

// ---------------------------------------------------------------- the first three

/** The first one stands in the middle, and highest. */
const steps = [
  ['order-2', 'h-24'],
  ['order-1', 'h-16'],
  ['order-3', 'h-11'],
]

const podium = (best: Member[]) => html`
  <ol class="mx-auto mb-5 flex max-w-2xl items-end justify-center gap-2 sm:gap-4">
    ${best.map((member, place) => {
      const [side, height] = steps[place]
      return html`<li class="min-w-0 max-w-52 flex-1 ${side}">
        <button class="grid w-full cursor-pointer justify-items-center gap-1 text-center" @click=${() => openClientCard(member)}>
          ${place ? nothing : html`<span class="text-3xl" aria-hidden="true">👑</span>`}
          ${avatar(member, place ? 'size-12 text-xl' : 'size-16 text-3xl')}
          <b class="line-clamp-2 w-full font-semibold wrap-anywhere">${nameOf(member)}</b>
          <span class="w-full truncate text-sm opacity-75 max-sm:hidden">${member.email}</span>
          ${segmentBadge(member.segmento, html`<span class="money">${shownValue(member)}</span>`)}
          <span class="money mt-1 grid w-full ${height} place-items-center rounded-t-box bg-base-100 text-2xl">${place + 1}</span>
        </button>
      </li>`
    })}
  </ol>`

// ---------------------------------------------------------------- all others

const table = (members: Member[]) => html`
  <div class="card overflow-hidden bg-base-100">
    <table class="w-full table-fixed">
      <thead class="text-left text-sm">
        <tr class="border-b border-base-300 *:px-2 *:py-3 *:font-semibold *:first:pl-4 *:last:pr-4">
          <th class="w-20 max-sm:hidden">#</th>
          <th>Cliente</th>
          <th class="w-32 max-md:hidden">Rango</th>
          <th class="w-28 text-right">${metrics[ranking.by].header}</th>
          <th class="w-36 text-right max-sm:hidden">Saldo Cashback</th>
          <th class="w-56 text-right max-lg:hidden">Acciones</th>
        </tr>
      </thead>
      <tbody>
        ${repeat(members, ({ id }) => id, row)}
      </tbody>
    </table>
  </div>`

const row = (member: Member) => html`
  <tr
    class="cursor-pointer border-b border-base-200 last:border-0 hover:bg-base-200 *:px-2 *:py-2 *:first:pl-4 *:last:pr-4"
    @click=${() => openClientCard(member)}>
    <td class="opacity-75 max-sm:hidden">#${member.puesto}</td>
    <td>
      <button class="flex w-full cursor-pointer items-center gap-3 text-left">
        ${avatar(member)}
        <span class="grid min-w-0">
          <b class="truncate font-medium">${nameOf(member)}</b>
          <span class="truncate text-sm opacity-75">${member.email || 'Sin email'}</span>
        </span>
      </button>
    </td>
    <td class="max-md:hidden">${segmentBadge(member.segmento)}</td>
    <td class="money text-right">${shownValue(member)}</td>
    <td class="money text-right max-sm:hidden">${formatPrice(member.saldo_cashback)}</td>
    <td class="max-lg:hidden">
      <div class="flex justify-end gap-1">
        ${action(member, '+', 'Añadir puntos', 'add-points')} ${action(member, '€', 'Añadir cashback', 'add-cashback')}
        ${action(member, '🎁', 'Regalar menu', 'gift-menu')} ${action(member, '👤', 'Ver ficha')}
      </div>
    </td>
  </tr>`

const action = (member: Member, sign: string, words: string, gift?: Gift) => html`<button
  class="btn btn-square"
  title=${words}
  aria-label="${words}: ${nameOf(member)}"
  @click=${(event: Event) => {
    event.stopPropagation()
    openClientCard(member, gift)
  }}
>${sign}</button>`
