/** The result: the counted money beside what should be there. */
import { html, nothing } from 'lit-html'
import { otherWays } from '../../../domain/countries.ts'
import { sumMoney } from '../../../domain/money.ts'
import { signed, whoseSales } from '../../../domain/tickets/register-tickets.ts'
import type { TillSummary } from '../../../domain/till.ts'
import { country, currency, formatPrice } from '../../shared/currency.ts'
import { cashSession } from './session.ts'

/**
 * Amounts that the caller hands in beside the till's own summary. Only contado is compared with
 * anything; tarjeta and otros go into the breakdown as they are.
 */
interface Declared {
  contado: number
  tarjeta: number
  otros: number
}

/**
 * Stores nothing and returns only a template. Besides its arguments it reads the currency, the
 * country and cashSession.hasOthers at the moment of the call, so the note about another open
 * register is as fresh as the last drawing.
 */
export function resultOfCount(till: TillSummary, { contado, tarjeta, otros }: Declared) {
  // Counted minus expected: 480 counted with 500 expected gives -20, "Falta dinero"; 510 gives 10,
  // "Sobra dinero". The test for an exact 0 below depends on a sum without rounding residue, and
  // plain floating point leaves one: 0.3 - 0.1 - 0.2 is not 0.
  const difference = sumMoney([contado, -till.efectivo_teorico])
  // Zero and a surplus share the success colours; only the sentence under the amount tells them
  // apart.
  const colours = difference < 0 ? 'bg-error/10 text-error' : 'bg-success/10 text-success'
  return html`<div class="grid grid-cols-1 items-start gap-8 sm:grid-cols-2">
    <div class="grid gap-4">
      <section class="rounded-box p-6 text-center max-sm:p-3 ${colours}" role="status">
        <h4 class="text-sm font-medium">Diferencia de Efectivo</h4>
        <p class="money text-6xl">${signed(difference, currency().decimals)}${currency().symbol}</p>
        <p class="font-medium">
          ${difference === 0 ? 'Caja cuadrada exactamente' : difference > 0 ? 'Sobra dinero' : 'Falta dinero'}
        </p>
      </section>
      ${
        till.propinas_efectivo
          ? html`<p class="text-sm">
              Propinas en efectivo: <b>${formatPrice(till.propinas_efectivo)}</b>. No son ventas: si siguen en el cajón,
              sobrará ese importe.
            </p>`
          : nothing
      }
      ${
        cashSession.hasOthers
          ? html`<p class="text-sm">
              Hay otra caja abierta, que sigue atendiendo las mesas. Las ventas son las de ${whoseSales} desde la
              apertura de esta; el efectivo es solo el de esta.
            </p>`
          : nothing
      }
    </div>
    <section>
      <h4 class="mb-2 font-bold">Desglose</h4>
      <dl class="divide-y divide-base-200">
        ${row(`Ventas totales (${whoseSales})`, till.total_ventas)} ${row('Efectivo teórico', till.efectivo_teorico)}
        ${row('Tarjeta (TPV)', tarjeta)} ${row(otherWays(country()), otros)} ${row('Mesa', till.total_mesa)}
        ${row('Para Llevar', till.total_takeaway)} ${row('Domicilio', till.total_domicilio)}
        ${till.tarjetas_regalo.map(({ nombre, importe }) => row(`Tarjetas regalo vendidas · ${nombre}`, importe))}
        ${till.propinas.map(({ nombre, importe }) => row(`Propinas · ${nombre}`, importe))}
        ${row('Fondo de apertura', till.fondo_apertura)}
        ${till.retiradas.map(({ motivo, importe }) => row(`- ${motivo.slice(0, 18)}`, importe))}
        ${till.retiradas.length ? nothing : html`<div class="py-1.5 opacity-70">Ninguna retirada</div>`}
        ${row('Total retiradas', till.total_retiradas)}
      </dl>
    </section>
  </div>`
}

/**
 * Shared by all lines of the breakdown. The amount is printed with the sign it arrives with: the
 * dash before a withdrawal belongs to its label. A long label is cut on wide screens and wraps on
 * narrower ones.
 */
const row = (label: string, amount: number) => html`<div class="flex justify-between gap-4 py-1.5">
  <dt class="min-w-0 truncate max-lg:whitespace-normal">${label}</dt>
  <dd class="money">${formatPrice(amount)}</dd>
</div>`
