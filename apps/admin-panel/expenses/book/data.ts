/** The documents of the chosen time and category, and what the owner changes of them. */
import { quarterOf, quarterRange } from '../../../../domain/quarters.ts'
import type { Changes } from '../../../../domain/rows.ts'
import { backendClient } from '../../../shared/backend/index.ts'
import { redraw } from '../../../shared/draw.ts'
import { publish } from '../../../shared/handlers.ts'
import { deleteRow, newForm, newList, once, openForm } from '../../../shared/kit/index.ts'
import { showToast } from '../../../shared/toast.ts'
import { page } from '../../state.ts'
import { today } from '../../today.ts'
import { gdRefreshAlerts } from '../alerts.ts'
import { dateField } from '../date-field.ts'

export const filters = {
  /** "auto" is the quarter that is running, "all" the whole year. */
  quarter: 'auto' as 'auto' | 'all' | '1' | '2' | '3' | '4',
  /** "all" lists every document there is, whatever the quarter says, and "none" those without a date. */
  year: 'all',
  category: '',
}

export const book = newList({
  read() {
    const days = daysShown()
    let documents = backendClient
      .from('facturas_gastos')
      // only what the book shows: there are thousands of them after some years
      .select(
        'id, fecha_factura, numero_factura, proveedor, nif, categoria_id, base_imponible, iva_total, total, deducible, archivo_url',
      )
      .eq('local_id', page.adminLocalId)
    if (filters.year === 'none') documents = documents.is('fecha_factura', null)
    if (days) documents = documents.gte('fecha_factura', days.from).lte('fecha_factura', days.to)
    if (filters.category) documents = documents.eq('categoria_id', filters.category)
    return documents.order('fecha_factura', { ascending: false, nullsFirst: false }).order('proveedor')
  },
  words: ({ proveedor }) => [proveedor],
})
export type Expense = NonNullable<typeof book.rows>[number]

function daysShown() {
  const { quarter, year } = filters
  if (!Number(year)) return null
  if (quarter === 'all') return { from: `${year}-01-01`, to: `${year}-12-31` }
  return quarterRange(Number(year), quarter === 'auto' ? quarterOf(today()) : Number(quarter))
}

export function choose(chosen: Partial<typeof filters>) {
  Object.assign(filters, chosen)
  book.page = 0
  redraw()
  return book.load()
}

/** The page shows what is stored, so a refused change is undone. */
const changeExpense = (id: string, changes: Changes['facturas_gastos']) =>
  once(id, async () => {
    const { error } = await backendClient.from('facturas_gastos').update(changes).eq('id', id)
    if (error) showToast(`Error: ${error.message}`, 'error')
    else book.rows = book.rows?.map(row => (row.id === id ? { ...row, ...changes } : row)) ?? null
    redraw()
    return !error
  })

export async function gdUpdateCategoria(id: string, category: string) {
  if (await changeExpense(id, { categoria_id: category || null })) showToast('Categoría actualizada')
}

/** The day that stands on the document. */
export async function setDate({ id, fecha_factura, proveedor }: Expense) {
  const form = newForm('fecha-factura', { fecha: fecha_factura ?? '' })
  const stored = await openForm(form, {
    title: proveedor || 'Factura',
    size: 'small',
    fields: () => dateField(form),
    save: () =>
      backendClient
        .from('facturas_gastos')
        .update({ fecha_factura: form.values.fecha || null })
        .eq('id', id),
  })
  if (!stored) return
  showToast('Fecha actualizada')
  await book.load()
}

export const gdUpdateDeducible = (id: string, deducible: boolean) => changeExpense(id, { deducible })

export async function gdDeleteFactura(id: string) {
  if (!(await deleteRow('facturas_gastos', id, forGood, book))) return
  showToast('Factura eliminada')
  gdRefreshAlerts()
}

const forGood = `¿Seguro que quieres eliminar esta factura? Se borrará también el archivo adjunto.

(Las líneas de producto y el histórico de precios asociado también desaparecerán)`

publish({ gdLoadLibro: book.load, gdUpdateCategoria, gdUpdateDeducible, gdDeleteFactura })
