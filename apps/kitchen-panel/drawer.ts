/** A drawer over the board, from the right. One is open at a time. */
import { html } from 'lit-html'
import { redraw } from '../shared/draw.ts'
import { icon } from '../shared/icon.ts'
import { opened } from '../shared/modal.ts'
import { cancelledCards } from './red-cards.ts'
import { type Drawer, page } from './state.ts'

/** As long as it takes to slide out. */
const slide = 300

export function openDrawer(name: Drawer['name']) {
  page.drawer = { name, leaves: false }
  redraw()
}

export function closeDrawer() {
  if (!page.drawer || page.drawer.leaves) return
  const leaving = { ...page.drawer, leaves: true }
  page.drawer = leaving
  redraw()
  setTimeout(() => {
    if (page.drawer === leaving) page.drawer = null
    redraw()
  }, slide)
}

interface Content {
  title: string
  body: unknown
  foot: string
}

export const drawer = ({ title, body, foot }: Content) => html`
  <dialog
    class="side-drawer ${page.drawer?.leaves ? 'side-drawer-leaves' : ''}"
    aria-label=${title}
    ${opened()}
    @cancel=${(event: Event) => {
      event.preventDefault()
      closeDrawer()
    }}
    @click=${(event: Event) => event.target === event.currentTarget && closeDrawer()}
  >
    ${cancelledCards()}
    <div class="flex h-full flex-col">
      <header class="flex items-center gap-2 py-2 pr-2 pl-5">
        <h2 class="min-w-0 flex-1 text-2xl font-bold">${title}</h2>
        <button class="btn btn-ghost btn-square size-14" aria-label="Cerrar" @click=${closeDrawer}>${icon('close')}</button>
      </header>
      <div class="min-h-0 flex-1 overflow-y-auto px-5 pb-5">${body}</div>
      <p class="border-t border-base-300 px-5 py-3 text-sm opacity-75">${foot}</p>
    </div>
  </dialog>`
