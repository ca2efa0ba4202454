/**
 * What is done on time, whether or not somebody is there: orders for later go to the kitchen, expenses that come back are
 * entered, automatic campaigns find their customers, and orders that were never made are forgotten. Every process on the database
 * looks; the database lets one of them do each.
 */
import { setTimeout as pause } from 'node:timers/promises'
import type { Database } from './database/index.ts'
import { asTold } from './errors.ts'

const works = [
  { name: 'pedidos programados', task: 'private.send_due_orders()', every: 10_000 },
  { name: 'gastos recurrentes', task: 'private.enter_due_expenses()', every: 600_000 },
  { name: 'campañas automáticas', task: 'private.launch_due_campaigns()', every: 60_000 },
  { name: 'pedidos sin pagar', task: 'private.forget_unmade_orders()', every: 600_000 },
]

export function sendWhenDue(db: Database) {
  const stopping = new AbortController()
  const { signal } = stopping

  async function look({ name, task, every }: (typeof works)[number]) {
    while (!signal.aborted) {
      try {
        await db.withAllRights(query => query(`select ${task}`))
      } catch (error) {
        // it is as due the next time
        if (!signal.aborted) console.error(`[${name}]`, asTold(error))
      }
      await pause(every, undefined, { ref: false, signal }).catch(() => {})
    }
  }

  for (const work of works) void look(work)
  return { stop: () => stopping.abort() }
}
