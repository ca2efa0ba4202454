/** Set menus: chosen with a waiter or on a phone, course by course, with a dessert that may be left for later. */
import { randomUUID } from 'node:crypto'
import { heldByCourse } from '../../../../domain/orders/courses.ts'
import type { OrderLine } from '../../../../domain/orders/order-line.ts'
import { seeLine } from '../../../../domain/orders/seen-line.ts'
import { isDone } from '../../../../domain/orders/states.ts'
import {
  addDish,
  type Composition,
  chosenDessert,
  findUnfinished,
  isFull,
  linesOfMenu,
  type MenuCourse,
  menusFor,
  namesOf,
  openCourses,
  pickDish,
  priceSoFar,
  resize,
  resumeMenu,
  startDessert,
  startMenu,
} from '../../../../domain/set-menus/index.ts'
import { withPhone } from './phones.ts'
import { type Moments, type Scene, seatingOf, someParty } from './scene.ts'
import { isOfMenu, type Place, partyAt, type Witness, want } from './witness.ts'

/**
 * An open dessert is recognised by this name alone, in the lines of orders here and among the
 * portions in phones.ts, which spells it out again. Both must stay the same.
 */
const later = 'Para más tarde'

/** Somebody chooses any dish for each menu in these courses. */
function choose({ house, one }: Scene, menus: Composition, courses: MenuCourse[]) {
  // addDish answers a new composition, which has to replace the old one, or isFull would never
  // become true and the loop would not end.
  let composition = menus
  for (const { id, menu_items = [] } of courses)
    while (!isFull(composition, id)) {
      // Drawn from the whole list each time, so several menus may get the same dish.
      const dish = one(menu_items)
      const product = house.dishes.find(({ id: known }) => known === dish.producto_id)
      composition = addDish(composition, id, pickDish(dish, product))
    }
  return composition
}

/** As they stand in an order, each dish for itself. */
const wishesOf = (lines: OrderLine[]) =>
  lines.map(({ nombre, pase = 0, estado_item, parent_menu_id }) => ({
    wish: {
      dish: nombre,
      course: pase,
      units: 1,
      at: (nombre === later ? 'unchosen' : estado_item) as Place,
    },
    more: { menu: parent_menu_id },
  }))

