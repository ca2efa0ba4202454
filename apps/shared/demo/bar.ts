/** Stands above every app in a demo: says that it is one, and starts the tour of the app. */
import { html, nothing, render } from 'lit-html'
import { type Panel, panels } from '../panels.ts'
import { tours } from './steps.ts'
import { isTourDone, startTour } from './tour.ts'

const height = '2.125rem'

/** The page makes room: what fills the window gets shorter, what sticks to its top sticks to the bar. */
const styles = `
  #zv-dbar { position: sticky; top: 0; z-index: 45; height: ${height} }
  #zv-dbar ~ #app .h-dvh:not(dialog) { height: calc(100dvh - ${height}) }
  #zv-dbar ~ #app > .min-h-dvh { min-height: calc(100dvh - ${height}) }
  #zv-dbar ~ #app .fixed.inset-0:not(dialog) { top: ${height} }
  #zv-dbar ~ #app > div > .sticky.top-0, #zv-dbar ~ #app > div > div > .sticky.top-0 { top: ${height} }
`

export function showDemoBar() {
  const here: Panel = panels.find(({ key }) => location.pathname.includes(key))?.key ?? 'admin-panel'
  const tour = tours[here]
  const style = document.createElement('style')
  style.textContent = styles
  document.head.append(style)
  const bar = document.createElement('div')
  bar.id = 'zv-dbar'
  document.body.prepend(bar)
  render(
    html`<div class="flex h-full items-center justify-center gap-3 bg-neutral px-3 text-sm text-neutral-content">
      <span class="badge badge-warning badge-sm font-semibold">Demo</span>
      ${
        tour
          ? html`<button id="db-tour-btn" class="h-full px-2 font-medium hover:underline" @click=${() => startTour(tour)}>
              🗺 Guía paso a paso
            </button>`
          : nothing
      }
    </div>`,
    bar,
  )
  if (here === 'admin-panel' && tour && !isTourDone()) setTimeout(() => startTour(tour), 2500)
}
