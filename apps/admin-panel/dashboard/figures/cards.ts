/** The key figures of the chosen range. Until the first ones are here dashes hold their place. */
import { amountIn } from '../../../shared/sales/money.ts'
import { type Figure, figureCards } from '../../../shared/sales/panels.ts'
import { figures, money } from './data.ts'

/**
 * Turns the sales figures into the seven key cards, with a dash for whatever is not there yet.
 * Nothing is stored: each draw builds the cards anew from `figures`, so they change as soon as the
 * data does.
 */
const minutes = (mean: number | null | undefined) => `${mean ?? '—'} min`

function keyFigures(): Figure[] {
  const { sales } = figures
  // Zero is an amount and is drawn with its currency; only undefined becomes a dash.
  const amount = (value: number | undefined) => (value === undefined ? '—' : amountIn(money(), value))
  // Undefined means not read yet, 0 that no table was measured, and 1 gives "Sobre 1 mesa".
  const tables = sales?.mesas_medidas
  // Pax uses `||`, so zero diners show as a dash, while zero orders stay a 0 through `??`.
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

export const cards = () => figureCards(keyFigures())
