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
import { icon } from '../../shared/icon.ts'
import { courseSlide } from './course.ts'
import { changeRun, dmGoToSlide, type MenuRun, menuRun } from './run.ts'

// ---------------------------------------------------------------- the swipe from course to course

/** Where the finger touched down, and which way it goes since it has moved. */
let touch: { x: number; y: number; way?: 'across' | 'along' } = { x: 0, y: 0 }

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
      if (touch.way === 'across') changeRun({ pull: right })
    },
  },
  end(event: TouchEvent) {
    const run = menuRun()
    if (touch.way !== 'across' || !run) return
    event.stopPropagation() // it was no tap on a dish
    const { pull, slide } = run
    const far = (event.currentTarget as Element).clientWidth / 5
    changeRun({ pull: null })
    if (pull && Math.abs(pull) > far) dmGoToSlide(slide - Math.sign(pull))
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
        class="flex h-full ${run.pull === null ? 'transition-transform duration-300 ease-[cubic-bezier(.25,.46,.45,.94)] motion-reduce:transition-none' : ''}"
        style="transform:translateX(calc(${-100 * run.slide}% + ${run.pull ?? 0}px))"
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

export function courseTabs({ composition, slide, waiting }: MenuRun) {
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
      @click=${() => dmGoToSlide(place)}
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
    ?hidden=${waiting !== null}
  >
    ${open.map(tab)}
    ${done.map(({ nombre }) => html`<span class="flex max-w-36 shrink-0 items-center gap-1 px-2 text-sm opacity-70">${icon('check')} <span class="truncate">${nombre}</span></span>`)}
  </nav>`
}
