/** A drawer over the board, from the right. One is open at a time. */
import { html } from 'lit-html'
import { redraw } from '../shared/draw.ts'
import { iconButton } from '../shared/icon.ts'
import { coverBoard } from './over-board.ts'

interface Content {
  title: string
  body: unknown
  foot: string
}

/** As long as it takes to slide out. */
const slide = 300

/**
 * Does nothing while no drawer is open; openDrawer puts the closing of its own drawer here.
 */
let close = () => {}

export const closeDrawer = () => close()

/**
 * content is a function because it is called again at each drawing, so an open drawer follows the
 * state of the page.
 */
export function openDrawer(content: () => Content) {
  closeDrawer()
  let leaves = false
  const remove = coverBoard(() => {
    const { title, body, foot } = content()
    return {
      title,
      look: `side-drawer ${leaves ? 'side-drawer-leaves' : ''}`,
      close: closeDrawer,
      inside: html`<div class="flex h-full flex-col">
        <header class="flex items-center gap-2 py-2 pr-2 pl-5">
          <h2 class="min-w-0 flex-1 text-2xl font-bold">${title}</h2>
          ${iconButton('close', 'Cerrar', closeDrawer, 'size-14')}
        </header>
        <div class="min-h-0 flex-1 overflow-y-auto px-5 pb-5" tabindex="0">${body}</div>
        <p class="border-t border-base-300 px-5 py-3 text-sm opacity-75">${foot}</p>
      </div>`,
    }
  })
  close = () => {
    // Emptied first, so that a second tap during the slide does not start another removal.
    close = () => {}
    leaves = true
    redraw()
    // The drawing before this gives the drawer its leaving class; removed at once, it could not
    // slide out.
    setTimeout(remove, slide)
  }
}
