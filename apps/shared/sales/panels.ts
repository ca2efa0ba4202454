/** Sales as cards: key figures, charts, and the best of their kind. */
import { html, nothing } from 'lit-html'
import { chart } from './charts.ts'
import type { Figures } from './figures.ts'
import { amountIn, type Money } from './money.ts'

/**
 * Null in the functions below means that the figures are not read yet, while a null `simbolo`
 * inside them means several currencies. The checks with `=== null` depend on that difference: null
 * sales give undefined there and do not count as mixed.
 */
type Sales = Figures<'cifras_ventas'>
type Deliveries = Figures<'cifras_reparto'>

/**
 * `body` goes in as it is, and an empty `line` leaves out its paragraph. `look` adds classes to
 * the card, as `byHour` does to span two columns.
 */
export const panel = (title: string, line: unknown, body: unknown, look = '') => html`
  <section class="card min-w-0 gap-3 bg-base-100 p-4 lg:p-5 ${look}">
    <div>
      <h2 class="text-lg font-semibold">${title}</h2>
      ${line ? html`<p class="text-sm opacity-75">${line}</p>` : nothing}
    </div>
    ${body}
  </section>`

/**
 * Stands where a chart or a list would be: while loading, when there is nothing to rank, and for
 * mixed currencies.
 */
const quiet = (words: string) => html`<p class="py-6 text-center opacity-75">${words}</p>`

/** Euros and pesos add up to nothing. */
const mixed = () => quiet('Tus sedes cobran en monedas distintas: sus importes no se suman.')

/** Of several restaurants that sell in different currencies there is no symbol. */
export const moneyOfSales = (sales: Sales | null): Money => ({
  simbolo: sales?.simbolo ?? null,
  decimales: sales?.decimales ?? 2,
})

// ---------------------------------------------------------------- figures

export interface Figure {
  title: string
  /**
   * Text or a template, since lit-html draws either.
   */
  value: unknown
  line: unknown
  /** The one that everybody looks for first. */
  isMain?: true
}

/**
 * The main figure spans two columns. On a narrow screen it fills a row of its own; on a wide one
 * it leaves room for two others beside it.
 */
export const figureCards = (
  figures: Figure[],
) => html`<dl class="grid grid-cols-2 gap-3 lg:grid-cols-4 lg:gap-4">
  ${figures.map(
    ({ title, value, line, isMain }) => html`<div
      class="card justify-between bg-base-100 p-4 lg:px-5 ${isMain ? 'col-span-2' : ''}"
    >
      <dt class="text-sm opacity-75">${title}</dt>
      <dd class="money leading-tight wrap-anywhere ${isMain ? 'text-[min(3rem,13vw)]' : 'text-3xl'}">${value}</dd>
      <dd class="text-sm text-base-content/75">${line}</dd>
    </div>`,
  )}
</dl>`

// ---------------------------------------------------------------- charts

/** `hours` are those that are shown; `sums` what was ordered in them, null until it is known. */
export const byHour = (
  sales: Sales | null,
  sums: Figures<'ventas_por_hora'>[] | null,
  hours: number[],
  line = '',
) =>
  panel(
    'Ventas por hora',
    ['Distribución temporal de ingresos', line].filter(Boolean).join(' · '),
    sales?.simbolo === null
      ? mixed()
      : html`<div class="relative h-60">${
          sums && sales
            ? chart({
                kind: 'bar',
                title: 'Ventas por hora',
                labels: hours.map(hour => `${hour}h`),
                values: hours.map(hour => sums.find(({ hora }) => hora === hour)?.importe ?? 0),
                money: moneyOfSales(sales),
              })
            : nothing
        }</div>`,
    'lg:col-span-2',
  )

/**
 * The order counts: `byMethod` shows the first three even at zero and the others only with an
 * amount. `as const` keeps each key literal, so that it can index the sales.
 */
const allMethods = [
  { label: 'Efectivo', key: 'efectivo', colour: '--color-success' },
  { label: 'Tarjeta/TPV', key: 'tarjeta', colour: '--color-info' },
  { label: 'Bizum', key: 'bizum', colour: '--color-neutral' },
  { label: 'Web y QR', key: 'web', colour: '--color-secondary' },
  { label: 'Plataformas', key: 'plataforma', colour: '--color-accent' },
  { label: 'Tarjetas regalo', key: 'tarjeta_regalo', colour: '--color-warning' },
  { label: 'Otros', key: 'otros', colour: '--color-base-300' },
] as const

/**
 * With null sales the card already stands, with three rows at zero and an empty ring, so it keeps
 * its form while the figures are on their way.
 */
