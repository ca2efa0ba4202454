/**
 * Lazy loading: what stands far down the page is read when somebody comes near it, each time its view is opened, and again
 * when somebody comes back to it after more was sold:
 *
 *   const seen = whenSeen(load, readAgain)
 *   html`<section ${ref(seen)}>…</section>`
 */
import { whenSold } from './live.ts'

export function whenSeen(load: () => unknown, readAgain: () => unknown) {
  let watcher: IntersectionObserver | undefined
  let isOld = false
  whenSold(() => {
    isOld = true
  })

  /** Works each time the panel comes into sight, or within a margin of it. */
  const watch = (panel: Element, rootMargin: string, work: () => unknown) => {
    watcher?.disconnect()
    watcher = new IntersectionObserver(([{ isIntersecting }]) => isIntersecting && work(), { rootMargin })
    watcher.observe(panel)
  }

  return (panel?: Element) => {
    watcher?.disconnect()
    if (!panel) return
    watch(panel, '600px', () => {
      isOld = false
      load()
      watch(panel, '0px', () => {
        if (isOld) readAgain()
        isOld = false
      })
    })
  }
}
