/**
 * Tells the parts of the start page that sales may have changed: at most every few seconds, every five minutes anyway, and
 * only while somebody can see the page.
 *
 *   whenSold(() => history.load())
 */

import type { Channel } from '../../shared/backend/channel.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { managedIds } from '../restaurants/list.ts'
import { page } from '../state.ts'

const rest = 4000
const anyway = 300_000

const works: (() => unknown)[] = []
let channel: Channel | null = null
let waiting = false
let missed = false

export function whenSold(work: () => unknown) {
  works.push(work)
}

const isSeen = () => page.entry?.key === 'dashboard' && !document.hidden

function tell() {
  // the view is read anew when it is opened; the window may only have been covered
  missed = !isSeen()
  if (!missed) for (const work of works) work()
}

function hear() {
  if (waiting) return
  waiting = true
  setTimeout(() => {
    waiting = false
    tell()
  }, rest)
}

export function dashSubscribeLive() {
  if (channel) return
  const filter = `local_id=in.(${managedIds()})`
  channel = backendClient.channel('admin-dashboard-live')
  for (const table of ['comandas', 'clientes', 'mesa_sesiones'] as const)
    channel.onChange({ table, filter }, hear)
  // what changed during an interruption was missed
  channel.join(status => status === 'SUBSCRIBED' && hear())
  setInterval(tell, anyway)
  document.addEventListener('visibilitychange', () => missed && tell())
}
