/** Sales as a table for a spreadsheet in Spanish: semicolons between the fields, commas in the amounts. */
import type { Sale } from './history.ts'

interface SalesTable {
  company: string
  period: string
  money: { symbol: string; taxName: string; taxPct: number }
}

const states = { venta: 'Pagado', devolucion: 'Devuelto', cancelada: 'Cancelada', pendiente: 'Pendiente' }

export function buildTicketsCsv(sales: Sale[], { company, period, money }: SalesTable, now: Date) {
  const { symbol, taxName, taxPct } = money
  // The amounts include the tax, so it is divided out: 11.00 at 10% leaves 10.00.
  const untaxed = ({ importe }: Sale) => importe / (1 + taxPct / 100)
  // the restaurant's rate may have been another one when a ticket was issued
  const isUsual = sales.every(
    sale =>
      sale.base_imponible === null || Math.abs(sale.base_imponible - untaxed(sale)) < 10 ** -sale.decimales,
  )
  // The headings name the rate only if each base given by a ticket lies less than one smallest
  // unit from the one worked out at `taxPct`. With 10%, a ticket of 11.00 whose base is 9.09
  // leaves the rate out. An empty list counts as usual.
  const rate = isUsual ? ` ${taxPct}%` : ''
  const parts = (sale: Sale) => {
    // Only null falls back to the calculation; a base of 0 is kept.
    const base = sale.base_imponible ?? untaxed(sale)
    return [sale.importe, base, sale.importe - base]
  }
  // Total, base and tax, in the order of `parts`. The `map` below fills them as it goes, with
  // unrounded amounts, so it has to run before the last row is written.
  const sums = [0, 0, 0]
  const lines = sales.map(sale => {
    const amounts = parts(sale)
    for (const [place, amount] of amounts.entries()) sums[place] += amount
    const moment = new Date(sale.movido_el)
    const timeZone = sale.zona_horaria
    return [
      sale.numero_ticket || sale.id.slice(0, 8),
      moment.toLocaleDateString('es-ES', { timeZone }),
      moment.toLocaleTimeString('es-ES', { timeZone, hour: '2-digit', minute: '2-digit' }),
      sale.tipo,
      sale.cliente ?? '',
      sale.metodo_pago || '—',
      sale.cajero ?? '',
      states[sale.clase],
      ...amounts.map(amount => written(amount, sale.decimales)),
    ]
  })
  // Seven empty fields after "TOTAL" put the sums under the three columns of amounts. Without
  // sales, the amounts get two decimals.
  return [
    ['Empresa', company],
    ['Período', period],
    ['Generado el', now.toLocaleString('es-ES', { timeZone: sales[0]?.zona_horaria })],
    [`Tipo ${taxName}`, isUsual ? `Restauración ${taxPct}%` : 'El de cada ticket'],
    ['Nº tickets', String(sales.length)],
    [],
    ['Nº Ticket', 'Fecha', 'Hora', 'Tipo Venta', 'Cliente', 'Método Pago', 'Cajero', 'Estado'].concat([
      `Total (${symbol})`,
      `Base Imponible${rate} (${symbol})`,
      `${taxName}${rate} (${symbol})`,
    ]),
    ...lines,
    [],
    ['TOTAL', ...Array(7).fill(''), ...sums.map(sum => written(sum, sales[0]?.decimales ?? 2))],
  ]
    .map(fields => fields.map(quoted).join(';'))
    .join('\r\n')
}

const written = (amount: number, decimals: number) => {
  const text = amount.toFixed(decimals).replace('.', ',')
  // Rounding -0.001 to two decimals gives "-0.00"; a zero loses that sign.
  return Number(amount.toFixed(decimals)) === 0 ? text.replace('-', '') : text
}

/** A name that begins like a formula would be worked out by the spreadsheet; an apostrophe keeps it a text. */
const quoted = (field: string) =>
  `"${(/^[=+@\t\r]|^-(?!\d+,\d\d$)/.test(field) ? `'${field}` : field).replaceAll('"', '""')}"`
