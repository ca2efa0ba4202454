/** What the waiter's page tells others at once: the cashiers that a table changed, a waiter that another is there too. */
import { backendClient } from '../shared/backend/index.ts'
import { session } from '../shared/session.ts'
import { page } from './state.ts'
import { waiterToast } from './toast.ts'

let channel: ReturnType<typeof backendClient.channel> | undefined

interface Colleague {
  mesa_id: string
  nombre?: string
}

export function joinCashiers() {
  channel = backendClient.channel(`cashier-global-changes-${page.restaurantId}`)
  channel.onBroadcast<Colleague>('mesa_compartida', ({ mesa_id, nombre }) => {
    if (page.screen === 'order' && page.tableId === mesa_id)
      waiterToast(`👥 ${nombre || 'Otra persona'} también ha abierto esta mesa`, 4000)
  })
  channel.join()
}

export function tellCashiers(event: 'force_sync' | 'print_cancel_item', payload: Record<string, unknown>) {
  channel?.send(event, payload)
}

/** Whoever has the table open hears that this waiter is there as well. */
export const tellColleague = (mesa_id: string) =>
  channel?.send('mesa_compartida', { mesa_id, nombre: session()?.nombre } satisfies Colleague)
