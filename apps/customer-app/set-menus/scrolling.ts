/** The way from course to course: by a tap on its tab, by scrolling, or by itself when one is full. */
import { isFull, nextUnfilled } from '../../../domain/set-menus/index.ts'
import { redraw } from '../../shared/draw.ts'
import { composing } from './composing.ts'

let goingOn: ReturnType<typeof setTimeout>
/** Only a finger or a wheel says where the diner wants to look: the page scrolls by itself as well. */
let byHand = false

/** A full course stays for a moment, then the next one that lacks dishes comes. */
export function goOnSoon(courseId: string) {
  clearTimeout(goingOn)
  const menus = composing()
  goingOn = setTimeout(() => {
    if (!menus || composing() !== menus || !isFull(menus.composition, courseId)) return
    const next = nextUnfilled(menus.composition, courseId)
    if (next) goTo(next.id)
  }, 500)
}

export function goTo(courseId: string) {
  clearTimeout(goingOn)
  byHand = false
  lookAt(courseId)
  const behavior = matchMedia('(prefers-reduced-motion: reduce)').matches ? 'instant' : 'smooth'
  document.getElementById(`pase-${courseId}`)?.scrollIntoView({ behavior })
}

function lookAt(courseId: string) {
  const menus = composing()
  if (!menus || menus.course === courseId) return
  menus.course = courseId
  redraw()
  // by then the tabs have their new widths
  requestAnimationFrame(() => {
    const tab = document.getElementById(`tab-${courseId}`)
    const bar = tab?.parentElement
    if (tab && bar) bar.scrollLeft = tab.offsetLeft - (bar.clientWidth - tab.offsetWidth) / 2
  })
}

/** Hears the column of courses. */
export const column = {
  passive: true,
  handleEvent({ type, currentTarget }: Event) {
    if (type !== 'scroll') byHand = true
    else if (byHand) followScroll(currentTarget as Element)
  },
}

function followScroll(courses: Element) {
  const top = courses.getBoundingClientRect().top + 80
  const sections = [...courses.querySelectorAll('section')]
  const reached = sections.filter(section => section.getBoundingClientRect().top <= top).at(-1) ?? sections[0]
  if (reached) lookAt(reached.id.replace('pase-', ''))
}
