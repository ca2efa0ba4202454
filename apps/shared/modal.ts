/**
 * Dialogs over the page. `openDialog` opens one by a call and waits for its answer; nothing else has to know of it:
 *
 *   const grams = await openDialog<number>(close => ({ title: 'Peso', close, body: html`…` }))
 *
 * `openLayer` does the same for one that is furnished in its own way, within a `dialogBox`. `modal` is the markup alone,
 * for a dialog that is part of its page's own.
 */
import { html, noChange, nothing, render } from 'lit-html'
import { AsyncDirective } from 'lit-html/async-directive.js'
import { directive, type ElementPart } from 'lit-html/directive.js'
import { keyed } from 'lit-html/directives/keyed.js'
import { afterDrawing, redraw } from './draw.ts'
import { icon } from './icon.ts'
import { moreFollows } from './more-follows.ts'

interface Modal {
  title: string
  body: unknown
  /** The buttons at the foot; the main one last. */
  actions?: unknown
  /** Called by Escape, the cross and a tap beside the dialog. A dialog without it has to be answered. */
  close?: () => void
  /** "menu" and "drawer" stand at the left and the right edge, as high as the window. */
  size?: keyof typeof looks
}

/** At the foot of a phone every dialog is as wide as the screen. */
const middle = 'modal-bottom sm:modal-middle'
const looks = {
  small: [middle, 'max-h-[92dvh] sm:max-w-sm'],
  medium: [middle, 'max-h-[92dvh] sm:max-w-lg'],
  large: [middle, 'max-h-[92dvh] sm:max-w-3xl'],
  wide: [middle, 'max-h-[92dvh] sm:max-w-5xl'],
  full: [middle, 'h-full max-h-[92dvh] max-w-none'],
  /** Fills the window. */
  screen: ['', 'size-full max-h-none max-w-none rounded-none'],
  menu: ['modal-start', 'h-dvh w-72'],
  drawer: ['modal-end', 'h-dvh w-full sm:w-[26rem]'],
}

/** With large letters, or on a phone held sideways, little remains between title and buttons: then all of it scrolls. */
const leastRoom = '[@container_(max-height:36rem)]:min-h-40'

export function modal({ title, body, actions, close, size = 'medium' }: Modal) {
  const [place, box] = looks[size]
  return dialogBox(
    { title, close, look: `modal [container-type:size] ${place}` },
    html`<div class="modal-box flex flex-col gap-4 p-0 ${box}">
      <header class="flex items-center gap-2 px-5 pt-4">
        <h2 class="min-w-0 flex-1 text-xl font-bold wrap-break-word">${title}</h2>
        ${
          close
            ? html`<button class="btn btn-ghost btn-square -mr-2" aria-label="Cerrar" @click=${() => close()}>
                ${icon('close')}
              </button>`
            : nothing
        }
      </header>
      <div class="min-h-0 flex-1 overflow-y-auto px-5 py-1 ${leastRoom}">
        ${body}
        ${moreFollows('-bottom-1 -mx-5')}
      </div>
      ${actions ? html`<footer class="flex flex-wrap justify-end gap-2 px-5 pb-5">${actions}</footer>` : nothing}
    </div>`,
  )
}

/** An open dialog with nothing in it yet. */
export const dialogBox = (
  { title, close, look, id }: Pick<Modal, 'title' | 'close'> & { look: string; id?: string },
  inside: unknown,
) => html`<dialog
  id=${id ?? nothing}
  class=${look}
  aria-label=${title}
  ${opened()}
  @cancel=${(event: Event) => {
    event.preventDefault()
    close?.()
  }}
  @close=${(event: Event) => (event.target as Element).isConnected && close?.()}
  @pointerdown=${(event: Event) => {
    pressedBeside = event.target === event.currentTarget
  }}
  @click=${(event: Event) => pressedBeside && event.target === event.currentTarget && close?.()}
>${inside}</dialog>`

/** Dragging a text selection out of the dialog is no tap beside it. */
let pressedBeside = false

// ---------------------------------------------------------------- dialogs opened by a call

type Close<Answer> = (answer?: Answer) => void

let open: { draw: () => unknown; close: () => void }[] = []
let place: HTMLElement | undefined

/** `content` is drawn anew with the page. The answer is what `close` was given; nothing when the person just left. */
export const openDialog = <Answer = void>(content: (close: Close<Answer>) => Modal) =>
  new Promise<Answer | undefined>(resolve => {
    openLayer<Answer>(close => modal(content(close)), resolve)
  })

/** Gives what closes it; `closed` hears of it, whoever did it. */
export function openLayer<Answer = void>(
  content: (close: Close<Answer>) => unknown,
  closed: (answer?: Answer) => void = () => {},
): Close<Answer> {
  const layer = { draw: () => content(close), close: () => close() }
  const close = (answer?: Answer) => {
    if (!open.includes(layer)) return
    open = open.filter(one => one !== layer)
    closed(answer)
    redraw()
  }
  open = [...open, layer]
  if (!place) afterDrawing(drawLayers)
  redraw()
  return close
}

/** Closes all that lies over the page. */
export function closeDialogs() {
  for (const { close } of open) close()
}

/** The dialog that lies over all others. */
export const topDialog = () => [...document.querySelectorAll('dialog[open]')].at(-1)

/** The device's way back: closes the dialog on top as its cross does. Answers whether there was one. */
export function stepOutOfDialog() {
  const onTop = topDialog()
  onTop?.dispatchEvent(new Event('cancel', { cancelable: true }))
  return onTop !== undefined
}

function drawLayers() {
  place ??= document.body.appendChild(document.createElement('div'))
  render(
    open.map(layer => keyed(layer, layer.draw())),
    place,
  )
}

// ---------------------------------------------------------------- the browser's part

let openCount = 0

/** The page behind a dialog does not scroll. */
function holdPage(change: 1 | -1) {
  openCount += change
  document.documentElement.style.overflow = openCount ? 'hidden' : ''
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
