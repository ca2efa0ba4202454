/**
 * A trial card page, for the demo: whoever is sent there pays, is declined, goes back, or lets everybody wait. It keeps its checkouts in memory only.
 */
import { randomUUID } from 'node:crypto'
import type { FastifyInstance } from 'fastify'
import type { CardAccount, Checkout, CheckoutState } from './card-account.ts'

/**
 * Stands in for a card provider: account opens and follows checkouts, and page is a Fastify plugin
 * through which a browser reads one and pays it. Both work on the same map, so a PUT there shows
 * at the next stateOf. A checkout that is not in the map counts as over.
 */
const mostCheckouts = 500

interface TrialCheckout extends Checkout {
  id: string
  state: CheckoutState['state']
  /** The refunded part. */
  returned: number
}

export function trialCardPage() {
  const checkouts = new Map<string, TrialCheckout>()

  const account: CardAccount = {
    async open(checkout) {
      // The same reference finds the same checkout, whatever its state, so asking again gives the
      // same address.
      const known = [...checkouts.values()].find(({ reference }) => reference === checkout.reference)
      const id = known?.id ?? `prueba_${randomUUID()}`
      const paidUrl = checkout.paidUrl.replace('{CHECKOUT_SESSION_ID}', id)
      if (!known) checkouts.set(id, { ...checkout, paidUrl, id, state: 'open', returned: 0 })
      // A Map keeps the order of insertion, so the first key is the oldest checkout.
      if (checkouts.size > mostCheckouts) checkouts.delete([...checkouts.keys()][0])
      return { id, url: `${new URL(paidUrl).origin}/tarjeta/?pago=${id}` }
    },
    async link(payment) {
      const cancelledUrl = new URL('/', payment.paidUrl).href
      return (await account.open({ ...payment, cancelledUrl })).url
    },
    // The transaction is the checkout's own id, under which giveBack finds it again.
    stateOf: async id => ({ state: checkouts.get(id)?.state ?? 'over', transaction: id }),
    async close(id) {
      const checkout = checkouts.get(id)
      if (checkout?.state === 'paid') throw new Error('It has been paid')
      if (checkout) checkout.state = 'over'
    },
    async giveBack(id, amount) {
      const checkout = checkouts.get(id)
      // Set, not added: 10 and then 23 leaves 23 returned.
      if (checkout) checkout.returned = amount
      return 'done'
    },
  }

  async function page(app: FastifyInstance) {
    app.get<{ Params: { id: string } }>('/:id', async ({ params }, answer) => {
      return checkouts.get(params.id) ?? answer.callNotFound()
    })
    app.put<{ Params: { id: string } }>('/:id', async ({ params }, answer) => {
      const checkout = checkouts.get(params.id)
      if (!checkout) return answer.callNotFound()
      // One that is over stays so, and is sent back as it is.
      if (checkout.state === 'open') checkout.state = 'paid'
      return checkout
    })
  }

  return { account, page }
}
