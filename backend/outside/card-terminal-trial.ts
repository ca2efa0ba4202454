/**
 * A trial card terminal, for a service without a real one: whoever opens the page `/datafono` is the guest with the card, who
 * pays, is declined, or lets everybody wait. It keeps its orders in memory only.
 */
import type { CardOrder, CardTerminal, Outcome } from './terminal-orders.ts'

const mostOrders = 50

export interface TrialOrder extends Pick<CardOrder, 'reference' | 'amount' | 'currency' | 'tid'>, Outcome {}

export function trialTerminal(): CardTerminal {
  let orders: TrialOrder[] = []
  return {
    async order({ reference, amount, currency, tid }) {
      orders = [{ reference, amount, currency, tid, state: 'waiting' as const }, ...orders].slice(
        0,
        mostOrders,
      )
    },
    async outcome(reference) {
      return orders.find(order => order.reference === reference) ?? { state: 'unknown' }
    },
    async page(app) {
      app.get('/', async () => orders)
      app.put<{ Params: { reference: string }; Body: { approved?: boolean } }>(
        '/:reference',
        async ({ params, body }, answer) => {
          const order = orders.find(({ reference }) => reference === params.reference)
          if (!order) return answer.callNotFound()
          if (order.state !== 'waiting') return order
          const number = `${Date.now()}`.slice(-6)
          return Object.assign(
            order,
            body?.approved === true
              ? { state: 'approved', authCode: number, transactionId: `PRUEBA-${number}` }
              : { state: 'declined', error: 'Tarjeta denegada' },
          )
        },
      )
    },
  }
}
