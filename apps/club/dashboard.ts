/** A member's card: level, points and cashback, stamp cards, prizes and purchases. */
import { html, nothing } from 'lit-html'
import { shortDate } from '../../domain/calendar.ts'
import { clubLevel, type Member, type Prize } from '../../domain/club.ts'
import { prizeLook } from '../shared/club/prize.ts'
import { stampCard } from '../shared/club/stamp-card.ts'
import { formatPrice } from '../shared/currency.ts'
import { clubLogout, logo } from './entering.ts'
import { history } from './history.ts'
import { page } from './state.ts'

/**
 * Draws the member's card as lit-html templates, from the member handed in and the restaurant's
 * name in the shared page state. The dashboard sets out the sections, levelCard shows how far the
 * next level is, and prizeCard decides for each prize whether it is unlocked, within reach or
 * still locked. The templates keep no state, so a change shows only at the next redraw. Points are
 * written the Spanish way: 12345 becomes 12.345, while 1234 stays without a dot.
 */
const inSpanish = (points: number) => points.toLocaleString('es-ES')

/**
 * Without stamp cards their section stays and shows a hint, whereas the section of prizes
 * disappears when there are none.
 */
export const dashboard = (member: Member) => html`
  <div class="mx-auto grid max-w-xl gap-6 p-4 pb-10">
    <header class="flex items-center gap-3">
      ${logo('size-12 shrink-0')}
      <div class="min-w-0 grow">
        <p class="text-sm opacity-75">Mi Club</p>
        <h1 class="line-clamp-2 text-lg leading-tight font-semibold wrap-anywhere">${page.restaurant?.nombre}</h1>
      </div>
      <button class="btn btn-circle shrink-0" title="Cerrar sesión" aria-label="Cerrar sesión" @click=${clubLogout}>
        <svg class="size-5" viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width="2" aria-hidden="true">
          <path d="M10 4H5v16h5M15 8l4 4-4 4M19 12H9" />
        </svg>
      </button>
    </header>
    ${levelCard(member)}
    ${section(
      'Sellos de menú',
      member.tarjetas.length
        ? member.tarjetas.map(card => stampCard(card))
        : html`<p class="opacity-75">Aún no tienes sellos. Pide un menú para empezar.</p>`,
    )}
    ${
      member.premios.length
        ? section(
            'Premios disponibles',
            html`<ul class="grid gap-3">${member.premios.map(prize => prizeCard(prize, member.puntos))}</ul>`,
          )
        : nothing
    }
    ${section('Historial de compras', history())}
  </div>`

/**
 * The body may be a template, a text or a list of templates, as lit-html renders each of them.
 */
const section = (title: string, body: unknown) => html`
  <section class="grid gap-3 rounded-box bg-base-100 p-4">
    <h2 class="text-lg font-bold">${title}</h2>
    ${body}
  </section>`

/**
 * The keys have to match the level names that clubLevel returns, both for the level reached and
 * for the next one. A name that is missing here would make levelCard fail while drawing.
 */
const looks = {
  MIEMBRO: { sign: '🏵️', color: 'text-base-content', bar: '' },
  ORO: { sign: '🏅', color: 'text-amber-700', bar: 'bg-amber-500' },
  DIAMANTE: { sign: '💎', color: 'text-cyan-700', bar: 'bg-cyan-500' },
}

function levelCard({ tarjetas, puntos, saldo_cashback }: Member) {
  // The level comes from the stamp cards alone; points and cashback are only shown beside it.
  // Without a next level there is no bar, just the sentence that the top is reached. The bar has
  // the colour of the level ahead, not of the present one.
  const { name, stamps, next, missing, progress } = clubLevel(tarjetas)
  return html`<section class="grid gap-4 rounded-box bg-base-100 p-4">
    <div>
      <h2 class="text-sm opacity-75">Tu nivel</h2>
      <p class="text-2xl font-bold ${looks[name].color}">${looks[name].sign} ${name}</p>
    </div>
    <dl class="grid grid-cols-2 gap-3">
      ${figure('Puntos', inSpanish(puntos))} ${figure('Cashback', formatPrice(saldo_cashback))}
    </dl>
    ${
      next
        ? html`<div class="grid gap-1.5 text-sm">
            <p class="flex justify-between"><span>Hacia ${next.name}</span><span class="tabular-nums">${stamps}/${next.from}</span></p>
            ${bar(progress, looks[next.name].bar)}
            <p>Te faltan ${missing} sellos para ${next.name}</p>
          </div>`
        : html`<p class="font-medium">¡Has alcanzado el nivel máximo!</p>`
    }
  </section>`
}

const figure = (name: string, value: string) => html`
  <div class="rounded-field bg-base-200 p-3">
    <dt class="text-sm opacity-75">${name}</dt>
    <dd class="text-2xl font-bold tabular-nums wrap-anywhere">${value}</dd>
  </div>`

/**
 * The percentage goes into the width as it is; the outer box cuts off whatever would pass 100.
 */
const bar = (percent: number, color: string) => html`
  <div class="h-2 overflow-hidden rounded-full bg-base-300">
    <div class="h-full ${color}" style="width: ${percent}%"></div>
  </div>`

function prizeCard(prize: Prize, points: number) {
  const { descripcion, puntos_coste, pendiente, hasta } = prize
  // A pending prize lacks nothing, however few points are left. Otherwise, with a cost of 500 and
  // 320 points, 180 are missing and the bar below stands at 64 percent; with 700 points the
  // difference of -200 becomes 0, and the prize can be redeemed.
  const missing = pendiente ? 0 : Math.max(0, puntos_coste - points)
  // Pending is asked first, so an unlocked prize never appears as merely available. The middle
  // text is only seen where the prize has no description of its own.
  const [outline, about, way] = pendiente
    ? [
        'border-success',
        'Premio desbloqueado',
        `Canjéalo en tu próxima visita${hasta ? `, hasta el ${shortDate(hasta)}` : ''}`,
      ]
    : missing
      ? ['border-base-300', 'Premio bloqueado', `Te faltan ${inSpanish(missing)} pts`]
      : ['border-warning', 'Premio disponible', '¡Ya puedes canjearlo!']
  // The padlock goes on a copy. Written into the prize itself, it would be added once more at
  // every redraw.
  const named = missing ? { ...prize, nombre: `🔒 ${prize.nombre}` } : prize
  return html`<li class="grid gap-3 rounded-box border ${outline} p-3">
    <div class="flex gap-3">${prizeLook(named, descripcion || about, missing > 0)}</div>
    <div class="flex items-center justify-between gap-3 text-sm">
      <span class="font-medium">${way}</span>
      <span class="badge shrink-0 bg-base-200">${pendiente ? '¡Listo!' : `⭐ ${inSpanish(puntos_coste)} pts`}</span>
    </div>
    ${missing ? bar(Math.round((points / puntos_coste) * 100), 'bg-primary') : nothing}
  </li>`
}
