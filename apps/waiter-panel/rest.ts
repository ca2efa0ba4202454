/** The waiters' page beyond its map: what tables open, and what goes on by itself. It comes after the first screen. */
import './published.ts'
import { afterLoading, followChanges } from '../shared/dining-room/data.ts'
import { orders, tables } from '../shared/dining-room/live.ts'
import { joinSync, type SyncMessages } from '../shared/dining-room/sync.ts'
import { resumePayments } from './checkout/checkout.ts'
import { ringForCall } from './floor/calls.ts'
import { watchPass } from './floor/pass.ts'
import { stayInRoom } from './floor/rooms.ts'
import { followGuests } from './order/follow-guests.ts'
import { stayInMenu } from './order/menu-tree.ts'
import { tellGuestsHaveLeft } from './order/open.ts'
import { settleCarts } from './order/settle.ts'
import { page } from './state.ts'
import { waiterToast } from './toast.ts'

export { askDiners, dinersScreen } from './floor/diners.ts'
export { crearMesaVirtual } from './floor/virtual-table.ts'
export { openComanderoView } from './order/open.ts'
export { orderScreen } from './order/order.ts'

/** Begins after the first load: what was there by then is no news. */
export function startWork() {
  for (const follow of [stayInMenu, settleCarts, followGuests]) afterLoading(follow)
  for (const hear of [ringForCall, stayInRoom, tellGuestsHaveLeft]) tables.onNews(hear)
  for (const hear of [watchPass, settleCarts]) orders.onNews(hear)
  followChanges('waiter-panel-changes', 5000)
  joinSync({ mesa_compartida: tellOfColleague })
  resumePayments()
}

function tellOfColleague({ mesa_id, nombre }: SyncMessages['mesa_compartida']) {
  if (page.screen === 'order' && page.tableId === mesa_id)
    waiterToast(`👥 ${nombre || 'Otra persona'} también ha abierto esta mesa`, 4000)
}
