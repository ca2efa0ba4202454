/** The service pauses of the restaurant, as far as they are known, and every change of them. */
import { bringsOrders } from '../../../domain/delivery.ts'
import type { Rows } from '../../../domain/rows.ts'
import type { ServicePauses } from '../../../domain/service-pauses.ts'
import { changeRow } from '../../shared/backend/change-row.ts'
import { backendClient } from '../../shared/backend/index.ts'
import type { Read } from '../../shared/backend/rows.ts'
import { restaurant } from '../../shared/dining-room/restaurant.ts'
import { redraw } from '../../shared/draw.ts'

export const known = {
  /** Null until they have been read. */
  pauses: null as ServicePauses | null,
  /** Services that the office has switched off: customers cannot use them anyway. */
  off: { delivery: false, llevar: false, reservas: false },
  /** Why the pauses could not be read. */
  failure: '',
}

const settingsColumns = 'pausa_servicios, config_servicio, reparto_activo'
type Settings = Read<'locales', typeof settingsColumns>

function keep(settings: Settings) {
  const { takeaway, reservas } = settings.config_servicio
  known.pauses = settings.pausa_servicios
  known.off = { delivery: !bringsOrders(settings), llevar: takeaway === false, reservas: reservas === false }
}

export async function loadPausaServicios() {
  const { data, error } = await backendClient
    .from('locales')
    .select(settingsColumns)
    .eq('id', restaurant.id)
    .single()
  if (data) keep(data)
  known.failure = error?.message ?? ''
  redraw()
}

/**
 * Changes what is stored by now: other tills pause services as well. `change` answers null when there is nothing to do.
 * Nothing is written where nothing could be read.
 */
export async function changePauses(
  change: (pauses: ServicePauses, row: Rows['locales']) => ServicePauses | null,
) {
  const answer = await changeRow('locales', restaurant.id, row => {
    const pausa_servicios = change(row.pausa_servicios, row)
    return pausa_servicios && { pausa_servicios }
  })
  if (answer.data) keep(answer.data)
  redraw()
  return answer
}
