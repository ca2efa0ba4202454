/** Stands at the end of what scrolls: as long as more follows below, its lower edge has a shadow. */
import { html, noChange } from 'lit-html'
import { AsyncDirective } from 'lit-html/async-directive.js'
import { directive, type ElementPart } from 'lit-html/directive.js'

/** `margins` take back the padding of what scrolls. */
export const moreFollows = (margins: string) => html`
  <i class="peer block" ${outOfSight()}></i>
  <div
    class="pointer-events-none sticky z-1 -mt-8 h-8 border-b border-base-content/20 bg-linear-to-t from-base-content/15 opacity-0
      transition-opacity peer-data-hidden:opacity-100 ${margins}"
  ></div>`

/** Marks an element with `data-hidden` while one has to scroll down to it. */
class OutOfSight extends AsyncDirective {
  private watch?: IntersectionObserver

  render() {
    return noChange
  }

  override update({ element }: ElementPart) {
    if (this.watch) return noChange
    this.watch = new IntersectionObserver(news => {
      // of several that come together the last one holds
      const isHidden = !news.at(-1)?.isIntersecting
      element.toggleAttribute('data-hidden', isHidden)
      if (isHidden) letKeysScroll(element.parentElement as HTMLElement)
    })
    this.watch.observe(element)
    return noChange
  }

  override disconnected() {
    this.watch?.disconnect()
  }
}
const outOfSight = directive(OutOfSight)

/** Keys scroll to what has the focus. Where nothing can have it, the box itself does. */
function letKeysScroll(box: HTMLElement) {
  if (!box.querySelector('a, button, input, select, textarea')) box.tabIndex = 0
}
