/** Draws a page: always whole, from its state, once per frame however often it is asked. */
import { render } from 'lit-html'

let draw = () => {}
let asked = false
const works: (() => void)[] = []

/** Does something with the markup each time it has been drawn. */
export function afterDrawing(work: () => void) {
  works.push(work)
  work()
}

/** Shows the page for the first time. `view` gives the markup of the state as it is now. */
export function startDrawing(view: () => unknown, root = document.getElementById('app') as HTMLElement) {
  root.replaceChildren()
  draw = () => {
    render(view(), root)
    for (const work of works) work()
  }
  draw()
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
