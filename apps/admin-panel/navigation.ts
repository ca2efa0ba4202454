/** Opens the views by their address. */
import { redraw } from '../shared/draw.ts'
import { newerVersion } from '../shared/page-version.ts'
import { leaveWhenShutOut } from './restaurants/resolve.ts'
import { everyRestaurant, page } from './state.ts'
import type { ViewEntry } from './view.ts'
import { views } from './views.ts'

/** Views in the menu. */
export const viewsHere = () => views.filter(entry => page.isOwner || !entry.forOwners)

/** While all restaurants are managed together, most views have nothing to show, and nothing to read. */
export const hasSomethingHere = (entry: ViewEntry | null) =>
  page.adminLocalId !== everyRestaurant.id || Boolean(entry?.coversAll)

/** A link to a view that is not there, or not for this person, leads to the start. */
export async function openAdminView(key: string, wantedTab: string) {
  // until the backend has answered whose restaurant it is, the view may be the owner's
  const entries = page.start === 'loading' ? views : viewsHere()
  const wanted = entries.find(one => one.key === key)
  const [entry, tab] = wanted ? [wanted, wantedTab] : [entries[0], '']
  const isOpen = entry === page.entry && page.view !== 'failed'
  if (page.entry && entry !== page.entry) leave(page.entry)
  page.tabs[entry.key] = tab
  Object.assign(page, { entry, tab })
  redraw()
  if (isOpen && typeof page.view === 'object' && hasSomethingHere(entry)) page.view.turnTo?.(tab)
  if (isOpen) return
  page.view = 'loading'
  const view = await entry.load().catch(async error => {
    console.error('[ZV Admin]', error)
    if (!(await newerVersion())) return 'failed' as const
    // the page is from before an update, and asks for scripts that are gone
    location.reload()
    return 'loading' as const
  })
  // somebody quick is elsewhere by now
  if (page.entry !== entry) return
  page.view = view
  reopen()
}

/** The keyboard and the screen reader go on in the new view. */
function leave(entry: ViewEntry) {
  if (typeof page.view === 'object') page.view.leave?.()
  page.cameFrom = addressOfView(entry.key)
  document.querySelector('main')?.focus()
  scrollTo(0, 0)
}

/** Reads the data of the open view anew. */
export function reopen() {
  if (typeof page.view === 'object' && page.start === 'running') {
    if (hasSomethingHere(page.entry)) page.view.open(page.tab)
    leaveWhenShutOut()
  }
  redraw()
}

export const addressOfView = (key: string) => `#${key}${page.tabs[key] ? `/${page.tabs[key]}` : ''}`
