/**
 * What stands far down the page is read when somebody comes near it, each time its view is opened:
 *
 *   const seen = whenSeen(load)
 *   html`<section ${ref(seen)}>…</section>`
 */
export function whenSeen(load: () => unknown) {
  let watcher: IntersectionObserver | undefined
  return (panel?: Element) => {
    watcher?.disconnect()
    if (!panel) return
    watcher = new IntersectionObserver(
      ([{ isIntersecting }]) => {
        if (!isIntersecting) return
        watcher?.disconnect()
        load()
      },
      { rootMargin: '600px' },
    )
    watcher.observe(panel)
  }
}
