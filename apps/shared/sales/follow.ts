/**
 * Tells a page that sales may have changed: throttled to every few seconds, after a while anyway, and only while somebody can
 * see it.
 *
 *   followSales({ name: 'dashboard-live', restaurants: [id], anyway: 60_000 }, load)
 */
import { backendClient } from '../backend/index.ts'

const shortest = 4000
const longest = 15_000

interface Followed {
  /** The channel's. */
  name: string
  restaurants: string[]
  /** After how many milliseconds it tells without any news. */
  anyway: number
  /** Whether the page shows its sales now. */
  isOpen?: () => boolean
}

export function followSales(
  { name, restaurants, anyway, isOpen = () => true }: Followed,
  tell: () => unknown,
) {
  let rest = shortest
  let waiting = false
  let missed = false
  let toldAt = Date.now()

  const tellWhoeverSees = async () => {
    // the view is read anew when it is opened; the window may only have been covered
    missed = document.hidden || !isOpen()
    if (missed) return
    toldAt = Date.now()
    const from = performance.now()
    await tell()
    // what takes long, as a month does, is asked for less often: the tills wait for the same database
    rest = Math.min(longest, Math.max(shortest, 5 * (performance.now() - from)))
  }
  const hear = () => {
    if (waiting) return
    waiting = true
    setTimeout(() => {
      waiting = false
      tellWhoeverSees()
    }, rest)
  }

  const filter = `local_id=in.(${restaurants})`
  const channel = backendClient.channel(name)
  // a part of a bill that stays open changes its table alone
  for (const table of ['comandas', 'clientes', 'mesas'] as const) channel.onChange({ table, filter }, hear)
  // what changed during an interruption was missed
  channel.join(status => status === 'SUBSCRIBED' && hear())
  setInterval(tellWhoeverSees, anyway)
  // the connection may have lasted though a read has failed
  addEventListener('online', hear)
  // in a pocket a phone's page stands still, and does not know what it has missed
  document.addEventListener('visibilitychange', () => {
    if (missed || Date.now() - toldAt > longest) tellWhoeverSees()
  })
}
