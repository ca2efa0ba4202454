/**
 * Calm charts that follow their data in place: nothing blinks when the page is drawn again.
 *
 *   chart({ kind: 'bar', title: 'Ventas por hora', labels: ['13h', '14h'], values: [120, 80], money })
 *
 * A chart fills the box around it, which has to be `relative` and have a height. The script that draws comes with the first one.
 */
import type { Chart, ChartConfiguration } from 'chart.js'
import { html, nothing } from 'lit-html'
import { AsyncDirective } from 'lit-html/async-directive.js'
import { directive, type ElementPart } from 'lit-html/directive.js'
import { amountIn, type Money } from './money.ts'

interface ChartData {
  kind: 'bar' | 'line' | 'doughnut'
  /** The chart's name for screen readers. */
  title: string
  labels: string[]
  /** A line may end before its labels do. */
  values: number[]
  money: Money
  /** The theme's colours of the slices, such as `--color-success`. Bars and lines have the primary one, and an edge that is seen when this is light. */
  colours?: string[]
}

const colour = (name: string) => getComputedStyle(document.documentElement).getPropertyValue(name).trim()

const faded = (name: string, percent: number) =>
  `color-mix(in srgb, ${colour(name)} ${percent}%, transparent)`

class ChartDirective extends AsyncDirective {
  #chart: Chart | null = null
  #data: ChartData | null = null
  #canvas: HTMLCanvasElement | null = null

  render(_data: ChartData) {
    return nothing
  }

  override update(part: ElementPart, [data]: [ChartData]) {
    const isOther = JSON.stringify(data) !== JSON.stringify(this.#data)
    this.#data = data
    if (!this.#canvas) {
      this.#canvas = part.element as HTMLCanvasElement
      this.#begin()
    } else if (isOther && this.#chart) this.#follow(this.#chart)
    return nothing
  }

  /** The rest of the page does without charts when their script cannot be had. */
  async #begin() {
    const drawer = await import('./chart-drawer.ts').catch(() => null)
    if (!drawer || !this.#canvas || !this.#data || !this.isConnected || this.#chart) return
    this.#chart = new drawer.Chart(
      this.#canvas,
      configuration(this.#data, () => this.#data as ChartData),
    )
  }

  #follow(chart: Chart) {
    const { labels, values } = this.#data as ChartData
    chart.data.labels = labels
    chart.data.datasets[0].data = values
    chart.update()
  }

  override disconnected() {
    this.#chart?.destroy()
    this.#chart = null
  }

  override reconnected() {
    this.#begin()
  }
}

/** `now` gives the data that are shown when somebody points at them. */
function configuration({ kind, labels, values, colours }: ChartData, now: () => ChartData) {
  const isRound = kind === 'doughnut'
  const isLine = kind === 'line'
  // as large as the page's own small letters
  const size = 0.75 * Number.parseFloat(getComputedStyle(document.documentElement).fontSize)
  const font = { family: 'Inter Variable', size }
  const quiet = { color: faded('--color-base-content', 75), font }
  return {
    type: kind,
    data: {
      labels,
      datasets: [
        {
          data: values,
          backgroundColor: colours?.map(colour) ?? faded('--color-primary', isLine ? 12 : 70),
          hoverBackgroundColor: colours?.map(colour) ?? colour('--color-primary'),
          borderColor: colour(isRound ? '--color-base-100' : '--primary-in-letters'),
          ...(kind === 'bar' ? { borderWidth: 1, borderRadius: 6, maxBarThickness: 40 } : { borderWidth: 2 }),
          ...(isLine ? { fill: true, tension: 0.3, pointRadius: 2 } : {}),
        },
      ],
    },
    options: {
      animation: false,
      maintainAspectRatio: false,
      ...(isRound
        ? { cutout: '70%' }
        : {
            scales: {
              x: { grid: { display: false }, ticks: { ...quiet, maxRotation: 0, autoSkipPadding: 8 } },
              y: {
                beginAtZero: true,
                // an empty day has an axis too
                suggestedMax: 10,
                border: { display: false },
                grid: { color: colour('--color-base-300') },
                ticks: {
                  ...quiet,
                  maxTicksLimit: 5,
                  callback: (value: number) =>
                    `${isLine && value >= 1000 ? `${(value / 1000).toFixed(1)}k` : value}${now().money.simbolo}`,
                },
              },
            },
          }),
      plugins: {
        legend: { display: false },
        tooltip: {
          displayColors: false,
          titleFont: font,
          bodyFont: font,
          callbacks: { label: ({ raw }: { raw: number }) => ` ${amountIn(now().money, raw)}` },
        },
      },
    },
  } as ChartConfiguration
}

const drawnChart = directive(ChartDirective)

export const chart = (data: ChartData) => html`<canvas
  role="img"
  aria-label="${data.title}: ${data.values.map((value, place) => `${data.labels[place]} ${amountIn(data.money, value)}`).join(', ')}"
  ${drawnChart(data)}
></canvas>`
