/** How many tasks are still to be done. */
import { html, nothing } from 'lit-html'
import { pendingTasks } from './tasks.ts'

export function pendingBadge(look = '') {
  const pending = pendingTasks()
  return pending
    ? html`<span class="badge badge-error badge-sm px-1.5 font-bold ${look}">${pending}</span>`
    : nothing
}
