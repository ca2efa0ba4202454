/**
 * Views by their address: `#employees/riders` is the tab "riders" of the view "employees". Links lead there, a reload
 * stays there, and the way back leads to the view before.
 */
import { html, nothing } from 'lit-html'
import { ref } from 'lit-html/directives/ref.js'
import { stepOutOfDialog } from '../modal.ts'
import { guardTab, mayLeave } from './leaving.ts'

/** Shows what the address names, now and whenever it changes. */
export function followAddress(show: (view: string, tab: string) => void) {
  let shown = ''
  const follow = () => {
    shown = location.href
    const [view, tab = ''] = partsOf(shown)
    show(view, tab)
  }
  const leave = async () => {
    // what is typed on one tab is still there after a look at another
    if (partsOf(location.href)[0] === partsOf(shown)[0] || (await mayLeave())) follow()
    else if (location.href !== shown) history.pushState(null, '', shown)
  }
  // after the next drawing: a link in a dialog closes it
  addEventListener('hashchange', () => requestAnimationFrame(() => closedOnTop(shown) || leave()))
  guardTab()
  follow()
}

const partsOf = (address: string) => new URL(address).hash.slice(1).split('/')

/** One step back closes the dialog that lies on top, and stays in its view. */
function closedOnTop(shown: string) {
  const hasClosed = stepOutOfDialog()
  if (hasClosed) history.pushState(null, '', shown)
  return hasClosed
}

/** The tabs of a view, by their part of the address; the first one has none. A label may be markup. */
export const tabs = (view: string, labels: Record<string, unknown>, open: string) => html`
  <nav class="tabs tabs-box w-fit max-w-full flex-nowrap overflow-x-auto bg-base-300/60">
    ${Object.entries(labels).map(
      ([tab, label]) => html`<a
        class="tab shrink-0 text-base-content ${tab === open ? 'tab-active font-semibold' : ''}"
        href="#${view}${tab && `/${tab}`}"
        aria-current=${tab === open ? 'page' : nothing}
        ${tab === open ? ref(showWhole) : nothing}
      >${label}</a>`,
    )}
  </nav>`

/** On a phone the open tab may stand beyond the edge. */
export const showWhole = (tab?: Element) =>
  requestAnimationFrame(() => tab?.scrollIntoView({ block: 'nearest', inline: 'center' }))
