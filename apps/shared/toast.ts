/** Short messages that come and go by themselves, above everything else on the page. */
import { html, render } from 'lit-html'
import { icon } from './icon.ts'

export type ToastKind = 'success' | 'error' | 'info' | 'warning'

const shownFor = 3500
const looks: Record<ToastKind, [border: string, colour: string, sign: string]> = {
  success: ['border-l-success', 'text-success', 'check_circle'],
  error: ['border-l-error', 'text-error', 'error'],
  info: ['border-l-info', 'text-info', 'info'],
  warning: ['border-l-warning', 'text-warning', 'warning'],
}

let toasts: { id: number; message: string; kind: ToastKind }[] = []
let count = 0
let box: HTMLElement | undefined

export function showToast(message: string, kind: ToastKind = 'success') {
  const id = ++count
  // a message that is still there is not piled up
  toasts = [...toasts.filter(toast => toast.message !== message), { id, message, kind }].slice(-4)
  draw()
  setTimeout(() => {
    toasts = toasts.filter(toast => toast.id !== id)
    draw()
  }, shownFor)
}

function draw() {
  box ??= document.body.appendChild(
    Object.assign(document.createElement('div'), { className: 'zv-toasts', popover: 'manual' }),
  )
  // shown anew, it lies above a dialog that has opened since
  if (box.matches(':popover-open')) box.hidePopover()
  if (toasts.length) box.showPopover()
  render(
    toasts.map(({ message, kind }) => {
      const [border, colour, sign] = looks[kind]
      return html`<p class="alert border-l-4 border-base-300 bg-base-100 ${border} font-medium text-base-content shadow-lg" role=${kind === 'error' ? 'alert' : 'status'}>
        ${icon(sign, colour)}<span>${message}</span>
      </p>`
    }),
    box,
  )
}
