/** Messages from the restaurant's other pages to the tills, and whether this one hears them. */
import { backendClient } from '../shared/backend/index.ts'
import { orders } from '../shared/dining-room/live.ts'
import { restaurant } from '../shared/dining-room/restaurant.ts'
import { joinSync, type SyncMessages } from '../shared/dining-room/sync.ts'
import { redraw } from '../shared/draw.ts'
import { mostrarNotificacion } from './notice.ts'
import { page } from './state.ts'

export const followSync = () => joinSync({ force_sync: message => void fetchOrder(message) }, tellStatus)

/** Something is new at a table. Its order is taken from the database, whatever was said of it. */
async function fetchOrder({ mesa_id, comanda }: SyncMessages['force_sync']) {
  const { id } = (comanda ?? {}) as { id?: string }
  if (!id && !mesa_id) return
  const request = backendClient.from('comandas').select().eq('local_id', restaurant.id)
  const { data, error } = await (id
    ? request.eq('id', id)
    : request
        .eq('mesa_id', mesa_id)
        .in('estado', ['abierta', 'en_cocina', 'pendiente_pago', 'pagada'])
        .order('creado_el', { ascending: false })
        .limit(1))
  if (error) console.error('[force_sync]', error.message)
  for (const order of data ?? []) orders.take(order)
}

/** A line that comes back within moments is worth no message. */
let longAway: ReturnType<typeof setTimeout> | undefined

function tellStatus(status: 'SUBSCRIBED' | 'CLOSED' | 'ERROR') {
  page.online = status === 'SUBSCRIBED'
  clearTimeout(longAway)
  const tell = () => mostrarNotificacion('🔴 Error crítico de conexión al servidor en tiempo real', 'error')
  if (status === 'CLOSED') longAway = setTimeout(tell, 5000)
  if (status === 'ERROR') tell()
  redraw()
}
