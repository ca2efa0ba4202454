/** Data of the page: the figures of the range all together, so that they agree, and its orders page by page. */
import { backendClient } from '../shared/backend/index.ts'
import { serviceTime } from '../shared/clock.ts'
import { redraw } from '../shared/draw.ts'
import { oneAtATime } from '../shared/one-at-a-time.ts'
import type { Figures } from '../shared/sales/figures.ts'
import { salesPages } from '../shared/sales/pages.ts'
import { page } from './state.ts'

export const live = {
  /** Null until they are read. They stay while the next ones are on their way, and when the network is gone. */
  sales: null as Figures<'cifras_ventas'> | null,
  hours: null as Figures<'ventas_por_hora'>[] | null,
  deliveries: null as Figures<'cifras_reparto'> | null,
  club: null as Figures<'cifras_club'> | null,
  service: null as Figures<'cifras_en_vivo'> | null,
  /** Of which range they are, and when they were read. */
  range: '',
  readAt: 0,
  failure: '',
}

export const loadFigures = oneAtATime(async () => {
  const { range, restaurantId } = page
  const wanted = { p_locales: [restaurantId], p_rango: range }
  const answers = await Promise.all([
    backendClient.rpc('cifras_ventas', wanted),
    backendClient.rpc('ventas_por_hora', wanted),
    backendClient.rpc('cifras_reparto', wanted),
    backendClient.rpc('cifras_club', wanted),
    backendClient.rpc('cifras_en_vivo', { p_local_id: restaurantId, p_rango: range }),
  ])
  const [sales, hours, deliveries, club, service] = answers
  live.failure = answers.find(({ error }) => error)?.error?.message ?? ''
  if (sales.data && hours.data && deliveries.data && club.data && service.data)
    Object.assign(live, {
      sales: sales.data[0],
      hours: hours.data,
      deliveries: deliveries.data[0],
      club: club.data[0],
      service: service.data[0],
      range,
      readAt: serviceTime(),
    })
  redraw()
})

/** Which orders are looked at. */
export const wish = { type: '', search: '' }

export const history = salesPages(() => ({
  p_locales: [page.restaurantId],
  p_desde: live.service?.desde,
  p_tipo: wish.type || undefined,
  p_texto: wish.search.trim() || undefined,
}))

/** The day on which a range begins comes with its figures. */
export async function readAll() {
  await loadFigures()
  await history.fromNewest()
}

/** Somebody who reads older orders goes on with them. */
export const refresh = () => Promise.all([loadFigures(), history.pages.at ? null : history.fromNewest()])
