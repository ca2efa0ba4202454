/** The guided tour of an app: dims the page, lets one element shine through and tells what it is for. */
import { html, render } from 'lit-html'
import { placeBubble } from './place-bubble.ts'
import type { Step } from './steps.ts'

const done = 'zv_tour_done'
const around = 8

export const isTourDone = () => localStorage.getItem(done) === '1'

/** As a dialog it lies over everything, keeps the keyboard, and whatever else the page does stays beneath. */
export function startTour(steps: Step[]) {
  if (document.getElementById('zv-tour-overlay')) return
  const overlay = document.createElement('dialog')
  overlay.id = 'zv-tour-overlay'
  overlay.ariaLabel = 'Guía paso a paso'
  overlay.className =
    'm-0 size-full max-h-none max-w-none overflow-hidden bg-transparent backdrop:bg-transparent'
  document.body.append(overlay)
  let place = 0

  function end() {
    removeEventListener('resize', draw)
    localStorage.setItem(done, '1')
    overlay.remove()
  }

  function next() {
    place++
    if (place === steps.length) end()
    else draw()
  }

  function draw() {
    const { sel, title, body } = steps[place]
    // beneath an open dialog nothing can be found
    overlay.close()
    const box = (sel && shownElement(sel)?.getBoundingClientRect()) || null
    overlay.showModal()
    render(
      html`${hole(box)}
        <section
          id="zv-tour-bubble"
          class="card fixed w-72.5 max-w-[calc(100vw-1rem)] gap-3 bg-base-100 p-5 text-base-content shadow-2xl"
          aria-live="polite"
        >
          <p class="text-xs font-semibold text-primary">Paso ${place + 1} de ${steps.length}</p>
          <h2 class="text-lg leading-tight font-bold">${title}</h2>
          <p class="text-sm">${body}</p>
          <div class="flex items-center justify-between gap-2">
            <button class="btn btn-ghost -ml-3 px-3 font-normal" @click=${end}>Saltar tour</button>
            <button class="btn btn-primary" @click=${next}>
              ${place === steps.length - 1 ? '¡Empezar! 🚀' : 'Siguiente →'}
            </button>
          </div>
        </section>`,
      overlay,
    )
    const bubble = overlay.querySelector('section') as HTMLElement
    const { left, top } = placeBubble(
      box,
      { width: bubble.offsetWidth, height: bubble.offsetHeight },
      { width: innerWidth, height: innerHeight },
    )
    Object.assign(bubble.style, { left: `${left}px`, top: `${top}px` })
    bubble.querySelector<HTMLElement>('.btn-primary')?.focus()
  }

  overlay.addEventListener('cancel', end)
  addEventListener('resize', draw)
  draw()
}

/** The dim is the shadow of the hole, or with nothing to show a layer of its own. */
function hole(box: DOMRect | null) {
  if (!box) return html`<div class="fixed inset-0 bg-[rgb(4_8_18/.78)]"></div>`
  const { left, top, width, height } = box
  return html`<div
    data-hole
    class="pointer-events-none fixed rounded-xl shadow-[0_0_0_2px_rgb(19_127_236/.8),0_0_8px_2px_#137fec,0_0_0_200vmax_rgb(4_8_18/.78)]"
    style="left:${left - around}px;top:${top - around}px;width:${width + 2 * around}px;height:${height + 2 * around}px"
  ></div>`
}

/** The first one that can be seen: on a phone some stand in a menu that is closed, or beneath a notice. */
const shownElement = (sel: string) => [...document.querySelectorAll<HTMLElement>(sel)].find(isInSight)

function isInSight(element: HTMLElement) {
  if (!element.checkVisibility({ visibilityProperty: true })) return false
  element.scrollIntoView({ block: 'nearest' })
  const { left, top, width, height } = element.getBoundingClientRect()
  const onTop = document.elementFromPoint(left + width / 2, top + height / 2)
  return width > 0 && element.contains(onTop)
}
