/** The set menus that the diner is putting together: what the builder remembers while it is open, and how it changes. */
import type { OrderLine } from '../../../domain/orders/order-line.ts'
import {
  type Composition,
  composeForGuest,
  type Larder,
  namesOf,
  openCourses,
  priceSoFar,
} from '../../../domain/set-menus/index.ts'
import { currency } from '../../shared/currency.ts'
import { redraw } from '../../shared/draw.ts'
import { idempotencyKey } from '../../shared/idempotency-key.ts'
import { showToast } from '../../shared/toast.ts'
import { menusOfferedNow, onSetMenus, servedNow } from '../data.ts'
import { type OfferedMenu, page } from '../state.ts'

/** A dessert that was left for later: the order, and the line in it that waits. */
export interface WaitingDessert {
  order: string
  line: OrderLine
}

/** What tells its set menu from others of the kind: the dishes, and the diner's note. */
export interface Belonging {
  dishes: string
  note: string
}

export interface Composing {
  composition: Composition
  /** The course that the diner looks at, by its id. */
  course: string
  /** Only this dessert is chosen, for the line that waits for it. */
  dessert?: WaitingDessert & Belonging
  /** The names under which the menus are stored once, however often they are sent. */
  ids: string[]
  close: () => void
}

let atHand: Composing | null = null

export const composing = () => atHand

export function compose(menus: Composing | null) {
  atHand = menus
}

/** Dishes that the restaurant has now: products that are sold out are not among them. */
export const larder = (): Larder => ({
  products: page.products.filter(({ activo }) => activo),
  groups: page.modifierGroups,
})

export function changeMenus(change: (composition: Composition) => Composition) {
  if (!atHand) return
  atHand.composition = change(atHand.composition)
  const courses = openCourses(atHand.composition)
  if (!courses.some(({ id }) => id === atHand?.course)) atHand.course = courses[0]?.id ?? ''
  redraw()
}

/** For each menu its own. They come into the cart at one moment, where their ids say which is the first. */
export function idsFor({ ids, composition: { size } }: Composing) {
  while (ids.length < size) ids.push(idempotencyKey())
  return ids.slice(0, size).sort()
}

// ---------------------------------------------------------------- the restaurant changes its menu

onSetMenus(keepUp)

/** The menus at hand are made anew of what is offered now, and the diner hears what has gone. */
export function keepUp() {
  if (!atHand || atHand.dessert) return
  const { composition: before, close } = atHand
  const menu = menusOfferedNow().find(({ id }) => id === before.menu.id)
  if (!menu) {
    // whoever has begun in time may finish
    if (!servedNow([before.menu as OfferedMenu]).length) return
    close()
    return void showToast(`«${before.menu.nombre}» ya no está disponible.`, 'warning', 6000)
  }
  const asked = namesOf(before)
  const { composition, lost } = composeForGuest(menu, larder(), asked, before.startedAt)
  if (!lost.length && JSON.stringify(menu) === JSON.stringify(before.menu)) return
  const names = Object.values(before.picks)
    .flat()
    .filter(
      pick => !Object.values(composition.picks).some(picks => picks.some(one => one.nombre === pick.nombre)),
    )
    .map(pick => pick.nombre)
  const hasNewPrice = priceSoFar(composition, currency().decimals) !== priceSoFar(before, currency().decimals)
  changeMenus(() => composition)
  if (names.length) showToast(`Ya no se puede elegir: ${[...new Set(names)].join(', ')}.`, 'warning', 6000)
  else if (lost.length || hasNewPrice)
    showToast('El restaurante acaba de cambiar este menú. Revísalo, por favor.', 'warning', 6000)
}
