/** Charts, the best of their kind, deliveries and the club. */
import { html, nothing } from 'lit-html'
import { chart } from '../../../shared/sales/charts.ts'
import { amountIn } from '../../../shared/sales/money.ts'
import { figures, money } from './data.ts'

const panel = (title: string, line: unknown, body: unknown, look = '') => html`
  <section class="card min-w-0 gap-3 bg-base-100 p-4 lg:p-5 ${look}">
    <div>
      <h2 class="text-lg font-semibold">${title}</h2>
      ${line ? html`<p class="text-sm opacity-75">${line}</p>` : nothing}
    </div>
    ${body}
  </section>`

const quiet = (words: string) => html`<p class="py-6 text-center opacity-75">${words}</p>`

/** Some figures say something only over many months; they name them. */
const since = () => `Desde enero de ${new Date().getFullYear() - 1}`

/** Euros and pesos add up to nothing. */
const isMixed = () => figures.sales?.simbolo === null
const mixed = () => quiet('Tus sedes cobran en monedas distintas: sus importes no se suman.')

// ---------------------------------------------------------------- charts

/** The hours in which restaurants sell. */
const hours = Array.from({ length: 17 }, (_, place) => place + 7)

export const byHour = () =>
  panel(
    'Ventas por hora',
    `Distribución temporal de ingresos · ${since()}`,
    isMixed()
      ? mixed()
      : html`<div class="relative h-60">${
          figures.hours && figures.sales
            ? chart({
                kind: 'bar',
                title: 'Ventas por hora',
                labels: hours.map(hour => `${hour}h`),
                values: hours.map(hour => figures.hours?.find(({ hora }) => hora === hour)?.importe ?? 0),
                money: money(),
              })
            : nothing
        }</div>`,
    'lg:col-span-2',
  )

const methods = [
  { label: 'Efectivo', key: 'efectivo', colour: '--color-primary' },
  { label: 'Tarjeta/TPV', key: 'tarjeta', colour: '--color-info' },
  { label: 'Bizum', key: 'bizum', colour: '--color-neutral' },
] as const

export function byMethod() {
  const amounts = methods.map(({ key }) => figures.sales?.[key] ?? 0)
  // more may have been given back than taken
  const shares = amounts.map(amount => Math.max(0, amount))
  const sum = shares.reduce((one, other) => one + other, 0)
  const ring = sum
    ? chart({
        kind: 'doughnut',
        title: 'Métodos de pago',
        labels: methods.map(({ label }) => label),
        values: shares,
        colours: methods.map(({ colour }) => colour),
        money: money(),
      })
    : html`<div class="h-full rounded-full border-[1.3rem] border-base-200"></div>`
  return panel(
    'Métodos de pago',
    '% desglose del período',
    isMixed()
      ? mixed()
      : html`<div class="relative mx-auto size-36">${ring}</div>
          <ul class="grid gap-1">${methods.map(
            ({ label, colour }, place) => html`<li class="flex items-center gap-2">
              <span class="size-3 rounded-full" style="background: var(${colour})"></span>
              <span class="flex-1">${label}</span>
              <span class="money">${amountIn(money(), amounts[place])}</span>
              <span class="w-14 text-right text-sm tabular-nums opacity-75">
                (${((shares[place] / (sum || 1)) * 100).toFixed(0)}%)
              </span>
            </li>`,
          )}</ul>`,
  )
}

// ---------------------------------------------------------------- the best

const medals = ['🥇', '🥈', '🥉']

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

export const topProducts = () =>
  panel(
    '🏆 Top Productos',
    '',
    !figures.sales
      ? quiet('Cargando...')
      : figures.sales.productos.length
        ? ranking(
            figures.sales.productos.map(({ nombre, cantidad }) => ({
              nombre,
              words: '',
              value: `${Number(cantidad.toFixed(2))}x`,
            })),
          )
        : quiet('Sin datos'),
  )

export const topRiders = () =>
  panel(
    '🛵 Top Repartidores',
    since(),
    !figures.deliveries
      ? quiet('Cargando...')
      : figures.deliveries.repartidores.length
        ? ranking(
            figures.deliveries.repartidores.map(({ nombre, entregas, importe }) => ({
              nombre,
              words: `${entregas} entregas`,
              value: amountIn({ ...money(), decimals: 0 }, importe),
            })),
          )
        : quiet('Sin entregas en este periodo'),
  )

const lines = (words: Record<string, unknown>) => html`
  <dl class="grid grid-cols-1 gap-3">${Object.entries(words).map(
    ([title, value]) => html`<div class="flex items-baseline justify-between gap-4">
      <dt class="shrink-0 opacity-75">${title}</dt>
      <dd class="money min-w-0 truncate text-xl">${value}</dd>
    </div>`,
  )}</dl>`

export const deliveriesToday = () =>
  panel(
    '📦 Reparto hoy',
    '',
    lines({
      'Tiempo medio': `${figures.today?.minutos ?? '--'} min`,
      'Total entregas': figures.today?.entregas ?? 0,
      'Top repartidor': figures.today?.repartidores[0]?.nombre ?? '--',
    }),
  )

// ---------------------------------------------------------------- the club

export function club() {
  const { club } = figures
  const cards = [
    ['Nuevos en club', club?.nuevos ?? '—', `Total: ${club?.miembros ?? '—'} miembros · ${since()}`],
    ['Puntos activos', club ? club.puntos.toLocaleString('es') : '—', 'Puntos en circulacion'],
    [
      'Cashback total',
      club && figures.sales ? amountIn(money(), club.cashback) : '—',
      'Saldo acumulado clientes',
    ],
  ]
  return html`<dl class="grid gap-3 sm:grid-cols-3 lg:gap-4">${cards.map(
    ([title, value, line]) => html`<div class="card bg-base-100 p-4 lg:px-5">
      <dt class="text-sm opacity-75">${title}</dt>
      <dd class="money text-3xl">${value}</dd>
      <dd class="text-sm opacity-75">${line}</dd>
    </div>`,
  )}</dl>`
}
