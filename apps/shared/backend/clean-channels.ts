/**
 * Removes the page's live channels as soon as it is hidden or left. A browser may keep the connection of a page
 * that is going alive for seconds; both it and the page that follows would then handle one order, and print it
 * twice. The till, the waiter's and the kitchen's page and the diners' page load this after their own module.
 */
import type { Channel } from './channel.ts'

interface Client {
  channel(name: string): Channel
  __zv_cleanup_installed?: boolean
  __zv_cleanup_channels?: Set<Channel>
}

const page = globalThis as typeof globalThis & {
  backendClient?: Client
  _zvCleanupAllChannels?: (reason: string) => void
}

const betweenTries = 500
const mostTries = 60

/** Looks for the client that the page publishes. */
function attachSoon(triesLeft: number) {
  if (!cleanUpChannels() && triesLeft > 1) setTimeout(attachSoon, betweenTries, triesLeft - 1)
}

/** Channels opened before this are not known: a page that builds its client late calls it at once. */
export function cleanUpChannels(): boolean {
  const client = page.backendClient
  if (typeof client?.channel !== 'function') return false
  if (client.__zv_cleanup_installed) return true

  const open = new Set<Channel>()
  const openChannel = client.channel
  client.channel = (...args) => {
    const channel = openChannel.apply(client, args)
    open.add(channel)
    const leave = channel.leave
    channel.leave = () => {
      open.delete(channel)
      leave.call(channel)
    }
    return channel
  }

  page._zvCleanupAllChannels = reason => {
    if (!open.size) return
    console.log(`[zv-realtime-cleanup] Limpiando ${open.size} canales (${reason})`)
    for (const channel of [...open]) channel.leave()
  }
  // not at `beforeunload`: that also comes for a download or a telephone link, and the page stays without channels
  addEventListener('pagehide', () => page._zvCleanupAllChannels?.('pagehide'))
  // a page that the browser kept and shows again would hear nothing
  addEventListener('pageshow', event => event.persisted && location.reload())
  client.__zv_cleanup_installed = true
  client.__zv_cleanup_channels = open
  return true
}

attachSoon(mostTries)
