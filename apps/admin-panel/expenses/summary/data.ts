/** The VAT of the chosen period, as the database has worked it out. */
import type { Functions } from '../../../../domain/rows.ts'
import { backendClient } from '../../../shared/backend/index.ts'
import { redraw } from '../../../shared/draw.ts'
import { publish } from '../../../shared/handlers.ts'
import { oneAtATime } from '../../../shared/one-at-a-time.ts'
import { page } from '../../state.ts'
import { thisYear, today } from '../../today.ts'
import { gdRefreshAlerts } from '../alerts.ts'
import { type PeriodChoice, resolveResumenPeriod } from './period.ts'

export const summary = {
  choice: 'auto' as PeriodChoice,
  /** This year, until another one is chosen. */
  year: null as number | null,
  /** The period of the figures; empty until the first ones are here. */
  label: '',
  figures: null as Functions['resumen_iva']['answer'][number] | null,
  failure: '',
}

export const yearShown = () => summary.year ?? thisYear()

export const gdLoadResumen = oneAtATime(async () => {
  const alerts = gdRefreshAlerts()
  const newest = await newestDocument()
  const { label, from, to } = resolveResumenPeriod(summary.choice, yearShown(), today(), newest.data)
  const { data, error } = newest.error
    ? { data: null, error: newest.error }
    : await backendClient.rpc('resumen_iva', { p_local_id: page.adminLocalId, p_desde: from, p_hasta: to })
  if (data) Object.assign(summary, { label, figures: data[0] })
  summary.failure = error?.message ?? ''
  redraw()
  await alerts
})

export function choosePeriod(chosen: Partial<Pick<typeof summary, 'choice' | 'year'>>) {
  Object.assign(summary, chosen)
  redraw()
  return gdLoadResumen()
}

/** The day of the latest document, by which the period is found that has something to show. */
async function newestDocument() {
  if (summary.choice !== 'auto') return { data: null, error: null }
  const { data, error } = await backendClient
    .from('facturas_gastos')
    .select('fecha_factura')
    .eq('local_id', page.adminLocalId)
    .not('fecha_factura', 'is', null)
    .order('fecha_factura', { ascending: false })
    .limit(1)
  return { data: data?.[0]?.fecha_factura ?? null, error }
}

publish({ gdLoadResumen })
