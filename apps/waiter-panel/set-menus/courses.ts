/** The courses of the menus: tabs that tell how far each one is, and the courses themselves, side by side. */
import { html } from 'lit-html'
import { keyed } from 'lit-html/directives/keyed.js'
import { repeat } from 'lit-html/directives/repeat.js'
import {
  formatCourses,
  isFull,
  type MenuCourse,
  openCourses,
  pickedIn,
  quotaOf,
} from '../../../domain/set-menus/index.ts'
import { type MenuRun, menuRun, showCourse } from '../../shared/dining-room/set-menus/run.ts'
import { redraw } from '../../shared/draw.ts'
import { icon } from '../../shared/icon.ts'
import { courseSlide } from './course.ts'

// ---------------------------------------------------------------- the swipe from course to course

/** Where the finger touched down, which way it goes since it has moved, and how far it pulls the courses to the right. */
let touch: { x: number; y: number; way?: 'across' | 'along'; pull?: number } = { x: 0, y: 0 }

const swipe = {
  start: {
    passive: true,
    handleEvent({ touches: [{ clientX, clientY }] }: TouchEvent) {
      touch = { x: clientX, y: clientY }
    },
  },
  move: {
    passive: true,
    handleEvent({ touches: [{ clientX, clientY }] }: TouchEvent) {
      const [right, down] = [clientX - touch.x, clientY - touch.y]
      if (!touch.way && Math.hypot(right, down) > 10)
        touch.way = Math.abs(right) > Math.abs(down) ? 'across' : 'along'
      if (touch.way !== 'across') return
      touch.pull = right
      redraw()
    },
  },
  end(event: TouchEvent) {
    const { pull } = touch
    if (pull === undefined) return
    event.stopPropagation() // it was no tap on a dish
    touch.pull = undefined
    redraw()
    const run = menuRun()
    const far = (event.currentTarget as Element).clientWidth / 5
    if (run && Math.abs(pull) > far) showCourse(run.slide - Math.sign(pull))
  },
}

export const courseSlides = (run: MenuRun) => html`
  <main
    class="min-h-0 flex-1 touch-pan-y overflow-clip"
    @touchstart=${swipe.start}
    @touchmove=${swipe.move}
    @touchend=${swipe.end}
    @touchcancel=${swipe.end}
  >
    ${keyed(
      run.composition.half,
      html`<div
        class="flex h-full ${touch.pull === undefined ? 'transition-transform duration-300 ease-[cubic-bezier(.25,.46,.45,.94)] motion-reduce:transition-none' : ''}"
        style="transform:translateX(calc(${-100 * run.slide}% + ${touch.pull ?? 0}px))"
      >
        ${repeat(
          openCourses(run.composition),
          course => course.id,
          (course, place) => courseSlide(run.composition, course, place === run.slide),
        )}
      </div>`,
    )}
  </main>`

// ---------------------------------------------------------------- the tabs

export function courseTabs({ composition, slide, receiver }: MenuRun) {
  const open = openCourses(composition)
  const done = formatCourses(composition).filter(course => !open.includes(course))
  const tab = (course: MenuCourse, place: number) => {
    const full = isFull(composition, course.id)
    const look =
      place === slide
        ? 'border-accent bg-accent/15'
        : full
          ? 'border-success/40 bg-success/10'
          : 'bg-base-100'
    return html`<button
      id="course-${course.id}"
      class="btn shrink-0 grow gap-1 rounded-full border-2 px-2 text-[.8rem] font-medium ${look}"
      role="tab"
      aria-selected=${place === slide}
      data-every-tap
      @click=${() => showCourse(place)}
    >
      ${full ? icon('check', 'text-success') : html`<span class="status"></span>`}
      <span class="max-w-32 truncate">${course.nombre}</span>
      <span class="money opacity-70">${pickedIn(composition, course.id)}/${quotaOf(composition, course.id)}</span>
    </button>`
  }
  return html`<nav
    class="flex gap-1.5 overflow-x-auto px-3 py-2 [scrollbar-width:none]"
    role="tablist"
    aria-label="Pases"
    ?hidden=${receiver.waiting !== undefined}
  >
    ${open.map(tab)}
    ${done.map(({ nombre }) => html`<span class="flex max-w-36 shrink-0 items-center gap-1 px-2 text-sm opacity-70">${icon('check')} <span class="truncate">${nombre}</span></span>`)}
  </nav>`
}
