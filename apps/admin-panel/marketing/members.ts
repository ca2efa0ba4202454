/** The members of the club by what they have most of, as the database ranks and finds them. */
import type { Functions } from '../../../domain/rows.ts'
import type { Segment } from '../../../domain/segments.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { formatPrice } from '../../shared/currency.ts'
import { redraw } from '../../shared/draw.ts'
import { oneAtATime } from '../../shared/one-at-a-time.ts'
import { page } from '../state.ts'

export type Member = Functions['socios_club']['answer'][number] & { segmento: Segment }

interface Metric {
  label: string
  header: string
  value: (member: Member) => unknown
}

export const metrics = {
  puntos: { label: 'Puntos', header: 'Puntos', value: ({ puntos }) => puntos },
  visitas: { label: 'Visitas', header: 'Visitas', value: ({ visitas }) => visitas },
  gasto: {
    label: 'Gasto',
    header: 'Gasto Total',
    value: ({ total_gastado }) => formatPrice(total_gastado),
  },
  cashback: {
    label: 'Cashback',
    header: 'Cashback',
    value: ({ saldo_cashback }) => formatPrice(saldo_cashback),
  },
} satisfies Record<string, Metric>

const atOnce = 100

export const ranking = {
  metric: 'puntos' as keyof typeof metrics,
  search: '',
  shown: atOnce,
  /** Null until they are here. A failed reading leaves them as they are. */
  members: null as Member[] | null,
  /** The search that found the members, and their order. */
  found: '',
  by: 'puntos' as keyof typeof metrics,
  failure: '',
}

export const loadRanking = oneAtATime(async () => {
  const { metric, search, shown } = ranking
  const { data, error } = await backendClient.rpc('socios_club', {
    p_local_id: page.adminLocalId,
    p_orden: metric,
    p_buscar: search,
    p_cuantos: shown,
  })
  if (data) Object.assign(ranking, { members: data, found: search.trim(), by: metric })
  ranking.failure = error?.message ?? ''
  redraw()
})

/** Looks for other members, or in another order; the list then begins anew. */
export function rank(changes: Partial<Pick<typeof ranking, 'metric' | 'search'>>) {
  Object.assign(ranking, { shown: atOnce }, changes)
  redraw()
  return loadRanking()
}

export function showMore() {
  ranking.shown += atOnce
  return loadRanking()
}
