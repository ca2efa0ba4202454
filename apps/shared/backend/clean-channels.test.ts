/** Leaving a page removes its live channels. */
import { afterEach, expect, test, vi } from 'vitest'

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('a page that goes leaves the channels that it still holds, once', async () => {
  // Faked before the import, because the module makes its first try while loading, finds no client
  // and sets a timer of 500 ms for the next.
  vi.useFakeTimers()
  const log = vi.spyOn(console, 'log').mockImplementation(() => {})
  const listeners = new Map<string, () => void>()
  vi.stubGlobal('addEventListener', (name: string, listen: () => void) => listeners.set(name, listen))
  await import('./clean-channels.ts')

  const left: string[] = []
  const client = { channel: (name: string) => ({ leave: () => left.push(name) }) }
  // Opened before `channel` is wrapped, so it is not in the set and stays out of `left`.
  client.channel('opened before')
  vi.stubGlobal('backendClient', client)
  vi.advanceTimersByTime(500)

  for (const name of ['floor', 'kitchen']) client.channel(name)
  client.channel('closed by its screen').leave()
  listeners.get('pagehide')?.()
  // The first event emptied the set, so this one returns before logging or leaving anything.
  listeners.get('pagehide')?.()
  expect(left).toEqual(['closed by its screen', 'floor', 'kitchen'])
  expect(log.mock.calls).toEqual([['[zv-realtime-cleanup] Limpiando 2 canales (pagehide)']])
})
