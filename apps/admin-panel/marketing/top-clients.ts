/** The members of the club: the first three on a podium, the others below each other, and any of them by a search. */
import { html, nothing } from 'lit-html'
import { currency, formatPrice } from '../../shared/currency.ts'
import { notRead, panel } from '../../shared/kit/notice.ts'
import { searchBox } from '../../shared/kit/search-box.ts'
import { table } from '../../shared/kit/table.ts'
import type { View } from '../view.ts'
import { openClientCard } from './card.ts'
import type { Gift } from './gifts.ts'
import { avatar, nameOf, segmentBadge } from './looks.ts'
import { loadRanking, type Member, metrics, rank, ranking, showMore } from './members.ts'

/**
 * Draws the ranking of the club's members from the shared `ranking`, which is loaded on opening.
 * The search box and the order buttons each hand `rank` only the part that they change, and the
 * next drawing shows what `ranking` then holds. Without a search the first three stand on the
 * podium and the others in a table; the members found by a search are all in the table. Both lead
 * to the client's card, which the table's buttons can open with a gift already chosen.
 */
export const topClients: View = {
  open: loadRanking,
  // Members that are already here stay visible under a notice of failure. Without members a
  // failure leaves just the notice, and the skeleton shows only while neither has come. An empty
  // array counts as members, so it reaches `list`, which says that nobody was found.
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

const search = () =>
  searchBox({
    search: ranking.search,
    placeholder: 'Buscar por email o nombre...',
    find: search => rank({ search }),
    look: 'w-full sm:w-80',
  })

/**
 * The pressed button follows `ranking.metric`, whereas the values in the list follow `ranking.by`.
 * Keep the two apart: one is the order chosen, the other the one that the shown members are
 * labelled with. A metric added to `metrics` gets its button by itself.
 */
const order = () => html`
  <div class="tabs tabs-box w-full flex-nowrap bg-base-300/60 sm:w-fit" role="group" aria-label="Ordenar por">
    ${Object.entries(metrics).map(
      ([metric, { label }]) => html`<button
        class="tab flex-1 px-2 text-base-content sm:px-3 ${metric === ranking.metric ? 'tab-active font-semibold' : ''}"
        aria-pressed=${metric === ranking.metric}
        @click=${() => rank({ metric: metric as keyof typeof metrics })}
      >${label}</button>`,
    )}
  </div>`

/**
 * With 20 of 57 members loaded and no search, three go on the podium, 17 into the table, and the
 * line below says 20 of 57 with a button for more. With two members there is a podium of two and
 * no table.
 */
function list(members: Member[]) {
  // This has to come before the next line, which takes the first member apart and would throw on
  // an empty array.
  if (!members.length) return panel('group', 'No se encontraron clientes')
  // The members themselves carry the total, so the first one's will do. It can exceed the number
  // loaded, and then "Mostrar más" is offered.
  const [{ total }] = members
  // Being first among the members found does not mean being first in the club, so a search has no
  // podium; the table gives each one's own `puesto`.
  const below = ranking.found ? members : members.slice(3)
  return html`
    ${ranking.found ? nothing : podium(members.slice(0, 3))} ${below.length ? others(below) : nothing}
    ${
      members.length < total
        ? html`<div class="mt-4 flex flex-wrap items-center justify-center gap-3">
            <span class="text-sm opacity-75">Mostrando ${members.length} de ${total}</span>
            <button class="btn bg-base-100" @click=${showMore}>Mostrar más</button>
          </div>`
        : nothing
    }`
}

/**
 * The table takes its column heading from `metrics[ranking.by]` too, so heading and value cannot
 * name different metrics.
 */
const shownValue = (member: Member) => metrics[ranking.by].value(member)

// ---------------------------------------------------------------- the first three

/** The first one stands in the middle, and highest. */
const steps = [
  ['order-2', 'h-24'],
  ['order-1', 'h-16'],
  ['order-3', 'h-11'],
]

/**
 * Takes at most three members, as `steps` has no entry for a fourth and taking it apart would
 * throw. In the document they stand as first, second, third, which is the order a screen reader
 * follows; the `order-` classes alone move the first into the middle. `place` counts from 0, so
 * the crown and the larger picture go to the one for whom it is falsy, and the number shown is
 * `place + 1`.
 */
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

const others = (members: Member[]) => html`
  <div class="card bg-base-100 pt-3">
    ${table(members, {
      columns: {
        '#': {
          width: '4rem',
          phone: 'hidden',
          draw: ({ puesto }) => html`<span class="opacity-75">#${puesto}</span>`,
        },
        Cliente: {
          phone: 'title',
          draw: member => html`<span class="flex items-center gap-3">
            ${avatar(member)}
            <span class="grid min-w-0">
              <b class="truncate font-medium">${nameOf(member)}</b>
              <span class="truncate text-sm font-normal opacity-75">${member.email || 'Sin email'}</span>
            </span>
          </span>`,
        },
        Rango: { width: '8rem', phone: 'hidden', draw: ({ segmento }) => segmentBadge(segmento) },
        [metrics[ranking.by].header]: { width: '7rem', kind: 'amount', phone: 'beside', draw: shownValue },
        'Saldo Cashback': {
          width: '8rem',
          kind: 'amount',
          phone: 'hidden',
          draw: ({ saldo_cashback }) => formatPrice(saldo_cashback),
        },
        Acciones: {
          width: '13rem',
          kind: 'buttons',
          phone: 'hidden',
          draw: member => html`<div class="flex justify-end gap-1">
            ${action(member, '+', 'Añadir puntos', 'add-points')} ${action(member, currency().symbol, 'Añadir cashback', 'add-cashback')}
            ${action(member, '🎁', 'Regalar menu', 'gift-menu')} ${action(member, '👤', 'Ver ficha')}
          </div>`,
        },
      },
      open: member => openClientCard(member),
      isWide: true,
      isInCard: true,
    })}
  </div>`

/**
 * Without a `gift` the card simply opens, as for "Ver ficha". The member's name is part of the
 * label because the same signs return in each row.
 */
const action = (member: Member, sign: string, words: string, gift?: Gift) => html`<button
  class="btn btn-square"
  title=${words}
  aria-label="${words}: ${nameOf(member)}"
  @click=${() => openClientCard(member, gift)}
>${sign}</button>`
