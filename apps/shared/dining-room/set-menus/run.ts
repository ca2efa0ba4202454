/** The set menus that are being put together: what a builder remembers while it is open, and how it changes. */
import type { SeenLine } from '../../../../domain/orders/seen-line.ts'
import {
  type Composition,
  isFull,
  type MenuHeader,
  nextUnfilled,
  openCourses,
} from '../../../../domain/set-menus/index.ts'
import { redraw } from '../../draw.ts'
import { openLayer } from '../../kit/index.ts'
import type { CartLine } from '../cart-lines.ts'
import type { Table } from '../records.ts'

/** Whom the menus are for. */
export interface Guests {
  /** Null for an order that is picked up or delivered. */
  table: Table | null
  cart: () => CartLine[]
  /** Takes a menu into their cart, or further courses of one that waits there. */
  putInCart: (menu: MenuHeader) => void
  /** The person who serves them has not gone on to another table. */
  areAtHand: () => boolean
  /** Dishes added to their cart are sent at once. */
  sendAtOnce?: boolean
}

/** An app's screen for putting menus together. */
export interface Builder {
  draw: (run: MenuRun) => unknown
  /** How long a full course stays before the next one comes, in milliseconds. */
  pause: number
}

/** Guests get menus. Or the line of an order, which waits for its dessert, gets that one. */
type Receiver = { guests: Guests; waiting?: never } | { guests?: never; waiting: WaitingLine }

export interface WaitingLine {
  orderId: string
  seen: SeenLine
}

export interface MenuRun {
  /** The menus with their dishes so far. */
  composition: Composition
  receiver: Receiver
  /** The course shown, counted among those still open. */
  slide: number
  /** Something is on its way: a second press waits for the first. */
  sending: boolean
  /** The names under which the courses are stored once, by the course's id. */
  keys: Map<string, string>
}

let run: MenuRun | null = null
let pause = 0
let close = () => {}

/** The open builder; null while there is none. */
export const menuRun = () => run

export function startRun(builder: Builder, composition: Composition, receiver: Receiver) {
  const started = { composition, receiver, slide: 0, sending: false, keys: new Map() }
  run = started
  pause = builder.pause
  close = openLayer(
    () => builder.draw(started),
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
  const before = run.composition
  const composition = change(before)
  clearTimeout(goingOn)
  changeRun({ composition })
  if (composition === before) return
  if (pause) goingOn = setTimeout(goOn, pause, run, courseId)
  else goOn(run, courseId)
}

function goOn(started: MenuRun, courseId: string) {
  if (run !== started || !isFull(run.composition, courseId)) return
  const next = nextUnfilled(run.composition, courseId)
  if (next) showCourse(openCourses(run.composition).indexOf(next))
}

let goingOn: ReturnType<typeof setTimeout>

/** The place counts the courses still open. */
export function showCourse(slide: number) {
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
