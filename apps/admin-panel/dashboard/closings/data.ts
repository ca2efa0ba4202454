/** The closings of the tills, page by page; their tickets once one is unfolded. */
import { daysAfter } from '../../../../domain/calendar.ts'
import type { SalesPage } from '../../../../domain/sales/history.ts'
import { backendClient } from '../../../shared/backend/index.ts'
import { redraw } from '../../../shared/draw.ts'
import { oneAtATime } from '../../../shared/one-at-a-time.ts'
import type { ClosingOfTill } from '../../../shared/sales/closing.ts'
import { managedIds } from '../../restaurants/list.ts'

interface Unfolded {
  /** The tickets so far; null until the first have come. */
  tickets: SalesPage | null
  failure: string
}

export const closings = {
  /** Days as typed, or empty. */
  from: '',
  to: '',
  page: 0,
  /** Null until they are read. */
  total: null as number | null,
  rows: [] as ClosingOfTill[],
  failure: '',
  unfolded: new Map<string, Unfolded>(),
}

/** The days as the database takes them; the last one is included. */
export const typedDays = () => ({
  p_desde: closings.from || undefined,
  p_hasta: closings.to ? daysAfter(closings.to, 1) : undefined,
})

/** Reads the page anew that somebody looks at. */
export const readClosings = oneAtATime(async () => {
  const { data, error } = await backendClient.rpc('cierres_caja', {
    p_locales: managedIds(),
    p_pagina: closings.page,
    ...typedDays(),
  })
  closings.failure = error?.message ?? ''
  if (data) Object.assign(closings, { total: data.total, rows: data.cierres })
  redraw()
})

export function dashLoadCierres() {
  closings.page = 0
  return readClosings()
}

/** So many come at a time. */
export const perPage = 10

export const lastPage = () => Math.max(0, Math.ceil((closings.total ?? 0) / perPage) - 1)

export function dashCierresNav(step: number) {
  closings.page = Math.min(lastPage(), Math.max(0, closings.page + step))
  return readClosings()
}

export function dashToggleCierreComandas(id: string) {
  if (closings.unfolded.delete(id)) return redraw()
  closings.unfolded.set(id, { tickets: null, failure: '' })
  return readTickets(id)
}

/** The first tickets of a closing, or the next ones. */
export async function readTickets(id: string) {
  const unfolded = closings.unfolded.get(id)
  if (!unfolded) return
  unfolded.failure = ''
  redraw()
  const mark = unfolded.tickets?.sigue
  const { data, error } = await backendClient.rpc('ventas_de_cierre', {
    p_cierre_id: id,
    p_antes_de: mark?.antes_de,
    p_id: mark?.id,
  })
  if (error) unfolded.failure = error.message
  // two taps ask for the same ones
  else if (unfolded.tickets?.sigue === mark)
    unfolded.tickets = { ...data, ventas: [...(unfolded.tickets?.ventas ?? []), ...data.ventas] }
  redraw()
}
