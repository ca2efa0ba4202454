/** The frame around every view: the sidebar, the header, and on a phone the bar at the foot. */
import { html, nothing } from 'lit-html'
import { keyed } from 'lit-html/directives/keyed.js'
import { ref } from 'lit-html/directives/ref.js'
import { toggleFullScreen } from '../shared/full-screen.ts'
import { icon } from '../shared/icon.ts'
import { openDialog } from '../shared/modal.ts'
import { sidebar } from '../shared/sidebar.ts'
import { nextStep } from './first-steps.ts'
import { adminLogout } from './logout.ts'
import { addressOfView, hasSomethingHere, reopen, viewsHere } from './navigation.ts'
import { showLocalSelector, startupPicker } from './restaurants/pickers.ts'
import { page } from './state.ts'
import type { ViewEntry } from './view.ts'

/**
 * Chooses between the picker at the start and the office, and draws the whole office anew from the
 * shared page state: which restaurant, which view is open, which tab and how far loading has come.
 * The same navigation serves the sidebar and the menu dialog; the dialog passes in its own close
 * function. Links mostly just change the address, and what follows from that reaches the frame
 * again through the page state. openView then decides whether the main area gets the view itself
 * or a message, a placeholder or nothing.
 */
export const frame = () => (page.start === 'choosing' ? startupPicker() : office())

/**
 * The sidebar gets its navigation without a leave function, as there is no dialog to close. The
 * main area can take focus from a script but is no tab stop, and its larger padding at the foot on
 * narrow screens keeps the end of a view clear of the fixed bottom bar.
 */
const office = () => html`
  <div class="min-h-dvh lg:grid lg:grid-cols-[15rem_minmax(0,1fr)]">
    ${sidebar(navigation())}
    <div class="flex min-w-0 flex-col">
      <header class="sticky top-0 z-10 flex items-center gap-2 bg-base-200 px-2 py-2 lg:px-8">
        <button
          id="mobile-menu-btn"
          class="btn btn-ghost btn-square lg:hidden"
          aria-label="Menú"
          aria-haspopup="dialog"
          @click=${openMenu}
        >
          ${icon('menu')}
        </button>
        <div class="min-w-0 flex-1">
          <button
            class="btn btn-ghost -ml-2 max-w-full justify-start gap-2 px-2 font-normal"
            title="Cambiar de Sucursal"
            @click=${showLocalSelector}
          >
            <span class="opacity-75 max-sm:sr-only">Gestionando</span>
            <b id="current-local-name" class="truncate">${page.restaurantName}</b>
            ${icon('unfold_more', 'opacity-60')}
          </button>
        </div>
        ${wayOn()}
        <button
          class="btn btn-ghost btn-square max-lg:hidden"
          aria-label="Pantalla completa"
          title="Pantalla completa"
          @click=${toggleFullScreen}
        >
          ${icon('fullscreen')}
        </button>
        <div id="zv-topbar-slot"></div>
      </header>
      <main class="flex-1 px-4 pt-2 pb-36 outline-none lg:px-8 lg:pb-24" tabindex="-1">${openView()}</main>
    </div>
  </div>
  ${bottomBar()}`

/** In the header, where nothing moves under the hand when it comes. */
function wayOn() {
  // There is no next step while the step of this view is still open, nor once the first order is
  // there; the header then shows nothing here. On a narrow screen the title of the step stays for
  // screen readers.
  const next = nextStep()
  if (!next) return nothing
  return html`<a class="btn shrink-0 bg-primary/10 text-primary" href=${next.href}>
    <span>Siguiente<span class="max-sm:sr-only">: ${next.title}</span></span> ${icon('arrow_forward')}
  </a>`
}

/**
 * Compares keys, not objects. Before a view is open page.entry is undefined, and no link is
 * marked.
 */
const isOpen = (entry: ViewEntry) => entry.key === page.entry?.key
const look = (entry: ViewEntry) =>
  isOpen(entry) ? 'bg-primary/10 font-semibold text-primary' : 'hover:bg-base-200'

/** A second tap on the open view reads it anew. */
const link = (entry: ViewEntry, classes: string, words: unknown, leave = () => {}) => html`<a
  class="${classes} ${look(entry)}"
  data-view=${entry.key}
  href=${entry.beginsAnew ? `#${entry.key}` : addressOfView(entry.key)}
  aria-current=${isOpen(entry) ? 'page' : nothing}
  @click=${() => {
    leave()
    if (isOpen(entry)) reopen()
  }}
