/** The open register of this till. No table is served while there is none. */
import type { Rows } from '../../../domain/rows.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { restaurant } from '../../shared/dining-room/restaurant.ts'
import { redraw } from '../../shared/draw.ts'
import { oneAtATime } from '../../shared/one-at-a-time.ts'
import { device } from '../device.ts'

export type Opening = Rows['apertura_caja']

/** The open registers of the restaurant, the latest first; unknown until they could be read. */
let openings: Opening[] | undefined

export const cashSession = {
  /** Null while the register is closed. A till without a name works with the latest one. */
  get opening(): Opening | null {
    return openings?.find(({ terminal_id }) => !device.terminal || terminal_id === device.terminal) ?? null
  },
  /** False until somebody could say which registers are open. */
  get isKnown() {
    return openings !== undefined
  },
  /** Whether other tills have a register of their own open. */
  get hasOthers() {
    return (openings?.length ?? 0) > 1
  },
}

/** Learns which registers are open. When nobody answers, what was known stands. */
export const checkAperturaCaja = oneAtATime(async () => {
  const { data, error } = await backendClient
    .from('apertura_caja')
    .select()
    .eq('local_id', restaurant.id)
    .eq('activa', true)
    .order('abierto_el', { ascending: false })
  if (error) return console.error('[Caja] Error checking caja status:', error.message)
  openings = data
  redraw()
})

/** Any till may open or close a register, also this one's. */
export function followRegisters() {
  backendClient
    .channel('registers')
    .onChange(
      { table: 'apertura_caja', event: '*', filter: `local_id=eq.${restaurant.id}` },
      checkAperturaCaja,
    )
    .join(status => status === 'SUBSCRIBED' && checkAperturaCaja())
}
