/** The club in figures, as the database counts them. */
import type { Functions } from '../../../domain/rows.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { redraw } from '../../shared/draw.ts'
import { oneAtATime } from '../../shared/one-at-a-time.ts'
import { page } from '../state.ts'

export const club = {
  /** Null until they are here. A failed reading leaves them as they are. */
  figures: null as Functions['resumen_club']['answer'][number] | null,
  failure: '',
}

export const loadClub = oneAtATime(async () => {
  const { data, error } = await backendClient.rpc('resumen_club', { p_local_id: page.adminLocalId })
  if (data) club.figures = data[0]
  club.failure = error?.message ?? ''
  redraw()
})
