/** What cooks do on their board, and waiters with the dishes at the pass. */
import { isForKitchen } from '../../../../domain/orders/kitchen-board.ts'
import {
  type Move,
  moveBack,
  moveOf,
  movesToEnd,
  movesToPass,
  movesToTable,
  nextHeldCourse,
  reversed,
} from '../../../../domain/orders/kitchen-steps.ts'
import { seenDishes } from '../../../../domain/orders/seen-line.ts'
import { stateOf } from '../../../../domain/orders/states.ts'
import type { Order, Shown } from './house.ts'
import { placeOf } from './paper-cook.ts'
import { type Moment, type Moments, type Scene, seenAs, someParty } from './scene.ts'
import { meant, type Witness } from './witness.ts'

/** The dishes go where they are wanted, as far as they still stand where they were seen. */
export const moved = (moves: Move[]) => (witness: Witness) => {
  // Moves of orders listed in handedOver leave the witness unchanged. In the others a portion is
  // shifted only while it still stands at `de` and is not done, so one that something else has
  // moved on meanwhile stays where it is.
  for (const { comanda_id, line, de, a } of moves)
    if (!witness.handedOver.includes(comanda_id))
      for (const portion of meant(witness, seenAs(comanda_id, line), one => one.at === de && !one.isDone))
        portion.at = a
}

/**
 * Answers undefined when no order is for the kitchen at this moment, so nothing is drawn from an
 * empty list. The moments that call it then end without a request.
 */
const onBoard = ({ shown, one }: Scene): Order | undefined => {
  const orders = shown.orders.filter(order => isForKitchen(order, Date.now()))
  return orders.length ? one(orders) : undefined
}

/**
 * One press brings a dish one step further: en_cocina becomes en_pase, en_pase becomes servido. A
 * state with no entry gives undefined, and moveOf gets that as its target.
 */
const next = { en_cocina: 'en_pase', en_pase: 'servido' } as Record<string, 'en_pase' | 'servido' | undefined>

/**
 * No moves means no request. Otherwise all of them go out as one step of the cook, with each order
 * named once even if several of its dishes move. Without `hecho` the answer is undefined, and the
 * witness keeps what it had.
 */
async function make({ ask, house }: Scene, moves: Move[]) {
  if (!moves.length) return
  const ids = [...new Set(moves.map(({ comanda_id }) => comanda_id))]
  const { hecho } = await ask.take(house.cook, ids, { que: 'mover', platos: moves })
  return hecho ? moved(moves) : undefined
}

/** One dish of an order on the board. */
function tap(how: (order: Order, seen: ReturnType<typeof seenDishes>[number]) => Move | null): Moment {
  // `how` may answer null where the dish has no such step; that becomes an empty list, for which
  // make sends nothing.
  return async scene => {
    const order = onBoard(scene)
    if (!order) return
    const step = how(order, scene.one(seenDishes(order.items)))
    return make(scene, step ? [step] : [])
  }
}

export const cooks: Moments = {
  dishOn: tap(({ id }, seen) => moveOf(id, seen, next[stateOf(seen.line)])),
  dishBack: tap(({ id }, seen) => moveBack(id, seen)),

  async finishOrder(scene) {
    const order = onBoard(scene)
    if (!order) return
    // Only the first list that holds something is sent, so one press takes one stage. With no
    // moves to the pass and two to the table, those two go out and movesToEnd waits for a later
    // press.
    const steps = [movesToPass(order), movesToTable(order), movesToEnd(order)]
    return make(scene, steps.find(moves => moves.length) ?? [])
  },

  /** The last press on this screen is taken back. */
  async undo(scene) {
    // The press and its reversal are two requests, and their sights stay apart in a list because
    // something else may happen in between. Where one of them was not done its undefined is
    // filtered out.
    const order = onBoard(scene)
    if (!order) return
    const [last] = movesToPass(order)
    if (!last) return
    const done = await make(scene, [last])
    const undone = await make(scene, reversed([last]))
    return [done, undone].filter(sight => sight !== undefined)
  },

  async startCourse(scene) {
    const order = onBoard(scene)
    // The comparison below is with undefined, not with falsy, so a course numbered 0 would still
    // count as one.
    const course = order && nextHeldCourse(order.items)
    if (!order || course === undefined) return
    const { ask, house, shown } = scene
    // The course starts for the whole seating, not just for the order that was drawn. Null is
    // ruled out first, because orders without a seating do not belong together.
    const party = shown.orders.filter(({ sesion_id }) => sesion_id !== null && sesion_id === order.sesion_id)
    // Earlier dishes of this order that are still in the kitchen or at the pass count as served
    // once a later course starts. With course 2, a line of pase 1 in en_pase gets a move to
    // servido; a line of pase 2 gives false and so falls out through the empty list. A missing
    // pase counts as 0.
    const servidos = seenDishes(order.items).flatMap(seen => {
      const isLeft = ['en_cocina', 'en_pase'].includes(stateOf(seen.line))
      return ((seen.line.pase ?? 0) < course && isLeft && moveOf(order.id, seen, 'servido')) || []
    })
    const ids = party.map(({ id }) => id)
    const { hecho } = await ask.take(house.cook, ids, { que: 'marchar', pase: course, servidos })
    return hecho ? started(ids, course, servidos) : undefined
  },
}

/** A cook who starts it has read it on the screen; of a waiter's release the kitchen has to be told. */
const started = (ids: string[], course: number, served?: Move[]) => (witness: Witness, shown: Shown) => {
  for (const portion of witness.portions)
    if (ids.includes(portion.order ?? '') && portion.course === course && portion.at === 'en_espera') {
      portion.at = 'en_cocina'
      // An empty list is truthy, so a cook's start rewrites the paper even when no earlier dish
      // was left. releaseCourse passes no list at all: there the paper stays held until a ticket
      // says otherwise.
      if (served && portion.paper) portion.paper = { place: placeOf(portion, shown), isHeld: false }
    }
  moved(served ?? [])(witness)
}

export const atThePass: Moments = {
  async carry({ ask, house, shown, often }) {
    // The coin is tossed for each dish, so an order may be carried in part, and several orders may
    // be served in one go.
    const moves = shown.orders.flatMap(order => movesToTable(order).filter(() => often(0.5)))
    if (!moves.length) return
    const ids = [...new Set(moves.map(({ comanda_id }) => comanda_id))]
    const { hecho } = await ask.take(house.waiter, ids, { que: 'mover', platos: moves })
    return hecho ? moved(moves) : undefined
  },

  async releaseCourse(scene) {
    const there = someParty(scene)
    if (!there) return
    const { ask, house, shown } = scene
    const orders = shown.orders.filter(({ sesion_id }) => sesion_id === there.table.sesion_actual_id)
    // The lines of all orders of the seating are pooled first, so the next held course is that of
    // the table and not of a single order.
    const course = nextHeldCourse(orders.flatMap(({ items }) => items))
    if (course === undefined) return
    const ids = orders.map(({ id }) => id)
    const { hecho } = await ask.take(house.waiter, ids, { que: 'marchar', pase: course })
    return hecho ? started(ids, course) : undefined
  },
}
