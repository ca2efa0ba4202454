/** Expenses of a period, and the VAT that is left to be paid. */
import { html, nothing } from 'lit-html'
import { currency } from '../../../shared/currency.ts'
import { icon } from '../../../shared/icon.ts'
import { type Figure, figureCards } from '../../../shared/sales/panels.ts'
import { thisYear } from '../../today.ts'
import { alertList } from '../alerts.ts'
import { gdMoney } from '../money.ts'
import { lastYears, picker, quarters } from '../picker.ts'
import type { Tab } from '../tab.ts'
import { choosePeriod, gdLoadResumen, summary, yearShown } from './data.ts'
import type { PeriodChoice } from './period.ts'

/**
 * Drawing reads the shared `summary`, which `gdLoadResumen` fills before it redraws. A failed load
 * sets only the failure, so its notice stands above the figures of the last load that worked.
 */
export const summaryTab: Tab = {
  open: gdLoadResumen,
  draw: () => html`
    <div class="grid gap-4">
      ${periodChoice()} ${summary.failure ? failed() : nothing} ${figureCards(cards())}
      <div class="grid items-start gap-4 xl:grid-cols-2">${thermometer()} ${recentAlerts()}</div>
    </div>`,
}

/**
 * In the order in which they are offered. The values of `quarters`, "1" to "4", are themselves
 * period choices, so they can be spread in between.
 */
const periods: (readonly [PeriodChoice, string])[] = [
  ['auto', 'Auto (trimestre con datos)'],
  ['q-current', 'Trimestre actual'],
  ...quarters,
  ['year', 'Todo el año'],
  ['all', 'Histórico completo'],
]

/**
 * The year can be picked only for a single quarter or a whole year: "3" and "year" match the
 * pattern, while "auto", "q-current" and "all" close the picker, as their period does not depend
 * on it. Options hold text, hence the conversion to a number. The label at the end belongs to the
 * figures on show, so after a new choice it changes only when the new figures arrive.
 */
const periodChoice = () => html`
  <div class="flex flex-wrap items-end gap-3">
    <div class="min-w-0 flex-1 sm:max-w-64">
      ${picker({ label: 'Período', value: summary.choice, options: periods, pick: choice => choosePeriod({ choice }) })}
    </div>
    <div class="w-24">
      ${picker({
        label: 'Año',
        value: String(yearShown()),
        options: lastYears(thisYear(), 4),
        pick: year => choosePeriod({ year: Number(year) }),
        closed: !/^\d$|^year$/.test(summary.choice),
      })}
    </div>
    <p class="py-2 font-medium max-sm:w-full" role="status">${summary.label && `— ${summary.label}`}</p>
  </div>`

/**
 * The button runs the same load as opening the tab, with the period and the year that are still
 * chosen.
 */
const failed = () => html`
  <div class="card flex-row flex-wrap items-center gap-3 bg-base-100 px-4 py-2" role="alert">
    ${icon('cloud_off', 'opacity-60')}
    <p class="flex-1"><b class="font-medium">No se ha podido calcular el resumen.</b> ${summary.failure}</p>
    <button class="btn" @click=${gdLoadResumen}>🔄 Reintentar</button>
  </div>`

/** Until the first figures are here dashes hold their place. */
const amount = (value: number | undefined) => (value === undefined ? '—' : gdMoney(value))

/** A quarter's expenses have many digits for half of a phone. */
const large = (value: number | undefined) => html`<span class="max-sm:text-xl">${amount(value)}</span>`

/**
 * Before the first figures the four amounts are undefined and become dashes, while the number of
 * documents counts as 0 and reads "0 facturas". Only exactly 1 takes the singular.
 */
