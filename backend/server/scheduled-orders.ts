/**
 * Sends what was ordered for later to the kitchen on time, whether or not a till is open. Every process on the database looks;
 * the database lets one of them send each order.
 */
import { setTimeout as pause } from 'node:timers/promises'
import type { Database } from './database/index.ts'
import { asTold } from './errors.ts'

const lookedForEvery = 10_000

export function sendWhenDue(db: Database) {
  const stopping = new AbortController()
  const { signal } = stopping

  async function look() {
    while (!signal.aborted) {
      try {
        await db.withAllRights(query => query('select private.send_due_orders()'))
      } catch (error) {
        // it is as due the next time
        if (!signal.aborted) console.error('[pedidos programados]', asTold(error))
      }
      await pause(lookedForEvery, undefined, { ref: false, signal }).catch(() => {})
    }
  }

  void look()
  return { stop: () => stopping.abort() }
}
