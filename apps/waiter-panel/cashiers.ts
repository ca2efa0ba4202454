/** What the waiter's page tells the cashiers: that a table changed, and that a dish was cancelled. */
import { backendClient } from '../shared/backend/index.ts'
import { page } from './state.ts'

let channel: ReturnType<typeof backendClient.channel> | undefined

export function joinCashiers() {
  channel = backendClient.channel(`cashier-global-changes-${page.restaurantId}`)
  channel.join()
}

export function tellCashiers(event: 'force_sync' | 'print_cancel_item', payload: Record<string, unknown>) {
  channel?.send(event, payload)
}
