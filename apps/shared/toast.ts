/** Short messages that come and go by themselves, above everything else on the page. */
import './older-browsers.ts'
import { html, nothing, render } from 'lit-html'
import { icon } from './icon.ts'

export type ToastKind = keyof typeof looks

const looks = {
  success: ['border-l-success', 'text-success', 'check_circle'],
  error: ['border-l-error', 'text-error', 'error'],
  info: ['border-l-info', 'text-info', 'info'],
  warning: ['border-l-warning', 'text-warning', 'warning'],
  /** A few words in a pill; the next ones take their place. */
  note: [],
}

let toasts: { id: number; message: string; kind: ToastKind }[] = []
let count = 0
let atOnce = 4
let box: HTMLElement | undefined

/** From now on the next message takes the place of the last one. */
export function showOneToastAtATime() {
  atOnce = 1
}

/** Gives what takes it away before its time. */
export function showToast(message: string, kind: ToastKind = 'success', milliseconds = 3500) {
  const id = ++count
  // a message that is still there is not piled up
  const others = toasts.filter(toast => toast.message !== message && (kind !== 'note' || toast.kind !== kind))
  toasts = [...others, { id, message, kind }].slice(-atOnce)
  draw()
  const takeAway = () => {
    toasts = toasts.filter(toast => toast.id !== id)
    draw()
  }
  setTimeout(takeAway, milliseconds)
  return takeAway
}

/** Says so when somebody has to wait for an answer, as on a poor network. */
export async function patiently<Answer>(
  work: PromiseLike<Answer>,
  { words = 'Un momento…', after = 400 } = {},
): Promise<Answer> {
  let takeAway = () => {}
  const sign = setTimeout(() => {
    takeAway = showToast(words, 'note', 60_000)
  }, after)
  try {
    return await work
  } finally {
    clearTimeout(sign)
    takeAway()
  }
}

/** "✅ Cobrado" needs no second tick. */
const hasSign = (message: string) => /^\p{Extended_Pictographic}/u.test(message)

function draw() {
  box ??= document.body.appendChild(
    Object.assign(document.createElement('div'), { className: 'zv-toasts', popover: 'manual' }),
  )
  // shown anew, it lies above a dialog that has opened since
  box.togglePopover(false)
  if (toasts.length) box.togglePopover(true)
  render(
    toasts.map(({ message, kind }) => {
      if (kind === 'note')
        return html`<p id="zv-toast" class="justify-self-center rounded-3xl bg-neutral px-4.5 py-2.5 text-center font-medium text-neutral-content" role="status">${message}</p>`
      const [border, colour, sign] = looks[kind]
      return html`<p class="alert border-l-4 border-base-300 bg-base-100 ${border} font-medium text-base-content shadow-lg" role=${kind === 'error' ? 'alert' : 'status'}>
        ${hasSign(message) ? nothing : icon(sign, colour)}<span>${message}</span>
      </p>`
    }),
    box,
  )
}
