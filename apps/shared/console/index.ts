/**
 * The frame of the pages from which the service itself is run: a menu of views, the open one, and who is signed in.
 * `startConsole` shows it; the first view is open.
 */
import { html, nothing } from 'lit-html'
import { keyed } from 'lit-html/directives/keyed.js'
import { redraw, startDrawing } from '../draw.ts'
import { icon } from '../icon.ts'
import { openDialog, stepOutOfDialog } from '../modal.ts'
import { sidebar } from '../sidebar.ts'
import { showOneToastAtATime } from '../toast.ts'

export interface ConsoleView {
  key: string
  label: string
  title: string
  sign: string
  /** Its name in the bar at the foot of a phone; without one it is only in the menu. */
  short?: string
  /** A count of what waits there for somebody, beside its name in the menu. */
  waiting?: () => number | string
  /** As high as the window, where that is no phone: its parts scroll by themselves. */
  fillsWindow?: boolean
  /** On a phone, closes what lies over the whole view; false when nothing does. */
  stepBack?: () => boolean
  /** Runs each time the view is entered, so that it always shows fresh data. */
  open: () => unknown
  draw: () => unknown
}

interface ConsoleFrame {
  /** Whose console it is, beside the product's name. */
  label: string
  views: ConsoleView[]
  person: { nombre?: string | null; email: string }
  leave: () => unknown
  /** Runs with each view that is entered. */
  entered?: () => unknown
  /** Above every view. */
  notice?: () => unknown
}

let frame: ConsoleFrame
let open: ConsoleView

export function startConsole(given: ConsoleFrame) {
  frame = given
  open = given.views[0]
  showOneToastAtATime()
  startDrawing(draw)
  history.replaceState({ view: open.key }, '')
  addEventListener('popstate', stepBack)
}

/** Enters a view; entered again it reads its data anew. False when there is none with this key. */
export function showView(key: string) {
  const view = frame.views.find(one => one.key === key)
  if (!view) return false
  if (view !== open) history.pushState({ view: key }, '')
  enter(view)
  return true
}

function enter(view: ConsoleView) {
  if (view !== open) {
    scrollTo(0, 0)
    // the keyboard goes on in the new view
    document.querySelector('main')?.focus({ preventScroll: true })
  }
  open = view
  redraw()
  // the bar of a phone may be wider than its screen
  requestAnimationFrame(() =>
    document.querySelector('#console-bar [aria-current]')?.scrollIntoView({ block: 'nearest' }),
  )
  view.open()
  frame.entered?.()
}

/** The browser's way back closes what lies on top, and then leads to the view before. */
function stepBack() {
  const isPhone = matchMedia('(width < 48rem)').matches
  if (stepOutOfDialog() || (isPhone && open.stepBack?.())) {
    history.pushState({ view: open.key }, '')
    return
  }
  const before = history.state?.view ?? location.hash.slice(1)
  enter(frame.views.find(({ key }) => key === before) ?? frame.views[0])
}

/** Reads the data of the open view anew. */
export const reopenView = () => enter(open)

export const isShown = (key: string) => open.key === key

const draw = () => html`
  <div class="min-h-dvh lg:grid lg:grid-cols-[15rem_minmax(0,1fr)]">
    ${sidebar(html`<p class="-mt-2 mb-2 px-2"><span class="badge badge-sm bg-primary/10 text-primary">${frame.label}</span></p> ${menu()}`)}
    <div class="flex min-w-0 flex-col ${open.fillsWindow ? 'md:h-dvh' : ''}">
      <header class="sticky top-0 z-10 flex items-center gap-2 bg-base-200 px-2 py-2 lg:px-8">
        <button class="btn btn-ghost btn-square lg:hidden" aria-label="Menú" aria-haspopup="dialog" @click=${openMenu}>
          ${icon('menu')}
        </button>
        <h1 class="min-w-0 flex-1 truncate text-2xl font-bold">${open.title}</h1>
        ${chip()}
      </header>
      <main
        class="flex-1 px-4 pt-2 outline-none lg:px-8
          ${open.fillsWindow ? 'max-md:pb-28 md:flex md:min-h-0 md:flex-col md:pb-[calc(4.5rem+env(safe-area-inset-bottom))] lg:pb-4' : 'pb-28 lg:pb-10'}"
        tabindex="-1"
      >
        ${frame.notice?.() ?? nothing}
        <div id="${open.key}-view" class=${open.fillsWindow ? 'md:min-h-0 md:flex-1' : ''}>${keyed(open.key, open.draw())}</div>
      </main>
    </div>
  </div>
  ${bottomBar()}`

function chip() {
  const name = frame.person.nombre || frame.person.email
  return html`<p class="flex min-w-0 items-center gap-2 text-sm font-medium">
    <span class="max-w-48 truncate max-sm:sr-only">${name}</span>
    <span class="grid size-9 place-content-center rounded-full bg-primary text-primary-content" aria-hidden="true">
      ${(name[0] ?? '?').toUpperCase()}
    </span>
  </p>`
}

const look = (view: ConsoleView) =>
  view === open ? 'bg-primary/10 font-semibold text-primary' : 'hover:bg-base-200'
const line = 'flex min-h-11 w-full items-center gap-3 rounded-field px-3 text-left'

const menu = (leave = () => {}) => html`
  <nav class="grid" aria-label="Secciones">
    ${frame.views.map(
      view => html`<button
        class="${line} ${look(view)}"
        aria-current=${view === open ? 'page' : nothing}
        @click=${() => {
          leave()
          showView(view.key)
        }}
      >${icon(view.sign)} ${view.label} ${waiting(view)}</button>`,
    )}
    <button class="${line} mt-4 hover:bg-base-200" @click=${() => frame.leave()}>${icon('logout')} Cerrar sesión</button>
  </nav>`

function waiting(view: ConsoleView) {
  const count = view.waiting?.()
  if (!count) return nothing
  return html`<span class="badge badge-error badge-sm ml-auto">${typeof count === 'number' && count > 99 ? '99+' : count}</span>`
}

const openMenu = () => openDialog(close => ({ title: 'Zantivo', size: 'menu', close, body: menu(close) }))

const bottomBar = () => html`
  <nav
    id="console-bar"
    class="fixed inset-x-0 bottom-0 z-10 flex overflow-x-auto border-t border-base-300 bg-base-100 pb-[env(safe-area-inset-bottom)] lg:hidden"
    aria-label="Accesos rápidos"
  >
    ${frame.views
      .filter(({ short }) => short)
      .map(
        view => html`<button
          class="relative flex min-h-14 min-w-11 shrink-0 grow flex-col items-center justify-center px-0.5 text-[0.6875rem] sm:text-xs ${look(view)}"
          aria-current=${view === open ? 'page' : nothing}
          @click=${() => showView(view.key)}
        >
          ${icon(view.sign)} ${view.short}
          ${view.waiting?.() ? html`<span class="status status-error absolute top-2 right-[calc(50%-1rem)]"></span>` : nothing}
        </button>`,
      )}
  </nav>`
