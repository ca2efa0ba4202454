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
  /** A few words in a pill. */
  note: [],
}

interface Toast {
  message: string
  kind: ToastKind
  isShown: boolean
  /** Milliseconds: for how long it has been seen, and how much of its time is left. */
  seen: number
  left: number
}

/** The oldest first. */
let toasts: Toast[] = []
let atOnce = 4
let arrangedAt = 0
let nextChange: ReturnType<typeof setTimeout> | undefined
let box: HTMLElement | undefined

/** From now on messages share one place. */
export function showOneToastAtATime() {
  atOnce = 1
}

/** Gives what takes it away before its time. */
export function showToast(message: string, kind: ToastKind = 'success', milliseconds = 3500) {
  passTime()
  const toast = { message, kind, isShown: false, seen: 0, left: milliseconds }
  // a message that is still there is not piled up, nor are pills
  const stays = (other: Toast) =>
    other.message !== message && (kind !== 'note' || other.kind !== kind || isWrong(other))
  toasts = [...toasts.filter(stays), toast]
  arrange()
  return () => {
    toasts = toasts.filter(other => other !== toast)
    arrange()
  }
}

// ---------------------------------------------------------------- who has a place

/** So long nothing takes the place of what went wrong. What stays longer lets others in between, and comes back. */
const readingTime = 4000

const isWrong = ({ kind, message }: Toast) =>
  kind === 'warning' || kind === 'error' || (kind === 'note' && /^(⚠|❌)/u.test(message))

function passTime() {
  const now = performance.now()
  for (const toast of toasts.filter(({ isShown }) => isShown)) {
    toast.seen += now - arrangedAt
    toast.left -= now - arrangedAt
  }
  arrangedAt = now
  toasts = toasts.filter(({ left }) => left > 0)
}

/** Errors are seen for their whole time, whatever follows them. Of good words the newest takes the place of the others. */
function arrange() {
  passTime()
  // a phone has one place where no button is hidden
  const chosen = toasts
    .toReversed()
    .sort((one, other) => turn(one) - turn(other))
    .slice(0, innerWidth < 768 ? 1 : atOnce)
  const newest = toasts.findLast(toast => !isWrong(toast))
  toasts = toasts.filter(
    toast => chosen.includes(toast) || isWrong(toast) || (toast === newest && !toast.isShown),
  )
  for (const toast of toasts) toast.isShown = chosen.includes(toast)
  draw(toasts.filter(({ isShown }) => isShown))

  clearTimeout(nextChange)
  const waits = chosen.flatMap(({ left, seen }) => [left, readingTime - seen]).filter(wait => wait > 0)
  if (chosen.length) nextChange = setTimeout(arrange, Math.min(...waits) + 1)
}

/** Whose turn it is: 0 comes first, and of equals the newest. */
function turn(toast: Toast) {
  if (!isWrong(toast)) return 2
  if (!toast.seen) return toast.isShown ? 0 : 1
  return toast.seen < readingTime ? 0 : 3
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

function draw(shown: Toast[]) {
  box ??= document.body.appendChild(
    Object.assign(document.createElement('div'), { className: 'zv-toasts', popover: 'manual' }),
  )
  // shown anew, it lies above a dialog that has opened since
  box.togglePopover(false)
  if (shown.length) box.togglePopover(true)
  render(
    shown.map(({ message, kind }) => {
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
