/** The club at a glance: its members, what they hold, and what is being used now. */
import { html } from 'lit-html'
import { currency, formatPriceNum } from '../../shared/currency.ts'
import { notRead } from '../../shared/kit/notice.ts'
import type { View } from '../view.ts'
import { club, loadClub } from './club.ts'

/**
 * Draws the club's totals from the shared `club`, which `loadClub` fills on opening and which the
 * segments page draws from too. Each total goes through `figure`, which puts dashes where a value
 * is missing, so the layout stands before the answer comes.
 */
export const summary: View = {
  open: loadClub,
  // Cashback is the one figure put into a text here, so it is guarded by `club.figures &&`:
  // without that, the first drawing would read a field of nothing and throw. With it the missing
  // value reaches `figure` as such and becomes dashes.
  draw: () => html`
    ${notRead('No se ha podido calcular el resumen.', club.failure, loadClub)}
    <div class="grid items-start gap-4 xl:grid-cols-[2fr_1fr]">
      <section class="card gap-4 bg-base-100 p-4 lg:p-5">
        <h2 class="text-lg font-bold">Metricas de Fidelidad</h2>
        <dl class="grid gap-4 sm:grid-cols-3">
          ${figure('Clientes Fidelizados', club.figures?.socios)}
          ${figure('Puntos Repartidos', club.figures?.puntos)}
          ${figure(
            'Cashback Acumulado',
            club.figures && `${formatPriceNum(club.figures.cashback)} ${currency().symbol}`,
          )}
        </dl>
      </section>
      <section class="card gap-4 bg-base-100 p-4 lg:p-5">
        <h2 class="text-lg font-bold">Uso Actual</h2>
        <dl>
          ${figure('Descuentos aplicados en mesas activas ahora mismo.', club.figures?.mesas_con_descuento)}
        </dl>
      </section>
    </div>`,
}

/** Until the first figures are here dashes hold their place. */
const figure = (words: string, value: unknown) => html`<div>
  <dt class="text-sm opacity-75">${words}</dt>
  <dd class="money text-3xl wrap-anywhere">${value ?? '--'}</dd>
</div>`
