/** The key figures of the chosen range. Until the first ones are here dashes hold their place. */
import { html } from 'lit-html'
import { amountIn } from '../../../shared/sales/money.ts'
import { figures, money } from './data.ts'

interface Figure {
  title: string
  value: unknown
  line: unknown
  /** The one that everybody looks for first. */
  isMain?: true
}

const minutes = (mean: number | null | undefined) => `${mean ?? '—'} min`

function keyFigures(): Figure[] {
  const { sales } = figures
  const amount = (value: number | undefined) => (value === undefined ? '—' : amountIn(money(), value))
  const tables = sales?.mesas_medidas
  return [
    {
      title: 'Ventas',
      value: amount(sales?.ventas),
      line: `Ticket medio: ${amount(sales?.ticket_medio)}`,
      isMain: true,
    },
    { title: 'Comandas', value: sales?.comandas ?? '—', line: 'Pedidos cobrados' },
    { title: 'Take Away', value: sales?.llevar ?? '—', line: amount(sales?.llevar_importe) },
    { title: 'Delivery', value: sales?.domicilio ?? '—', line: amount(sales?.domicilio_importe) },
    { title: 'Pax', value: sales?.comensales || '—', line: 'Comensales' },
    { title: 'Cocina', value: minutes(sales?.minutos_cocina), line: 'Tiempo medio' },
    {
      title: 'Mesa',
      value: minutes(sales?.minutos_mesa),
      line:
        tables === undefined
          ? 'Tiempo comensal'
          : tables
            ? `Sobre ${tables} ${tables === 1 ? 'mesa' : 'mesas'}`
            : 'Sin datos del periodo',
    },
  ]
}

export const cards = () => html`<dl class="grid grid-cols-2 gap-3 lg:grid-cols-4 lg:gap-4">
  ${keyFigures().map(
    ({ title, value, line, isMain }) => html`<div
      class="card justify-between bg-base-100 p-4 lg:px-5 ${isMain ? 'col-span-2' : ''}"
    >
      <dt class="text-sm opacity-75">${title}</dt>
      <dd class="money leading-tight wrap-anywhere ${isMain ? 'text-5xl' : 'text-3xl'}">${value}</dd>
      <dd class="text-sm opacity-75">${line}</dd>
    </div>`,
  )}
</dl>`