export const setMenus: Moments = {
  /** Some courses now, others when the guests have made up their minds. */
  async takeMenus(scene) {
    const there = someParty(scene)
    if (!there || !scene.shown.tills.length) return
    const { ask, house, shown, upTo, often } = scene
    // Only unpaid orders of the seating that the screen shows are looked at; a menu begun in one
    // of them can be continued.
    const sent = shown.orders.filter(
      ({ sesion_id, pagado }) => sesion_id === there.table.sesion_actual_id && !pagado,
    )
    // never the same as at another table
    const moment = upTo(1e12)
    const unfinished = findUnfinished(
      house.menu,
      sent.flatMap(({ items }) => items),
    )
    // A menu with courses still open is resumed as it is; only a new one is resized, to 1 +
    // upTo(2) guests.
    const menus = unfinished
      ? resumeMenu(unfinished, moment)
      : resize(startMenu(house.menu, moment), 1 + upTo(2))
    const open = openCourses(menus)
    // The first open course is always among them, and the courses are taken in their order without
    // gaps. With three open and a draw of 1, the first two are chosen and the third is left for a
    // later visit.
    const courses = open.slice(0, 1 + upTo(open.length))
    const chosen = menusFor(choose(scene, menus, courses), courses)
    const together = chosen.flatMap(menu => linesOfMenu(menu, new Date().toISOString()))
    // Half of the time the later courses are held back, judged together with what the table has
    // already ordered. Otherwise the lines go out as linesOfMenu made them.
    const lines = often(0.5)
      ? heldByCourse(
          together,
          sent.flatMap(({ items }) => items),
        )
      : together
    await ask.send(house.waiter, there.table.id, seatingOf(scene, there), lines)
    // Whose dishes they are is looked up when the sight is applied, by who sits at the table then.
    // Each line is wanted separately, because each carries the id of its own menu.
    return now => {
      const whose = partyAt(now, there.table.id)?.name ?? 'nobody'
      for (const { wish, more } of wishesOf(lines)) want(now, [wish], whose, more)
    }
  },

  chooseMenu: withPhone(async (there, scene) => {
    const { ask, house } = scene
    const menus = startMenu(house.menu, Date.now())
    // On a phone all open courses are chosen at once, unlike with a waiter.
    const courses = openCourses(menus)
    const chosen = choose(scene, menus, courses)
    // The same id goes into the request and onto the portions, which ties the dishes of this menu
    // together when the cart is sent.
    const id = randomUUID()
    await ask.addMenus(there.caller, {
      device_id: there.phone,
      ids: [id],
      ...namesOf(chosen),
      total: priceSoFar(chosen),
    })
    return now => {
      // If another party sits at the table by now, or none, the menu is not counted for these
      // guests.
      if (partyAt(now, there.table.id)?.name !== there.party.name) return
      for (const { nombre, pase = 0 } of menusFor(chosen, courses).flatMap(({ subItems }) => subItems))
        want(now, [{ dish: nombre, course: pase, units: 1, at: 'unsent' }], there.party.name, {
          phone: there.phone,
          menu: id,
        })
    }
  }),

  async chooseDessert(scene) {
    const { ask, house, shown, one, often } = scene
    // Keeps the position of the line in its order, which seeLine needs further down. Lines that
    // are done and orders archived on the kitchen screen are left out.
    const waiting = shown.orders.flatMap(order =>
      order.items.flatMap((line, place) =>
        line.nombre === later && !isDone(line) && !order.kds_archivada ? { order, line, place } : [],
      ),
    )
    if (!waiting.length) return
    const { order, line, place } = one(waiting)
    const course = line.menu_pase_id ?? ''
    const composition = startDessert(house.menu, course)
    const chosen = choose(scene, composition, openCourses(composition))
    const dessert = chosenDessert(chosen)
    const seen = seeLine(order.items, place)
    if (!dessert || !seen) return
    // Is false when the coin falls for the waiter and undefined when nobody sits at the table of
    // the order; in both cases the waiter makes the choice.
    const guest =
      often(0.5) && scene.witness.parties.find(({ table, isGone }) => table === order.mesa_id && !isGone)
    if (guest) {
      // The composition holds just the dessert course, so the first name is the dessert.
      const [dish] = namesOf(chosen).dishes
      await ask.chooseDessert(house.scanned(guest.table), {
        device_id: one(guest.phones),
        order_id: order.id,
        line_id: line.id ?? '',
        dish,
      })
    } else {
      // The waiter names the dish as it was seen on the screen, together with its order. If the
      // step is not done, the moment ends without a sight.
      const plato = { ...seen, comanda_id: order.id }
      const { hecho } = await ask.take(house.waiter, [order.id], { que: 'postre', plato, postre: dessert })
      if (!hecho) return
    }
    return now => serve(now, order.id, line.parent_menu_id, dessert.nombre)
  },
}

/** It comes in its turn: not before a course of its menu that still waits. */
function serve({ portions }: Witness, order: string, menu: string | undefined, dish: string) {
  // Takes the first open dessert of this menu in this order. If there is none any more, nothing
  // changes.
  const dessert = portions.find(one => one.order === order && isOfMenu(one, menu) && one.at === 'unchosen')
  if (!dessert) return
  // A dessert of course 3 waits while a dish of course 2 is in en_espera. Once that dish is in
  // en_cocina or further, the dessert goes straight to the kitchen.
  const waits = portions.some(
    one =>
      one.order === order && isOfMenu(one, menu) && one.at === 'en_espera' && one.course < dessert.course,
  )
  // Only the dish and its state change; the portion keeps its course, its menu and whose it is.
  Object.assign(dessert, { dish, at: waits ? 'en_espera' : 'en_cocina' })
}