export function byMethod(sales: Sales | null, line: string) {
  const money = moneyOfSales(sales)
  // A negative amount is truthy and keeps its row; from the fourth method on, zero drops out.
  const methods = allMethods.filter(({ key }, place) => place < 3 || sales?.[key])
  // Goes by the same places as `methods`, and so does `shares`; filtering one alone would put
  // amounts beside the wrong label. The rows print these signed amounts, while the ring and the
  // percentages use the clamped ones. With 60, 50 and -10 the shares are 60, 50 and 0 of 110,
  // shown as 55%, 45% and 0%, and the third row still says -10.
  const amounts = methods.map(({ key }) => sales?.[key] ?? 0)
  // more may have been given back than taken
  const shares = amounts.map(amount => Math.max(0, amount))
  // Zero when nothing was taken or every amount is negative. Then a plain ring replaces the chart,
  // and `sum || 1` below keeps 0 / 0 from printing NaN%.
  const sum = shares.reduce((one, other) => one + other, 0)
  const ring = sum
    ? chart({
        kind: 'doughnut',
        title: 'Métodos de pago',
        labels: methods.map(({ label }) => label),
        values: shares,
        colours: methods.map(({ colour }) => colour),
        money,
      })
    : html`<div class="h-full rounded-full border-[1.3rem] border-base-200"></div>`
  return panel(
    'Métodos de pago',
    line,
    sales?.simbolo === null
      ? mixed()
      : html`<div class="relative mx-auto size-36">${ring}</div>
          <ul class="grid gap-1">${methods.map(
            ({ label, colour }, place) => html`<li class="flex flex-wrap items-center justify-end gap-x-2">
              <span class="size-3 rounded-full" style="background: var(${colour})"></span>
              <span class="flex-1">${label}</span>
              <span class="money">${amountIn(money, amounts[place])}</span>
              <span class="min-w-12 text-right text-sm tabular-nums opacity-75">
                (${((shares[place] / (sum || 1)) * 100).toFixed(0)}%)
              </span>
            </li>`,
          )}</ul>`,
  )
}

// ---------------------------------------------------------------- the best

const medals = ['🥇', '🥈', '🥉']

/**
 * Does not sort: the rows must come best first. Places 0 to 2 get a medal, and place 3 falls
 * through to the number 4.
 */
const ranking = (rows: { nombre: string; words: unknown; value: unknown }[]) => html`
  <ol class="grid gap-1">${rows.map(
    ({ nombre, words, value }, place) => html`<li class="flex min-h-9 items-center gap-3">
      <span class="w-6 text-center opacity-90">${medals[place] ?? place + 1}</span>
      <span class="min-w-0 flex-1">
        <span class="line-clamp-2 wrap-anywhere">${nombre}</span>
        ${words ? html`<span class="text-sm opacity-75">${words}</span>` : nothing}
      </span>
      <span class="money">${value}</span>
    </li>`,
  )}</ol>`

/**
 * Null is still loading, an empty list has no data. `toFixed(2)` cuts the noise of added fractions
 * and `Number` the zeros that it leaves: 3 gives "3x", 2.5 gives "2.5x" and 0.333 gives "0.33x".
 */
export const topProducts = (title: string, sales: Sales | null) =>
  panel(
    title,
    '',
    !sales
      ? quiet('Cargando...')
      : sales.productos.length
        ? ranking(
            sales.productos.map(({ nombre, cantidad }) => ({
              nombre,
              words: '',
              value: `${Number(cantidad.toFixed(2))}x`,
            })),
          )
        : quiet('Sin datos'),
  )

/**
 * The currency comes from the caller as `money`. Its decimals are set to 0 in a copy, so whole
 * amounts appear here and the caller's object stays as it was.
 */
export const topRiders = (title: string, deliveries: Deliveries | null, money: Money, line = '') =>
  panel(
    title,
    line,
    !deliveries
      ? quiet('Cargando...')
      : deliveries.repartidores.length
        ? ranking(
            deliveries.repartidores.map(({ nombre, entregas, importe }) => ({
              nombre,
              words: `${entregas} ${entregas === 1 ? 'entrega' : 'entregas'}`,
              value: amountIn({ ...money, decimales: 0 }, importe),
            })),
          )
        : quiet('Sin entregas en este periodo'),
  )

// ---------------------------------------------------------------- the club

export const clubCards = (cards: Omit<Figure, 'isMain'>[]) =>
  html`<dl class="grid gap-3 sm:grid-cols-3 lg:gap-4">${cards.map(
    ({ title, value, line }) => html`<div class="card bg-base-100 p-4 lg:px-5">
    <dt class="text-sm opacity-75">${title}</dt>
    <dd class="money text-3xl">${value}</dd>
    <dd class="text-sm opacity-75">${line}</dd>
  </div>`,
  )}</dl>`
