/** The set menus that are being put together: what the builder remembers while it is open, and how it changes. */
import type { SeenLine } from '../../../domain/orders/seen-line.ts'
import { type Composition, isFull, nextUnfilled, openCourses } from '../../../domain/set-menus/index.ts'
import { redraw } from '../../shared/draw.ts'
import { openLayer } from '../../shared/kit/index.ts'

export interface MenuRun {
  /** The menus with their dishes so far. */
  composition: Composition
  /** The course shown, counted among those still open. */
  slide: number
  /** How many pixels a finger has pulled the courses to the right; null while none does. */
  pull: number | null
  /** The line of an order that waits for its dessert, when only that one is chosen. */
  waiting: { orderId: string; seen: SeenLine } | null
  /** A course or a dessert is on its way: a second press waits for the first. */
  sending: boolean
  /** The names under which the courses are stored once, by the course's id. */
  keys: Map<string, string>
}

let run: MenuRun | null = null
let close = () => {}

/** The open builder; null while there is none. */
export const menuRun = () => run

/** Opens the builder; `draw` says how it looks. */
export function startRun(
  draw: (run: MenuRun) => unknown,
  composition: Composition,
  waiting: MenuRun['waiting'] = null,
) {
  const started = { composition, slide: 0, pull: null, waiting, sending: false, keys: new Map() }
  run = started
  close = openLayer(
    () => draw(started),
    () => {
      run = null
    },
  )
}

export const endRun = () => close()

/** Changes the open builder; nothing happens when it has been closed. */
export function changeRun(changes: Partial<MenuRun>) {
  if (!run) return
  Object.assign(run, changes)
  redraw()
}

/** Changes the dishes of a course. When that fills it, the next course that lacks dishes comes by itself. */
export function chooseDishes(courseId: string, change: (composition: Composition) => Composition) {
  if (!run) return
  const composition = change(run.composition)
  clearTimeout(goingOn)
  if (composition !== run.composition) goingOn = setTimeout(goOn, 500, run, courseId)
  changeRun({ composition })
}

function goOn(started: MenuRun, courseId: string) {
  if (run !== started || !isFull(run.composition, courseId)) return
  const next = nextUnfilled(run.composition, courseId)
  if (next) dmGoToSlide(openCourses(run.composition).indexOf(next))
}

let goingOn: ReturnType<typeof setTimeout>

/** Shows a course; the place counts those still open. */
export function dmGoToSlide(slide: number) {
  const course = run && openCourses(run.composition)[slide]
  if (!course) return
  clearTimeout(goingOn)
  changeRun({ slide })
  requestAnimationFrame(() =>
    document
      .getElementById(`course-${course.id}`)
      ?.scrollIntoView({ behavior: 'smooth', block: 'nearest', inline: 'center' }),
  )
}
