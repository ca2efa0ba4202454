/** Sales as a file for a spreadsheet. They are read a thousand at a time, however many there are. */
import type { Functions } from '../../../../domain/rows.ts'
import { buildTicketsCsv } from '../../../../domain/sales/csv.ts'
import type { Sale, SalesMark, SalesPage } from '../../../../domain/sales/history.ts'
import { backendClient } from '../../../shared/backend/index.ts'
import type { Answer } from '../../../shared/backend/rows.ts'
import { serviceTime } from '../../../shared/clock.ts'
import { currency } from '../../../shared/currency.ts'
import { download } from '../../../shared/download.ts'
import { redraw } from '../../../shared/draw.ts'
import { once } from '../../../shared/kit/index.ts'
import { showToast } from '../../../shared/toast.ts'
import { page } from '../../state.ts'
import { periodLabel, wanted, wish } from './data.ts'

let count = 0
export const exportedSoFar = () => (count ? `${count} tickets…` : 'Exportando…')

export const dashExportHistorialExcel = () =>
  exportSales('history export', {
    wanted: wanted(),
    period: periodLabel(wish.period, wish.year),
    file: `tickets-${wish.period === 'all' ? 'historial' : `${wish.period}-${wish.year}`}.csv`,
  })

interface Export {
  wanted: Functions['historial_ventas']['args']
  /** The period as the file names it. */
  period: string
  file: string
  /** Otherwise the newest stand first, as in the history. */
  isOldestFirst?: true
}

export const exportSales = (work: string, { wanted, period, file, isOldestFirst }: Export) =>
  once(work, async () => {
    const sales: Sale[] = []
    let mark = null as SalesMark | null
    count = 0
    do {
      const { data, error }: Answer<SalesPage> = await backendClient.rpc('historial_ventas', {
        ...wanted,
        p_filas: 1000,
        p_antes_de: mark?.antes_de,
        p_id: mark?.id,
      })
      // half a file would look like a whole one
      if (error) return void showToast(`Error al cargar datos: ${error.message}`, 'error', 6000)
      sales.push(...data.ventas.filter(isMoneyOfSales))
      mark = data.sigue
      count = sales.length
      redraw()
    } while (mark)
    if (!sales.length) return void showToast('No hay cobros en el período seleccionado.', 'info')
    if (sales.some(({ simbolo }) => simbolo !== sales[0].simbolo))
      return void showToast('Tus sedes cobran en monedas distintas. Exporta cada una por separado.', 'info')
    const table = {
      company: page.restaurantName || 'Zantivo',
      period,
      money: { ...currency(), symbol: sales[0].simbolo },
    }
    if (isOldestFirst) sales.reverse()
    const csv = buildTicketsCsv(sales, table, new Date(serviceTime()))
    // by the mark at the beginning a spreadsheet knows the letters
    download(new Blob(['\ufeff', csv], { type: 'text/csv;charset=utf-8' }), file)
  })

/** A cancelled order brought nothing, and a gift card counts when it pays: the sum is what the figures say. */
const isMoneyOfSales = ({ clase, tipo }: Sale) => clase !== 'cancelada' && tipo !== 'Tarjeta Regalo'
