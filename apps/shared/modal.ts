/** A dialog over the page. It is part of the page's markup: draw it while it is open, leave it out when it is not. */
import { html, noChange, nothing } from 'lit-html'
import { AsyncDirective } from 'lit-html/async-directive.js'
import { directive, type ElementPart } from 'lit-html/directive.js'
import { icon } from './icon.ts'

export interface Modal {
  title: string
  body: unknown
  /** The buttons at the foot; the main one last. */
  actions?: unknown
  /** Called by Escape, the cross and a tap beside the dialog. A dialog without it has to be answered. */
  close?: () => void
  size?: keyof typeof widths
}

/** At the foot of a phone every dialog is as wide as the screen. */
const widths = {
  small: 'sm:max-w-sm',
  medium: 'sm:max-w-lg',
  large: 'sm:max-w-3xl',
  full: 'max-w-none h-full',
}

export function modal({ title, body, actions, close, size = 'medium' }: Modal) {
  const leave = (event: Event) => {
    event.preventDefault()
    close?.()
  }
  return html`<dialog
    class="modal modal-bottom sm:modal-middle"
    aria-label=${title}
    ${opened()}
    @cancel=${leave}
    @close=${(event: Event) => (event.target as Element).isConnected && close?.()}
    @pointerdown=${(event: Event) => {
      pressedBeside = event.target === event.currentTarget
    }}
    @click=${(event: Event) => pressedBeside && event.target === event.currentTarget && close?.()}
  >
    <div class="modal-box flex max-h-[92dvh] flex-col gap-4 p-0 ${widths[size]}">
      <header class="flex items-center gap-2 px-5 pt-4">
        <h2 class="flex-1 text-xl font-bold">${title}</h2>
        ${
          close
            ? html`<button class="btn btn-ghost btn-square -mr-2" aria-label="Cerrar" @click=${close}>
                ${icon('close')}
              </button>`
            : nothing
        }
      </header>
      <div class="min-h-0 flex-1 overflow-y-auto px-5 pb-1">${body}</div>
      ${actions ? html`<footer class="flex flex-wrap justify-end gap-2 px-5 pb-5">${actions}</footer>` : nothing}
    </div>
  </dialog>`
}

/** Dragging a text selection out of the dialog is no tap beside it. */
let pressedBeside = false

let openDialogs = 0

/** The page behind a dialog does not scroll. */
function holdPage(change: 1 | -1) {
  openDialogs += change
  document.documentElement.style.overflow = openDialogs ? 'hidden' : ''
}

/** Opens a `<dialog>` as soon as it is on the page: the browser then keeps the focus inside, and gives it back. */
class Opened extends AsyncDirective {
  private dialog?: HTMLDialogElement

  render() {
    return noChange
  }

  override update(part: ElementPart) {
    if (!this.dialog) {
      const dialog = part.element as HTMLDialogElement
      this.dialog = dialog
      holdPage(1)
      queueMicrotask(() => dialog.isConnected && dialog.showModal())
      // a phone's second step back closes it without asking: when the page keeps it, it is shown again
      dialog.addEventListener('close', () => setTimeout(() => this.isConnected && dialog.showModal(), 100))
    }
    return noChange
  }

  override disconnected() {
    this.dialog?.close()
    holdPage(-1)
  }
}
export const opened = directive(Opened)
