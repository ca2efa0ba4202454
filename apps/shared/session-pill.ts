/** The person at work, with the way to the other apps and out. It sits in the page's `#zv-topbar-slot`. */
import { html, nothing, render } from 'lit-html'
import { backendClient } from './backend/index.ts'
import { afterDrawing } from './draw.ts'
import { stopLooking } from './impersonation.ts'
import { mayLeave } from './kit/leaving.ts'
import { addressOf, panelsFor } from './panels.ts'
import { type StaffSession, session } from './session.ts'

/**
 * `avatar` picks by place, so a change in order or number gives people other colours.
 */
const colours = ['#137fec', '#8b5cf6', '#10b981', '#f59e0b', '#ef4444', '#06b6d4', '#ec4899', '#f97316']
const menuWidth = 220
const gap = 6

/**
 * Draws the pill once and from then on only moves that same element. The parameter hides the
 * imported `session` function in here; `logOut` uses the imported one.
 */
export function showSessionPill(session: StaffSession) {
  const pill = document.createElement('div')
  render(pillOf(session), pill)
  afterDrawing(() => {
    // Looked up after each drawing, because the slot may have come, gone or been replaced. The
    // pill moves into a slot that lacks it, and to the body only when it has no parent at all.
    const slot = document.getElementById('zv-topbar-slot')
    // a page that has a place for it may show screens that have none
    if (slot ? !slot.contains(pill) : !pill.parentElement) (slot ?? document.body).append(pill)
    pill.className = slot?.contains(pill)
      ? ''
      : 'fixed right-4 bottom-4 z-50 rounded-full bg-base-100 shadow-lg'
  })
}

/**
 * The nav must directly follow the button, since `placeMenu` finds the pill as its previous
 * sibling, and its id must match `popovertarget`. Margin and inset undo the browser's centring of
 * a popover.
 */
const pillOf = (session: StaffSession) => html`
  <button
    id="zv-pill"
    class="btn btn-ghost h-auto min-h-11 gap-2 rounded-full px-1.5 font-normal"
    popovertarget="zv-session-menu"
    aria-label="${session.nombre || 'Usuario'}: cambiar de panel o cerrar sesión"
  >
    <span class="hidden max-w-40 pl-2 text-right leading-tight md:block">
      <b class="block truncate text-sm">${session.nombre || 'Usuario'}</b>
      <span class="block truncate text-xs opacity-75">${session.rol}</span>
    </span>
    ${avatar(session)}
  </button>
  <nav
    id="zv-session-menu"
    popover
    class="rounded-box border border-base-300 bg-base-100 p-2 text-base-content shadow-xl"
    style="width:${menuWidth}px;margin:0;inset:auto"
    @beforetoggle=${placeMenu}
  >
    <p class="px-3 py-2 leading-tight">
      <b class="block truncate">${session.nombre || 'Usuario'}</b>
      <span class="text-xs opacity-75">${[session.restaurant, session.rol].filter(Boolean).join(' · ')}</span>
    </p>
    ${panelsFor(session.roles ?? []).map(({ key, sign, label }) => {
      const here = location.pathname.includes(key)
      return html`<a
        class="flex min-h-11 items-center gap-3 rounded-field px-3 hover:bg-base-200 ${here ? 'bg-primary/10 font-semibold' : ''}"
        aria-current=${here ? 'page' : nothing}
        href=${addressOf(key)}
      ><span aria-hidden="true">${sign}</span>${label}</a>`
    })}
    <hr class="my-1 border-base-300" />
    <button class="flex min-h-11 w-full items-center gap-3 rounded-field px-3 hover:bg-base-200" @click=${logOut}>
      <span aria-hidden="true">🔒</span>Cerrar sesión
    </button>
  </nav>`

/**
 * The initials lie under the photo, so they show through when there is none or when it fails to
 * load and removes itself.
 */
function avatar({ nombre, foto_url }: StaffSession) {
  const name = nombre ?? ''
  // The same name gives the same colour: "Ana" is 65 + 110 + 97 = 272, and 272 % 8 is 0, the first
  // one.
  const sum = [...name].reduce((total, letter) => total + letter.charCodeAt(0), 0)
  return html`<span
    class="relative grid size-9 shrink-0 place-items-center overflow-hidden rounded-full text-sm font-bold text-black"
    style="background:${colours[sum % colours.length]}"
  >${initials(name)}${
    foto_url
      ? html`<img
          class="absolute inset-0 size-full object-cover"
          src=${foto_url}
          alt=""
          @error=${(event: Event) => (event.target as Element).remove()}
        />`
      : nothing
  }</span>`
}

/**
 * The first letter or digit of the first two words that have one: "María del Mar" gives "MD". A
 * name without any gives "?".
 */
const initials = (name: string) =>
  name
    .split(/\s+/)
    .flatMap(word => word.match(/[\p{L}\p{N}]/u) ?? [])
    .slice(0, 2)
    .join('')
    .toUpperCase() || '?'

/** The menu opens towards the middle of the window, beside the pill. */
function placeMenu(event: ToggleEvent) {
  // The event also comes before closing, when there is nothing to place.
  if (event.newState !== 'open') return
  const menu = event.target as HTMLElement
  const pill = (menu.previousElementSibling as HTMLElement).getBoundingClientRect()
  const below = innerHeight - pill.bottom
  // Upward only if there is little room below and enough above. In a window 800 high with the pill
  // from 740 to 784, 16 are left below, so the menu stands 66px from the bottom and may be 728px
  // high.
  const upward = below < 280 && pill.top > 280
  const fromRight = pill.right > innerWidth / 2
  // All four sides are set, with `auto` for the unused ones, or values from an earlier opening
  // would remain. `clientWidth` leaves out the scrollbar, which `innerWidth` counts.
  Object.assign(menu.style, {
    top: upward ? 'auto' : `${pill.bottom + gap}px`,
    bottom: upward ? `${innerHeight - pill.top + gap}px` : 'auto',
    left: fromRight ? 'auto' : `${pill.left}px`,
    maxHeight: `${(upward ? pill.top : below) - 2 * gap}px`,
    right: fromRight ? `${document.documentElement.clientWidth - pill.right}px` : 'auto',
  })
}

/** The device stays with its restaurant: the login page shows its PIN pad. */
async function logOut() {
  // Asks first, so a refusal changes nothing. Somebody who only looks into the restaurant goes
  // back through `stopLooking` instead. The restaurant kept in `localStorage` is not touched here,
  // and `replace` keeps the left page out of the history.
  if (!(await mayLeave())) return
  if (session()?.impersonating) return stopLooking()
  sessionStorage.removeItem('zv_session')
  backendClient.auth.signOut()
  location.replace('/admin-panel/login')
}
