/** The restaurants' card terminals, reached over the service that drives them; or a trial terminal, or none. */
import type { CardService, Settings } from '../server/settings.ts'
import { trialTerminal } from './card-terminal-trial.ts'
import type { CardTerminal, Outcome } from './terminal-orders.ts'

export const openCardTerminal = ({ cardService, trialPrinters }: Settings): CardTerminal | null =>
  cardService ? overService(cardService) : trialPrinters ? trialTerminal() : null

/** Orders are posted to `/charges`, and `/charges/<reference>` says how one stands. */
function overService({ url, key }: CardService): CardTerminal {
  const ask = (path: string, how: RequestInit = {}) =>
    fetch(`${url.replace(/\/$/, '')}/charges${path}`, {
      ...how,
      headers: { authorization: `Bearer ${key}`, 'content-type': 'application/json' },
      signal: AbortSignal.timeout(10_000),
    })
  return {
    async order(order) {
      const reply = await ask('', { method: 'POST', body: JSON.stringify(order) })
      if (!reply.ok) throw new Error(`The card service did not take the order (${reply.status})`)
    },
    async outcome(reference) {
      const reply = await ask(`/${encodeURIComponent(reference)}`)
      if (reply.status === 404) return { state: 'unknown' }
      if (!reply.ok) throw new Error(`The card service does not say how an order stands (${reply.status})`)
      return (await reply.json()) as Outcome
    },
  }
}
