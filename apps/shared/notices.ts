/**
 * Notices from the operators of the service to its restaurants: one after another in a corner of every staff app, each until
 * somebody of the restaurant has said on one of its devices that it was read.
 */
import { html, nothing, render } from 'lit-html'
import type { Functions } from '../../domain/rows.ts'
import { backendClient } from './backend/index.ts'

type Notice = Functions['get_unread_notifications']['answer'][number]

const everyMinute = 60_000
/** The page's own reads go first. */
const aMoment = 1000

let restaurant = ''
let waiting: Notice[] = []
let shown: Notice | null = null
/** Said on this page, and perhaps still on its way. */
const read = new Set<string>()

export function followNotices(local_id: string) {
  restaurant = local_id
  setTimeout(look, aMoment)
  setInterval(look, everyMinute)
  // the page goes on below a notice, and shows other buttons
  setInterval(() => shown && keepOffButtons(), 500)
}

/** A notice that was put off comes back behind the others, and one that was read elsewhere goes. */
async function look() {
  const { data, error } = await backendClient.rpc('get_unread_notifications', { p_local_id: restaurant })
  if (error) return console.warn('[ZV-Notif] RPC error:', error.message)
  const unread = data.filter(({ id }) => !read.has(id))
  const isIn = (notices: Notice[]) => (notice: Notice) => notices.some(({ id }) => id === notice.id)
  if (shown && !isIn(unread)(shown)) hide()
  const known = waiting.filter(isIn(unread))
  const isNew = (notice: Notice) => notice.id !== shown?.id && !isIn(known)(notice)
  waiting = [...known, ...unread.filter(isNew)]
  showNext()
}

function showNext() {
  shown ??= waiting.shift() ?? null
  if (shown) draw(shown, true)
}

function hide() {
  if (shown) draw(shown, false)
  shown = null
}

async function markRead({ id }: Notice) {
  read.add(id)
  hide()
  setTimeout(showNext, 250)
  const { error } = await backendClient.rpc('mark_notification_as_read', {
    p_notif_id: id,
    p_local_id: restaurant,
  })
  if (!error) return
  console.warn('[ZV-Notif] mark_notification_as_read fallo:', error.message)
  read.delete(id)
}

// ---------------------------------------------------------------- drawing

let place: HTMLElement | undefined

const sent = (moment: string) =>
  new Date(moment).toLocaleDateString('es-ES', { day: '2-digit', month: 'short' })

function draw(notice: Notice, isOpen: boolean) {
  place ??= document.body.appendChild(document.createElement('div'))
  render(
    html`<aside
      id="zv-notif-toast"
      class="fixed z-50 grid w-95 max-w-[calc(100vw-2rem)] gap-3 rounded-box border border-base-300 bg-base-100 p-4 text-base-content shadow-xl transition
        right-[max(1rem,env(safe-area-inset-right))] bottom-[max(1rem,env(safe-area-inset-bottom))]
        ${isOpen ? 'starting:translate-y-4 starting:opacity-0' : 'invisible translate-y-4 opacity-0'}"
      aria-label="Aviso de Zantivo"
      aria-live="polite"
    >
      <header class="flex items-center justify-between text-sm">
        <span class="badge badge-sm bg-primary/10 font-semibold text-primary">ZANTIVO</span>
        <time class="opacity-75">${sent(notice.creado_el)}</time>
      </header>
      <div class="grid max-h-[40dvh] gap-1 overflow-y-auto wrap-anywhere" tabindex="0">
        <b>${notice.titulo}</b>
        <p class="whitespace-pre-line">${notice.mensaje}</p>
      </div>
      <footer class="flex justify-end gap-2">
        ${waiting.length ? html`<button class="btn btn-ghost" @click=${hide}>Mas tarde</button>` : nothing}
        <button class="btn bg-primary/10 text-primary" @click=${() => markRead(notice)}>Entendido</button>
      </footer>
    </aside>`,
    place,
  )
  keepOffButtons()
}

/**
 * The actions of a page stand at its foot, under the thumb. The notice stands as low as it can without lying on one of them. Where
 * buttons are everywhere, as on a floor plan, it leaves at least those free that lie over the page themselves.
 */
function keepOffButtons() {
  const box = place?.firstElementChild as HTMLElement
  const { left, right, height } = box.getBoundingClientRect()
  const buttons = [...document.querySelectorAll('button, a, input')].flatMap(button => {
    const { x, y, top, width, height } = button.getBoundingClientRect()
    const [across, down] = [x + width / 2, y + height / 2]
    const isThere = across > left && across < right && down > 0 && down < innerHeight
    const hold = isThere && holdOf(button)
    return hold ? { top, down, hold } : []
  })
  const footAbove = (buttons: { top: number; down: number }[]) =>
    [innerHeight, ...buttons.map(({ top }) => top)]
      .filter(foot => foot > innerHeight / 2)
      .sort((one, other) => other - one)
      .find(foot => !buttons.some(({ down }) => down < foot && down > foot - height))
  const foot = footAbove(buttons) ?? footAbove(buttons.filter(({ hold }) => hold === 'over')) ?? innerHeight
  box.style.marginBottom = `${innerHeight - foot}px`
}

/** Whether it lies over the page or is part of it. One that can be scrolled out from under the notice is in nobody's way. */
function holdOf(button: Element): 'over' | 'in' | undefined {
  if (place?.contains(button) || !button.checkVisibility({ visibilityProperty: true })) return
  for (let around: Element | null = button; around; around = around.parentElement) {
    const { position, overflowY } = getComputedStyle(around)
    if (position === 'fixed' || position === 'sticky') return 'over'
    const scrolls = around === document.documentElement || overflowY === 'auto' || overflowY === 'scroll'
    if (scrolls && around.scrollHeight > around.clientHeight) return
  }
  return 'in'
}
