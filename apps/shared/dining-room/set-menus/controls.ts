/** Controls around the dishes in every builder: how many menus, whole or half, the courses, and the price so far. */
import { html, nothing } from 'lit-html'
import {
  type Composition,
  formatCourses,
  isFull,
  type MenuCourse,
  missingDishes,
  openCourses,
  pickedIn,
  priceSoFar,
  quotaOf,
  surchargeOf,
} from '../../../../domain/set-menus/index.ts'
import { currency, formatPrice } from '../../currency.ts'
import { icon } from '../../icon.ts'
import { less, more } from '../../kit/index.ts'
import { changeFormat, changeSize, doubleDishes } from './dishes.ts'
import { endRun, type MenuRun, menuRun, showCourse } from './run.ts'

/** The cross, Escape and the device's way back. Dishes that were chosen are not lost to a wrong tap. */
export function leaveMenus() {
  // A course whose list of picks is empty does not count, and without a run there are no picks at
  // all, so in both cases the run ends without a question.
  const picked = Object.values(menuRun()?.composition.picks ?? {}).some(picks => picks.length)
  if (!picked || confirm('¿Salir sin añadir los platos elegidos?')) endRun()
}

/** `look` is that of its buttons. */
export const menuCount = ({ size, most }: Composition, look = '') => html`
  <div class="flex items-center gap-1" role="group" aria-label="Cuántos menús">
    ${less({ words: 'Un menú menos', take: () => changeSize(-1), closed: size <= 1, look })}
    <output class="money min-w-8 text-center text-2xl">${size}</output>
    ${more({ words: 'Un menú más', take: () => changeSize(1), closed: size >= most, look })}
  </div>`

/**
 * The two buttons stand for the values of `half`: false is the whole menu, true the half one. The
 * tap passes the value on to `changeFormat`, which may ask before dishes are lost.
 */
export const formatSwitch = (composition: Composition, look = '') => html`
  <div class="tabs tabs-box bg-base-200 p-1" role="group" aria-label="Formato">
    ${[false, true].map(
      half => html`<button
        class="tab flex-1 ${look} ${half === composition.half ? 'tab-active font-semibold' : ''}"
        aria-pressed=${half === composition.half}
        @click=${() => changeFormat(half)}
      >${half ? '½ Menú' : 'Completo'}</button>`,
    )}
  </div>`

/** Tabs that tell how far each course is. */
export function courseTabs({ composition, slide }: MenuRun, look = 'px-2 text-[.8rem]') {
  // A tab's place is its index in this list; it is compared with `slide` and handed to
  // `showCourse`, so both must count the open courses alone, in this order.
  const open = openCourses(composition)
  // The remaining courses of the chosen format follow as plain text that cannot be tapped. They
  // are told apart by object identity, so both functions have to return the same course objects.
  const done = formatCourses(composition).filter(course => !open.includes(course))
  const tab = (course: MenuCourse, place: number) => {
    const full = isFull(composition, course.id)
    // The course being shown wins over a full one: with 2 of 2 dishes picked it keeps the accent
    // border while it is on screen, and only its tick says that it is full.
    const state =
      place === slide
        ? 'border-accent bg-accent/15'
        : full
          ? 'border-success/40 bg-success/10'
          : 'bg-base-100'
    return html`<button
      id="course-${course.id}"
      class="btn shrink-0 grow gap-1 rounded-full border-2 font-medium ${look} ${state}"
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
  >
    ${open.map(tab)}
    ${done.map(({ nombre }) => html`<span class="flex max-w-36 shrink-0 items-center gap-1 px-2 text-sm opacity-70">${icon('check')} <span class="truncate">${nombre}</span></span>`)}
  </nav>`
}

/** The name of a course, and how many dishes it still takes. */
export function courseTitle(composition: Composition, course: MenuCourse) {
  // With 1 of 3 dishes picked the line reads "Selecciona 2 más (1/3)"; once both numbers are equal
  // it turns green and reads "Completo".
  const [picked, quota] = [pickedIn(composition, course.id), quotaOf(composition, course.id)]
  return html`<div class="min-w-0 flex-1 leading-tight">
    <h3 class="truncate text-lg font-bold">${course.nombre}</h3>
    <p class="flex items-center gap-1 text-sm ${picked === quota ? 'text-success' : ''}">
      ${picked === quota ? html`${icon('check')} Completo` : `Selecciona ${quota - picked} más`} (${picked}/${quota})
    </p>
  </div>`
}

/** Takes a course twice, where the menu allows it. */
export function doubling({ menu, half, doubled }: Composition, course: MenuCourse, look = '') {
  // Undefined means that this course cannot be doubled. The comparison is deliberately with
  // undefined, as a surcharge of 0 still shows the switch, with "+0". Half menus never get it.
  const surcharge = surchargeOf(menu, course)
  if (surcharge === undefined || half) return nothing
  return html`<label class="btn rounded-full bg-base-100 px-4 font-medium ${look}">
    <input
      class="toggle toggle-sm toggle-primary"
      type="checkbox"
      .checked=${doubled.includes(course.id)}
      @change=${({ target }: Event) => doubleDishes(course.id, (target as HTMLInputElement).checked)}
    >
    x2 +${surcharge}${currency().symbol}
  </label>`
}

export function totalSoFar(composition: Composition, look = 'text-2xl') {
  const missing = missingDishes(composition)
  return html`<p class="flex-1 leading-tight">
    <small class="opacity-70">Total</small>
    <b class="money ${look}">${formatPrice(priceSoFar(composition, currency().decimals))}</b>
    <small class="block ${missing ? 'opacity-70' : 'text-success'}">
      ${missing ? `${missing === 1 ? 'Falta' : 'Faltan'} ${missing} ${missing === 1 ? 'plato' : 'platos'}` : 'Todo elegido'}
    </small>
  </p>`
}
