/** The bar of categories, which stays in sight and follows the scrolling. */
import { html, nothing } from 'lit-html'
import { redraw } from '../../shared/draw.ts'
import { menusOfferedNow } from '../data.ts'
import { openDynamicMenu } from '../set-menus/index.ts'
import type { ShownCategory } from './shown.ts'

/** The category that the diner looks at; the first one before any scrolling. */
let active = ''
/** A tap on a category scrolls past others, which do not count. */
let deaf = 0

export const categoryPills = (shown: ShownCategory[]) => html`
  <div id="categories" class="flex min-w-0 flex-1 gap-2 overflow-x-auto py-1.5 pr-4 [scrollbar-width:none]">
    ${
      menusOfferedNow().length
        ? html`<button class="btn h-11 rounded-full btn-soft btn-primary font-bold" @click=${() => openDynamicMenu()}>Menús</button>`
        : nothing
    }
    ${shown.map(({ id, nombre }, place) => {
      const isActive = active ? id === active : place === 0
      return html`<button
        id="pill-${id}"
        class="btn h-11 max-w-64 rounded-full ${isActive ? 'btn-neutral' : 'border-base-300 bg-base-100'}"
        aria-current=${isActive ? 'true' : nothing}
        @click=${() => goTo(id)}
      ><span class="truncate" dir="auto">${nombre}</span></button>`
    })}
  </div>`

function goTo(id: string) {
  clearTimeout(deaf)
  deaf = window.setTimeout(() => {
    deaf = 0
  }, 800)
  activate(id)
  document.getElementById(`cat-section-${id}`)?.scrollIntoView({ behavior: pace() })
}

function activate(id: string) {
  if (id === active) return
  active = id
  redraw()
  const pill = document.getElementById(`pill-${id}`)
  const bar = pill?.parentElement
  if (pill && bar)
    bar.scrollTo({
      left: pill.offsetLeft - bar.offsetLeft - (bar.clientWidth - pill.offsetWidth) / 2,
      behavior: pace(),
    })
}

const pace = () => (matchMedia('(prefers-reduced-motion: reduce)').matches ? 'instant' : 'smooth')

// ---------------------------------------------------------------- the scrolling

/** The sections between the bar and the middle of the screen. */
const inView = new Set<Element>()

/** Begins below the bar. A long category may never show a tenth of itself: its first line is enough. */
const tracker = new IntersectionObserver(
  changes => {
    for (const { target, isIntersecting } of changes) {
      if (isIntersecting) inView.add(target)
      else inView.delete(target)
    }
    const [top] = [...inView].sort((one, other) => (one.compareDocumentPosition(other) & 2 ? 1 : -1))
    if (top && !deaf && scrollY) activate(top.id.replace('cat-section-', ''))
  },
  { rootMargin: '-72px 0px -60%' },
)

/** For the `ref` of each section. */
export const follow = (section?: Element) => section && tracker.observe(section)
