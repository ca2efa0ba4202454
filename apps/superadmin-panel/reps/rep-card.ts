/** A sales rep's card: the level, what the restaurants bring, and how far the year's target is. */
import { html, nothing } from 'lit-html'
import { dayOf, euros } from '../../shared/console/written.ts'
import { busyLabel } from '../../shared/kit/index.ts'
import { levelBadge, repMark } from '../rep-badges.ts'
import { isOnLeave, type Rep } from '../reps-list.ts'
import { salesFigures } from './data.ts'
import { toggleComercial } from './leave.ts'
import { openComercialRestaurantesModal } from './restaurants.ts'
import { openObjetivoModal } from './target.ts'

/**
 * Draws one rep as a card and keeps no state of its own: each call builds the template from the
 * rep it is given and from what salesFigures works out for them. Being on leave changes the look
 * and swaps the last button, which calls toggleComercial with true to bring the rep back and false
 * to send them away. The buttons pass on only the rep's id, so the functions behind them find the
 * rest themselves.
 */
export function repCard(rep: Rep) {
  const { id, nombre, email, nivel, porcentaje, fecha_baja, objetivo_anual_ventas: target } = rep
  // The bar is drawn only for a target above 0, which keeps the division sound, and is held at
  // 100: 30 sales of 25 would be 120 and fill it exactly. With a target of 0, 7 sales are written
  // as "7/—".
  const { total_ventas, comision_mes } = rep
  const { active, monthly, plans } = salesFigures(rep)
  // Settles the look and the last button, while the "Baja" badge hangs on fecha_baja alone.
  const isAway = isOnLeave(rep)
  const button = `btn flex-1 ${isAway ? 'bg-base-100' : ''}`
  return html`<article class="card h-full gap-4 bg-base-100 p-5 ${isAway ? 'border border-dashed border-base-content/30 bg-base-200' : ''}">
    <header class="flex items-center gap-3">
      ${repMark(rep, isAway ? 'grayscale' : '')}
      <div class="min-w-0 flex-1">
        <h3 class="truncate font-semibold" title=${nombre}>${nombre || '—'}</h3>
        <p class="truncate text-sm opacity-75" title=${email}>${email}</p>
      </div>
    </header>
    <p class="flex flex-wrap items-center gap-2 text-sm">
      ${levelBadge(nivel, `${nivel} · ${porcentaje}%`)}
      ${fecha_baja ? html`<span class="badge badge-soft badge-error">Baja: ${dayOf(fecha_baja)}</span>` : nothing}
    </p>
    <dl class="grid grid-cols-2 gap-x-4 gap-y-2">
      ${figure(`${active}`, 'activos')} ${figure(euros(monthly, 0), 'aporta/mes')}
      ${figure(euros(comision_mes, 0), 'comisión mes')} ${figure(`${total_ventas}/${target || '—'}`, 'objetivo año')}
    </dl>
    ${
      target > 0
        ? html`<progress
            class="progress progress-success"
            max="100"
            value=${Math.min(100, (total_ventas / target) * 100)}
            aria-label="Objetivo del año"
          ></progress>`
        : nothing
    }
    <p class="text-sm opacity-75">${plans || 'Sin restaurantes activos'}</p>
    <div class="mt-auto flex flex-wrap gap-2">
      <button class="${button} basis-full" @click=${() => openComercialRestaurantesModal(id)}>Ver restaurantes →</button>
      <button class=${button} @click=${() => openObjetivoModal(id)}>Objetivo</button>
      ${
        isAway
          ? html`<button class=${button} @click=${() => toggleComercial(id, true)}>
              ${busyLabel(id, 'Reactivar', 'Reactivando…')}
            </button>`
          : html`<button class="btn btn-ghost flex-1 text-error" @click=${() => toggleComercial(id, false)}>Dar de baja</button>`
      }
    </div>
  </article>`
}

/**
 * A dl wants the dt before its dd, so the markup keeps that order and flex-col-reverse puts the
 * value above its words.
 */
const figure = (value: string, words: string) => html`<div class="flex flex-col-reverse">
  <dt class="text-sm opacity-75">${words}</dt>
  <dd class="money truncate text-xl font-bold">${value}</dd>
</div>`