>${icon(entry.sign)} ${words}</a>`

/** Lower where a mouse points: the parts of the open view then have room too. */
const line = 'flex min-h-11 pointer-fine:min-h-9 items-center gap-3 rounded-field px-3'

/**
 * leave runs before the restaurant selector opens, so that the menu dialog is told to close before
 * the next one comes. Each entry gives a pair, its link and its parts, which puts the parts right
 * below the view they belong to.
 */
const navigation = (leave = () => {}) => html`
  <nav class="grid" aria-label="Secciones">
    ${viewsHere().map(entry => [link(entry, line, [entry.label, waiting(entry)], leave), partsOf(entry, leave)])}
    <button
      class="${line} hover:bg-base-200"
      @click=${() => {
        leave()
        showLocalSelector()
      }}
    >
      ${icon('store')} Gestionar Sedes
    </button>
    <button class="${line} hover:bg-base-200" @click=${adminLogout}>${icon('logout')} Cerrar Sesión</button>
  </nav>`

/** Of the open view. */
function partsOf(entry: ViewEntry, leave: () => void) {
  if (!isOpen(entry) || !entry.parts) return nothing
  // showWhole is one fixed function, so lit calls it when this element is created and not at each
  // redraw. An arrow function written here would be new each time and would scroll the menu again
  // and again.
  return html`<div class="mb-2 ml-8 grid" ${ref(showWhole)}>
    ${Object.entries(entry.parts).map(([part, label]) => {
      const isShown = part === page.tab
      return html`<a
        class="flex min-h-10 items-center rounded-field pointer-fine:min-h-8 px-3 ${isShown ? 'font-semibold text-primary' : 'hover:bg-base-200'}"
        href="#${entry.key}/${part}"
        aria-current=${isShown ? 'true' : nothing}
        @click=${leave}
      >${label}</a>`
    })}
  </div>`
}

/** The menu may be longer than the window. Under the hand that has just tapped in it, it stays where it is. */
const showWhole = (parts?: Element) =>
  requestAnimationFrame(() => {
    // Waits for the next frame because lit calls the ref before the new element is in the
    // document, where closest could not find the dialog yet. It scrolls if no earlier view is
    // noted, or in the menu dialog, which has just opened. When the element goes away lit calls
    // with undefined, hence the question marks.
    if (!page.cameFrom || parts?.closest('dialog')) parts?.scrollIntoView({ block: 'nearest' })
  })

function waiting(entry: ViewEntry) {
  // An entry need not have a counter. Without one, or with a count of 0, there is no badge; 99 is
  // shown as 99, and 100 as 99+.
  const count = entry.waiting?.()
  return count
    ? html`<span class="badge badge-error badge-sm ml-auto">${count > 99 ? '99+' : count}</span>`
    : nothing
}

/**
 * The dialog's close becomes the leave of the links, so a tap on a view or one of its parts also
 * shuts the menu.
 */
const openMenu = () =>
  openDialog(close => ({ title: page.restaurantName, size: 'menu', close, body: navigation(close) }))

/**
 * The short label decides two things: an entry without one is left out of the bar, and one with it
 * is shown under that label. Counts and parts are not drawn here.
 */
const bottomBar = () => html`
  <nav
    class="fixed inset-x-0 bottom-0 z-10 flex border-t border-base-300 bg-base-100 pb-[env(safe-area-inset-bottom)] lg:hidden"
    aria-label="Accesos rápidos"
  >
    ${viewsHere()
      .filter(entry => entry.short)
      .map(entry =>
        link(entry, 'flex min-h-14 flex-1 flex-col items-center justify-center text-xs', entry.short),
      )}
  </nav>`

/**
 * The order of the checks matters, as the first that fits wins. Without a restaurant no view can
 * be shown, and a view that needs a single restaurant says so before its loading state is looked
 * at. A failure is told even while the start is still loading.
 */
function openView() {
  const { entry, view, tab, start } = page
  if (start === 'none') return message('storefront', 'No hay un local seleccionado.')
  if (!entry) return nothing
  if (!hasSomethingHere(entry)) return oneByOne(entry)
  if (view === 'failed')
    return message('cloud_off', 'No se ha podido abrir esta sección. Comprueba la conexión.')
  if (view === 'loading' || start === 'loading') return shape
  // The key makes lit build new elements when another view opens, so nothing typed or scrolled in
  // one view carries over to the next. A change of tab keeps the key, and the elements are reused.
  return html`<div id="${entry.key}-view">${keyed(entry.key, view.draw(tab))}</div>`
}

/** Of most views, while they come. */
const shape = html`<div class="grid gap-4" role="status" aria-label="Cargando...">
  <div class="skeleton h-9 w-72 max-w-full"></div>
  <div class="skeleton mb-2 h-5 w-96 max-w-full"></div>
  <div class="grid grid-cols-2 gap-4 lg:grid-cols-4">
    ${Array.from({ length: 4 }, () => html`<div class="skeleton h-28"></div>`)}
  </div>
  <div class="skeleton h-80"></div>
</div>`

/**
 * The button loads the whole page again instead of redrawing, so the start and the view are both
 * tried afresh.
 */
const message = (sign: string, words: string) => html`
  <div class="grid justify-items-center gap-4 py-24 text-center">
    ${icon(sign, 'text-5xl opacity-50')}
    <p class="text-lg">${words}</p>
    <button class="btn bg-base-100" @click=${() => location.reload()}>🔄 Reintentar</button>
  </div>`

/**
 * Stands in for a view that works on a single restaurant while none such is chosen. The menu has
 * its own wording; the other views share the general one.
 */
const oneByOne = ({ key }: ViewEntry) => html`
  <div class="grid justify-items-center gap-4 py-24 text-center">
    ${icon('storefront', 'text-5xl opacity-50')}
    <p class="text-lg font-medium">
      ${key === 'menu' ? 'La gestión de menú es individual por local.' : 'Esta sección es individual por local.'}
    </p>
    <p>Selecciona un local específico para ${key === 'menu' ? 'editar su carta' : 'abrirla'}.</p>
    <button class="btn bg-base-100" @click=${showLocalSelector}>Cambiar de Sucursal</button>
  </div>`
