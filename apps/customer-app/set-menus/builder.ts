/** Putting set menus together on the phone: how many, whole or half, and below each other the courses with their dishes. */
import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import {
  type Composition,
  chooseFormat,
  isFull,
  missingDishes,
  offersHalf,
  openCourses,
  pickedIn,
  priceOf,
  priceSoFar,
  resize,
  startDessert,
  startForGuest,
} from '../../../domain/set-menus/index.ts'
import { confirmDelete } from '../../shared/confirm.ts'
import { currency, formatPrice } from '../../shared/currency.ts'
import { icon, iconButton } from '../../shared/icon.ts'
import { busyLabel } from '../../shared/kit/busy.ts'
import { less, more } from '../../shared/kit/step.ts'
import { dialogBox, openLayer } from '../../shared/modal.ts'
import { type OfferedMenu, tableNumber } from '../state.ts'
import { type Composing, changeMenus, compose, composing } from './composing.ts'
import { courseSection } from './course.ts'
import { showDmReview, storeDessert } from './review.ts'
import { column, goTo } from './scrolling.ts'
import { belonging } from './whose-dessert.ts'

/**
 * Without a second argument `dessert` stays undefined, and that is what header, courses and footer
 * read as the full builder, with a number of menus and a review. It is also the case in which
 * keepUp follows changes of the offered menus.
 */
export const openBuilder = (menu: OfferedMenu) => open(startForGuest(menu, Date.now()))

/** Shows only the course from which the dessert is chosen. */
export const openDessert = (menu: OfferedMenu, dessert: NonNullable<Composing['dessert']>) =>
  open(startDessert(menu, dessert.line.menu_pase_id ?? ''), dessert)

function open(composition: Composition, dessert?: Composing['dessert']) {
  // One object for each opening. `ids` starts empty and is filled by idsFor, which keeps the names
  // it has given, so sending the same menus again uses the same ones. `course` falls back to ''
  // when no course is open.
  const menus: Composing = {
    composition,
    course: openCourses(composition)[0]?.id ?? '',
    dessert,
    ids: [],
    // Stands in until openLayer returns the real function, as the layer needs the object before it
    // can be opened. Callers must read `close` from the object when they use it, as leave does; a
    // copy taken earlier would do nothing.
    close: () => {},
  }
  // Comes before the layer opens, because leave, changeFormat and changeMenus find the menus
  // through composing() and do nothing while it is null.
  compose(menus)
  // The screen is handed over as a function over the same object that changeMenus alters, so a new
  // drawing reads the current composition and course. The second function lets go of the menus,
  // after which keepUp and changeMenus return at once.
  menus.close = openLayer(
    () => screen(menus),
    () => compose(null),
  )
}

/** Dishes that were chosen are not lost to a wrong tap. */
async function leave() {
  // Read once, before the question, so that the menus asked about are the ones closed, whatever
  // composing() holds by the time of the answer.
  const menus = composing()
  // The lengths decide, not the keys: picks such as { a: [], b: [] } count as nothing chosen, and
  // the builder closes without a question.
  const hasDishes = Object.values(menus?.composition.picks ?? {}).some(picks => picks.length)
  if (!hasDishes || (await confirmDelete('¿Salir sin añadir los platos elegidos?', '🍽️', 'Salir')))
    menus?.close()
}

/**
 * The dialog gets `leave` as its way to close, the same function as the cross in the header, so
 * both ask before dishes are dropped. Tabs appear from two open courses on; a single course needs
 * no way to jump.
 */
const screen = (menus: Composing) =>
  dialogBox(
    {
      title: menus.composition.menu.nombre,
      close: leave,
      look: 'fixed inset-0 m-0 size-full max-h-none max-w-none bg-base-200 p-0 text-base-content',
      id: 'dynamic-menu-modal',
    },
    html`<div class="mx-auto flex h-full max-w-2xl flex-col">
      ${header(menus)} ${openCourses(menus.composition).length > 1 ? tabs(menus) : nothing} ${courses(menus)} ${footer(menus)}
    </div>`,
  )