function cards(): Figure[] {
  const { figures } = summary
  const documents = figures?.facturas ?? 0
  return [
    {
      title: 'Gastos trimestre',
      value: large(figures?.gastos),
      line: `${documents} ${documents === 1 ? 'factura' : 'facturas'}`,
    },
    { title: `${currency().taxName} soportado`, value: large(figures?.deducible), line: 'Recuperable' },
    { title: `${currency().taxName} repercutido`, value: large(figures?.repercutido), line: 'A pagar' },
    { title: 'Resultado trimestral', value: large(figures?.resultado), line: outcome() },
  ]
}

/** VAT to be paid is red, VAT that comes back green. */
const colourOf = (result = 0) => (result > 0 ? 'text-error' : result < 0 ? 'text-success' : '')

function outcome() {
  const result = summary.figures?.resultado
  // This must come before the test for zero: undefined is falsy too, and would be called balanced
  // before anything is known.
  if (result === undefined) return 'A liquidar'
  if (!result) return 'Equilibrado'
  // What is left here is above or below zero: 120 reads "A liquidar a Hacienda" in red, -120 "A
  // compensar" in green.
  return html`<span class="font-medium ${colourOf(result)}">
    ${result > 0 ? 'A liquidar a Hacienda' : 'A compensar'}
  </span>`
}

/**
 * Draws charged and borne tax as two parts of one bar. The bar is hidden from screen readers,
 * since the line below it gives the same amounts in words.
 */
function thermometer() {
  // `resultado` gets no default, so that a missing result is shown as a dash and not as 0.
  const { repercutido: charged = 0, deducible: borne = 0, resultado } = summary.figures ?? {}
  // a quarter may hold more corrections than sales
  const [left, right] = [Math.max(0, charged), Math.max(0, borne)]
  // With 300 charged and 100 borne the parts are 75 and 25 percent. Charged tax of -50 has become
  // 0 by now, which leaves the whole bar to the other side; the amounts in the text keep their
  // sign. When both are 0 the test avoids 0 / 0, which would give NaN as a width.
  const share = (part: number) => (left + right ? (part / (left + right)) * 100 : 0)
  return html`<section class="card gap-4 bg-base-100 p-5" aria-label="Termómetro del ${currency().taxName}">
    <div class="flex flex-wrap items-start gap-x-6 gap-y-2">
      <div class="min-w-0 flex-1 basis-48">
        <h2 class="text-lg font-semibold">Termómetro del ${currency().taxName}</h2>
        <p class="text-sm opacity-75">Comparativa cobrado vs pagado del trimestre</p>
      </div>
      <p class="text-sm">
        Resultado
        <b class="money block text-xl ${colourOf(resultado)}">
          ${amount(resultado)}
        </b>
      </p>
    </div>
    <div class="flex h-4 overflow-hidden rounded-full bg-base-300" aria-hidden="true">
      <div class="bg-error transition-all" style="width: ${share(left)}%"></div>
      <div class="bg-success transition-all" style="width: ${share(right)}%"></div>
    </div>
    <div class="flex flex-wrap justify-between gap-x-4 gap-y-1 text-sm font-medium">
      <span class="money"><span class="status status-error"></span> ${currency().taxName} Cobrado · ${amount(summary.figures?.repercutido)}</span>
      <span class="money">${amount(summary.figures?.deducible)} · ${currency().taxName} Pagado <span class="status status-success"></span></span>
    </div>
    <p class="text-sm italic opacity-75">"Este dinero no es tuyo, mantenlo reservado"</p>
  </section>`
}

/**
 * The alerts come from the module that also counts them for the catalogue's label; `gdLoadResumen`
 * refreshes them along with the figures.
 */
const recentAlerts = () => html`
  <section class="card gap-4 bg-base-100 p-5" aria-label="Alertas recientes">
    <div class="flex flex-wrap items-start gap-x-6 gap-y-2">
      <div class="min-w-0 flex-1 basis-48">
        <h2 class="text-lg font-semibold">Alertas recientes</h2>
        <p class="text-sm opacity-75">Subidas de precio y revisiones pendientes</p>
      </div>
      <a class="btn" href="#gestor-digital/catalogo">Ver catálogo →</a>
    </div>
    ${alertList()}
  </section>`
