/** Draws a page: always whole, from its state, once per frame however often it is asked. */
import './older-browsers.ts'
import './one-press.ts'
import { render } from 'lit-html'

let draw = () => {}
let asked = false
const works: (() => void)[] = []

/** Does something with the markup each time it has been drawn. */
export function afterDrawing(work: () => void) {
  works.push(work)
  work()
}

/**
 * Does something with each element that carries a mark: with those on the page, and with every one that comes later.
 * Only what is new is looked at, however much the page holds.
 */
export function eachMarked<Marked extends Element>(marked: string, work: (element: Marked) => void) {
  const find = (within: ParentNode) => {
    for (const element of within.querySelectorAll<Marked>(marked)) work(element)
  }
  find(document)
  new MutationObserver(changes => {
    for (const node of changes.flatMap(change => [...change.addedNodes])) {
      if (!(node instanceof Element)) continue
      if (node.matches(marked)) work(node as Marked)
      else find(node)
    }
  }).observe(document.body, { childList: true, subtree: true })
}

/** Shows the page for the first time. `view` gives the markup of the state as it is now. */
export function startDrawing(view: () => unknown, root = document.getElementById('app') as HTMLElement) {
  root.replaceChildren()
  bearTranslators()
  draw = () => {
    render(view(), root)
    for (const work of works) work()
  }
  draw()
}

/**
 * Foreign guests let their browser translate the page: it puts a `font` element in the place of each text. What is drawn next
 * is written to that element as if it were still the text, and nobody would see it: a cart would keep its first total.
 */
function bearTranslators() {
  Object.defineProperty(HTMLFontElement.prototype, 'data', {
    configurable: true,
    set(this: HTMLFontElement, text: unknown) {
      this.replaceWith(String(text))
    },
  })
}

/** Shows what a handler has changed in the state. */
export function redraw() {
  if (asked) return
  asked = true
  requestAnimationFrame(() => {
    asked = false
    draw()
  })
}

/** The second frame begins when the first is on the screen. A page in the background has none. */
export function drawingIsSeen() {
  return new Promise(resolve => {
    requestAnimationFrame(() => requestAnimationFrame(resolve))
    setTimeout(resolve, 500)
  })
}