/**
 * The price of one menu in the format given, not multiplied by the size. The drink is left out
 * only when the field is exactly false: a missing or null value still reads as included.
 */
const perMenu = ({ menu, half }: Composition) =>
  `${formatPrice(priceOf(menu, half))} por menú${(menu as OfferedMenu).incluye_bebida === false ? '' : ' · bebida incluida'}`

/**
 * The price here is that of the whole menu even after the diner has switched to a half one,
 * because `half` is overridden; the price of the chosen format stands in howMany. A waiting
 * dessert shows no price here, but which set menu it belongs to.
 */
const header = ({ composition, dessert }: Composing) => html`
  <header class="flex items-center gap-1 bg-base-100 pt-[calc(.5rem+env(safe-area-inset-top))] pr-3 pb-2 pl-1">
    ${iconButton('close', 'Cerrar', leave)}
    <div class="min-w-0 flex-1 leading-tight">
      <h2 class="line-clamp-2 text-lg leading-tight font-bold wrap-anywhere" dir="auto">${composition.menu.nombre}</h2>
      <p class="text-sm opacity-75">${dessert ? 'Elige lo que habías guardado' : perMenu({ ...composition, half: false })}</p>
      ${dessert ? html`<div class="text-sm">${belonging(dessert)}</div>` : nothing}
    </div>
    ${
      tableNumber()
        ? html`<p class="max-w-20 rounded-field bg-neutral px-2.5 py-1 text-center leading-tight text-neutral-content">
            <span class="block text-xs">Mesa</span><strong class="block truncate">${tableNumber()}</strong>
          </p>`
        : nothing
    }
  </header>`

/**
 * The current course wins over a full one in colour, yet keeps its tick, so a course that is both
 * shows as dark with a tick. `nothing` removes aria-current from the other tabs.
 */
const tabs = ({ composition, course: current }: Composing) => html`
  <nav class="relative flex shrink-0 gap-2 overflow-x-auto bg-base-100 px-3 pb-2 [scrollbar-width:none]" aria-label="Pases">
    ${openCourses(composition).map(({ id, nombre }) => {
      const look =
        id === current ? 'btn-neutral' : isFull(composition, id) ? 'btn-success btn-soft' : 'bg-base-100'
      return html`<button
        id="tab-${id}"
        class="btn h-11 max-w-52 shrink-0 grow gap-1 rounded-full px-3 font-medium ${look}"
        aria-current=${id === current ? 'true' : nothing}
        @click=${() => goTo(id)}
      >
        ${isFull(composition, id) ? icon('check_circle') : nothing}<span class="truncate" dir="auto">${nombre}</span>
      </button>`
    })}
  </nav>`

// ---------------------------------------------------------------- the courses

const courses = ({ composition, dessert }: Composing) => html`
  <main
    class="min-h-0 flex-1 space-y-3 overflow-y-auto overscroll-contain px-3 py-3"
    @touchmove=${column}
    @wheel=${column}
    @scroll=${column}
  >
    ${dessert ? nothing : howMany(composition)}
    ${repeat(
      openCourses(composition),
      ({ id }) => id,
      course => courseSection(composition, course),
    )}
  </main>`

/**
 * The two buttons keep the size between 1 and `most`: with `most` at 4, "less" is closed at 1 and
 * "more" at 4. The upper test is >= so that it also holds for a size already above the limit.
 */
const howMany = (composition: Composition) => html`
  <div class="grid gap-3 rounded-box bg-base-100 p-3">
    <div class="flex items-center gap-2" role="group" aria-label="¿Cuántos menús?">
      <div class="min-w-0 flex-1 leading-tight">
        <h3 class="font-bold">¿Cuántos menús?</h3>
        <p class="text-sm opacity-75">${perMenu(composition)}</p>
      </div>
      ${less({
        words: 'Un menú menos',
        take: () => changeSize(-1),
        closed: composition.size === 1,
      })}
      <output class="min-w-6 text-center text-xl font-bold">${composition.size}</output>
      ${more({
        words: 'Un menú más',
        take: () => changeSize(1),
        closed: composition.size >= composition.most,
      })}
    </div>
    ${offersHalf(composition) ? formats(composition) : nothing}
  </div>`

