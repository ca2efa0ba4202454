/** A process that dies without warning while orders come in loses none that it acknowledged and doubles none. */
import type { ChildProcess } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { freePort, signInWaiter, startProcess } from './support/process.ts'

/**
 * Both starts get this one directory, so the second process finds what the first had written
 * before it died.
 */
const data = mkdtempSync(join(tmpdir(), 'zantivo-'))
let running: ChildProcess | undefined
afterAll(() => {
  running?.kill('SIGKILL')
  rmSync(data, { recursive: true, force: true })
})

test('orders survive a killed process, each once', async () => {
  const port = await freePort()
  const start = async () => {
    running = await startProcess({ PORT: String(port), DATA_DIR: data })
    return signInWaiter(`http://localhost:${port}`)
  }
  const waiter = await start()

  const keys: string[] = Array.from({ length: 400 }, () => randomUUID())
  const acknowledged = new Set<string>()
  const waiting = [...keys]
  const senders = Array.from({ length: 8 }, async () => {
    // The eight senders share one list. Taking a key needs no await, so no two of them get the
    // same one. A key whose order fails is gone from this list but still in keys, from which it is
    // repeated later.
    for (let key = waiting.pop(); key; key = waiting.pop()) {
      const answer = await waiter.order(key).catch(() => null)
      if (!answer?.ok) return
      acknowledged.add(key)
      // Answers under way may still be counted after the hundredth, so the check below asks for at
      // least 100.
      if (acknowledged.size === 100) running?.kill('SIGKILL')
    }
  })
  await Promise.all(senders)
  expect(acknowledged.size).toBeGreaterThanOrEqual(100)
  // With all 400 acknowledged, the kill would have come too late to test anything.
  expect(acknowledged.size).toBeLessThan(keys.length)

  const again = await start()
  const found = await again.stored()
  expect([...acknowledged].filter(key => !found.includes(key))).toEqual([])

  // the handsets repeat what got no answer
  for (const key of keys) if (!acknowledged.has(key)) expect((await again.order(key)).ok).toBe(true)
  // Sorted lists are compared, not sets, so a key stored twice fails here.
  expect((await again.stored()).filter(key => keys.includes(key)).sort()).toEqual([...keys].sort())
}, 180_000)
