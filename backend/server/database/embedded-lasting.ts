/** The embedded Postgres as long as the service runs: when it ends, it is opened again for whoever comes next. */
import { EmbeddedPostgres } from './embedded-postgres.ts'
import { isAway } from './index.ts'

interface Listener {
  hear: (payload: string) => void
  /** It was away, and may have missed something. */
  missed?: () => void
}

/** Opening it takes a second, and whoever waits behind somebody who tried in vain need not try as well. */
const triedAgainAfter = 2000

export type LastingPostgres = Awaited<ReturnType<typeof openLasting>>

export async function openLasting(folder: string) {
  const listeners = new Map<string, Listener[]>()
  const start = () =>
    EmbeddedPostgres.open(folder, (channel, payload) => {
      for (const { hear } of listeners.get(channel) ?? []) hear(payload)
    })
  let postgres = await start()
  let triedInVainAt = -Infinity

  async function startAgain() {
    if (performance.now() - triedInVainAt < triedAgainAfter) throw isAway()
    try {
      postgres = await start()
      for (const channel of listeners.keys()) await postgres.ask({ channel })
    } catch (error) {
      console.error('[database] it does not open:', error)
      if (!postgres.ended) await postgres.close().catch(() => {})
      triedInVainAt = performance.now()
      throw isAway()
    }
    for (const { missed } of [...listeners.values()].flat()) missed?.()
  }

  const lasting = {
    /** From then on it stays ended. */
    isClosing: false,
    get ended() {
      return postgres.ended
    },
    async current() {
      if (postgres.ended && !lasting.isClosing) await startAgain()
      return postgres
    },
    /** Answers whether Postgres has still to be asked for this channel. */
    addListener(channel: string, listener: Listener) {
      const others = listeners.get(channel) ?? []
      listeners.set(channel, [...others, listener])
      return !others.length
    },
  }
  return lasting
}