/**
 * Works on the composition at hand when the tap comes, not on the one that was drawn, so quick
 * taps add up. changeMenus redraws.
 */
const changeSize = (by: 1 | -1) => changeMenus(composition => resize(composition, composition.size + by))

/**
 * The pair false and true has the meaning of `half` itself, whole first, so each value can be
 * compared with it and passed on as it is.
 */
const formats = ({ half }: Composition) => html`
  <div class="join grid grid-cols-2" role="group" aria-label="Formato">
    ${[false, true].map(
      kind => html`<button
        class="btn join-item ${kind === half ? 'btn-neutral' : 'bg-base-100'}"
        aria-pressed=${kind === half}
        @click=${() => changeFormat(kind)}
      >${kind ? '½ Menú' : 'Completo'}</button>`,
    )}
  </div>`

/** A half menu has fewer courses: what was chosen in the others would be gone at a slip of the thumb. */
async function changeFormat(half: boolean) {
  const before = composing()?.composition
  if (!before || before.half === half) return
  // A trial that is only compared with `before`; nothing is kept until changeMenus runs below.
  const after = chooseFormat(before, half)
  // Goes through the courses open before, since those are the ones that can vanish. A course with
  // 2 dishes picked before and 0 after brings the question; one with 0 and 0 goes without a word.
  const loses = openCourses(before).some(({ id }) => pickedIn(before, id) > pickedIn(after, id))
  const question = 'El ½ menú tiene menos pases. ¿Quitar los platos elegidos de los demás?'
  // The format is chosen again on the menus at hand instead of storing `after`: keepUp may have
  // replaced the composition while the question was open, and `after` would bring the old one
  // back.
  if (!loses || (await confirmDelete(question, '🍽️', 'Quitar')))
    changeMenus(menus => chooseFormat(menus, half))
}

// ---------------------------------------------------------------- the foot

function footer({ composition, dessert }: Composing) {
  // The button stays open to taps while dishes are missing, so showDmReview and storeDessert are
  // also called with unfinished menus. The number only changes its colour, sign and words: 2 gives
  // "Selecciona 2 más", 0 gives "Pedido completo".
  const missing = missingDishes(composition)
  // Covers what is chosen so far, so it can change with each pick. For a waiting dessert a price
  // of zero is left blank below, while the full builder shows its total even then.
  const total = formatPrice(priceSoFar(composition, currency().decimals))
  return html`<footer class="bg-base-100 px-3 pt-2 pb-[calc(.75rem+env(safe-area-inset-bottom))]">
    <button
      id="confirm-dm-btn"
      class="btn btn-lg h-auto min-h-16 w-full flex-wrap justify-between gap-x-2 gap-y-0 px-4 py-1.5 ${missing ? 'btn-neutral' : 'btn-primary'}"
      @click=${dessert ? storeDessert : showDmReview}
    >
      <span class="grid text-start leading-tight">
        <span class="text-base whitespace-nowrap">${missing ? `Selecciona ${missing} más` : 'Pedido completo'}</span>
        ${
          dessert
            ? nothing
            : html`<small class="flex items-center gap-1 text-sm font-normal">
                ${icon(missing ? 'pending' : 'check_circle', 'text-lg')} ${composition.size}× MENÚ
              </small>`
        }
      </span>
      <span class="ms-auto flex items-center gap-2">
        <span class="text-lg font-bold">${dessert && !priceSoFar(composition) ? '' : total}</span>
        ${busyLabel('dessert', dessert ? 'Pedir' : 'Ver', '')}
      </span>
    </button>
  </footer>`
}
