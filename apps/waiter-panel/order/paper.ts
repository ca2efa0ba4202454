/** While no till is open, or its printer stands still, a kitchen that works from paper knows nothing: the waiter has to tell it. */
import { tableLabel } from '../../../domain/tables.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { serviceTime } from '../../shared/clock.ts'
import { tables } from '../../shared/dining-room/live.ts'
import { restaurant } from '../../shared/dining-room/restaurant.ts'
import { showToast } from '../../shared/toast.ts'

const patience = 20_000

/** Something was sent, released, moved or taken off at this table: looks after a while whether its ticket is out. */
export function watchForPaper(table?: string | null) {
  if (!table) return
  const since = new Date(serviceTime()).toISOString()
  setTimeout(async () => {
    const { data } = await backendClient
      .from('comandas')
      .select('id')
      .eq('local_id', restaurant.id)
      .eq('mesa_id', table)
      .eq('impresa', false)
      .lte('sin_papel_desde', since)
      .limit(1)
    const known = tables.get(table)
    if (data?.length && known)
      showToast(`⚠️ Mesa ${tableLabel(known)}: cocina aún no tiene el ticket. Avísales.`, 'warning', 15_000)
  }, patience)
}
