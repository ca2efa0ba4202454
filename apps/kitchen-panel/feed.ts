/** What reaches the kitchen by itself: every change of an order, and the till's word that a table was cancelled. */
import type { Rows } from '../../domain/rows.ts'
import type { Change } from '../shared/backend/channel.ts'
import { backendClient } from '../shared/backend/index.ts'
import { showCancelledCard } from './cancellations.ts'
import { fetchComandas, takeCategories } from './data.ts'
import { orderNow, takeOrder } from './live-orders.ts'
import { page } from './state.ts'

export function subscribeKitchenRealtime() {
  const here = page.restaurantId
  backendClient
    .channel(`kds-cancel-broadcast-${here}`)
    .onBroadcast('comanda-cancelada', hearCancellation)
    .join()
  const filter = `local_id=eq.${here}`
  backendClient
    .channel('kds-changes')
    .onChange({ table: 'comandas', event: '*', filter }, hearOrder)
    .onChange({ table: 'categorias', event: 'UPDATE', filter }, hearCategory)
    .join(status => {
      console.log('KDS Realtime status:', status)
      // changes may have been missed until now
      if (status === 'SUBSCRIBED') fetchComandas()
    })
}

let refetch: ReturnType<typeof setTimeout> | undefined

function scheduleRefetch() {
  clearTimeout(refetch)
  refetch = setTimeout(fetchComandas, 250)
}

interface Cancellation {
  local_id?: string
  mesa_num?: string
  comanda_id?: string
}

/**
 * The till names one order of the table; the others tell of themselves. What is not known here has left the kitchen long
 * ago.
 */
function hearCancellation({ local_id, mesa_num, comanda_id = '' }: Cancellation) {
  if (local_id && local_id !== page.restaurantId) return
  console.log('⛔ [Broadcast] Comanda cancelada recibida:', mesa_num)
  const order = orderNow(comanda_id)
  if (order) showCancelledCard(order)
}

function hearCategory(change: Change<Rows['categorias']>) {
  if (change.event !== 'UPDATE') return
  const others = page.categoryList.filter(category => category.id !== change.new.id)
  takeCategories([...others, change.new])
}

/** The change carries the whole order: it stands on the board at once. The read after it repairs what was lost. */
function hearOrder(change: Change<Rows['comandas']>) {
  console.log('⚡ KDS Update received:', change.event, change.new.estado)
  if (change.event === 'INSERT') takeOrder(change.new)
  if (change.event === 'UPDATE') takeOrder(change.new, change.old as Rows['comandas'])
  scheduleRefetch()
}
