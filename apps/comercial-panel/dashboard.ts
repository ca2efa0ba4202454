/** The level that a rep has reached, and what comes with it each month. */
import { html, nothing } from 'lit-html'
import type { Functions } from '../../domain/rows.ts'
import { backendClient } from '../shared/backend/index.ts'
import { figureCard } from '../shared/console/figure-card.ts'
import type { ConsoleView } from '../shared/console/index.ts'
import { levelColour } from '../shared/console/level-colour.ts'
import { euros } from '../shared/console/written.ts'
import { newList } from '../shared/kit/index.ts'
import { notRead } from '../shared/kit/notice.ts'
import { rep } from './session.ts'

/** A single row: the figures as settlements reckon them. */
const standing = newList({
  // The rep is looked up at each load. The answer is a list even for one row, which is why draw
  // takes the first.
  read: () => backendClient.rpc('comercial_resumen', { p_comercial_id: rep()?.id ?? null }),
})
/**
 * The backend's answer is typed as an array; [number] picks the type of one row out of it.
 */
type Standing = Functions['comercial_resumen']['answer'][number]

export const dashboard: ConsoleView = {
  key: 'dashboard',
  label: 'Dashboard',
  short: 'Dashboard',
  title: 'Dashboard',
  sign: 'dashboard',
  open: standing.load,
  // Before the first answer there are no rows, so now is undefined and the grey block holds the
  // place. After a failure without figures only the notice stands, with its way to try again.
  // Figures that are there are drawn even beside a notice, and isThere tells notRead about them.
  draw: () => {
    const [now] = standing.rows ?? []
    return html`
      ${notRead('No se han podido leer tus cifras.', standing.failure, standing.load, { isThere: Boolean(now) })}
      ${now ? figures(now) : standing.failure ? nothing : html`<div class="skeleton h-28" aria-busy="true"></div>`}`
  },
}

/**
 * Nothing is reckoned here: level, percentages and progress come ready from the backend, and this
 * writes them out. With siguiente 'Oro', siguiente_porcentaje 15 and faltan 3 it reads 'Siguiente:
 * Oro (15%) — te faltan 3 clientes'. Without a siguiente the rep is at the highest level. The bar
 * takes avance as a share of 100, so 40 fills two fifths.
 */
const figures = (now: Standing) => html`
  <div class="mb-6 grid grid-cols-2 gap-4 lg:grid-cols-4">
    ${figureCard('Clientes activos', now.activos)}
    ${figureCard(
      'Mi nivel',
      html`<span class="flex items-center gap-2">
        <span class="size-4 shrink-0 rounded-full" style="background:${levelColour(now.nivel)}"></span>${now.nivel}
      </span>`,
    )}
    ${figureCard('% Recurrente', `${now.porcentaje}%`)}
    ${figureCard('Recurrente/mes', euros(now.recurrente))}
  </div>
  <section class="card gap-3 bg-base-100 p-5" aria-labelledby="progress">
    <div class="flex flex-wrap items-center justify-between gap-2">
      <h2 id="progress" class="text-xl font-bold">Progreso de Nivel</h2>
      <span class="badge bg-primary/10 font-semibold text-primary">${now.nivel} (${now.porcentaje}%)</span>
    </div>
    <p>
      ${
        now.siguiente
          ? `Siguiente: ${now.siguiente} (${now.siguiente_porcentaje}%) — te faltan ${now.faltan} cliente${now.faltan === 1 ? '' : 's'}`
          : 'Nivel máximo alcanzado'
      }
    </p>
    <progress class="progress progress-primary h-3" value=${now.avance} max="100" aria-label="Progreso de Nivel"></progress>
    <p class="text-sm opacity-75">
      ${now.ventas} ventas totales · ${now.activos} clientes activos · Bonus acumulado: ${euros(now.bonus)}
    </p>
  </section>`
