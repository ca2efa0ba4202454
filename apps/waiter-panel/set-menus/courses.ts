/** The courses of the menus, side by side. */
import { html } from 'lit-html'
import { keyed } from 'lit-html/directives/keyed.js'
import { repeat } from 'lit-html/directives/repeat.js'
import { openCourses } from '../../../domain/set-menus/index.ts'
import { type MenuRun, menuRun, showCourse } from '../../shared/dining-room/set-menus/run.ts'
import { redraw } from '../../shared/draw.ts'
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
