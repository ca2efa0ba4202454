/** The arrow beside the board says that orders stand further to the right, as long as its end is not in sight. */

let end: Element | undefined

const watch = new IntersectionObserver(
  news => {
    const isSeen = (news.at(-1)?.intersectionRatio ?? 1) >= 0.5
    document.querySelector('.more-orders')?.toggleAttribute('data-follow', !isSeen)
  },
  { threshold: 0.5 },
)

/** With the last piece of the last card. */
export function watchEnd(piece?: Element) {
  if (piece === end) return
  end = piece
  watch.disconnect()
  if (piece) watch.observe(piece)
}
