/** What changes on a bill: dishes are taken off or invited, and others are to hurry. */
import { groupBy } from '../../../../domain/group-by.ts'
import { billLines } from '../../../../domain/orders/bill-lines.ts'
import { isClosed } from '../../../../domain/orders/states.ts'
import type { SeenDish, Step } from '../../../../domain/orders/steps.ts'
import { allAsBefore, type Moments, type Scene, unitsOf } from './scene.ts'
import { cancel, type Witness } from './witness.ts'

/** A unit on somebody's bill, or a whole set menu, with the orders that hold it. */
function someUnit({ shown, one, tell }: Scene) {
  const unpaid = shown.orders.filter(order => order.tipo === 'Mesa' && !isClosed(order))
  const units = [...groupBy(unpaid, ({ mesa_id }) => mesa_id).values()]
    .flatMap(orders => billLines(orders))
    .filter(({ kind, paid }) => kind !== 'discount' && !paid)
  const unit = units.length ? one(units) : undefined
  if (!unit?.seen) return
  tell(unit.name)
  return { ids: unit.orderIds, dish: { ...unit.seen, comanda_id: unit.orderIds[0] } }
}

const portionsOf = (witness: Witness, { ids, dish }: { ids: string[]; dish: SeenDish }) =>
  ids.flatMap(id => unitsOf(witness, id, dish.line, 1))

export const changes: Moments = {
  async takeOff(scene) {
    const unit = someUnit(scene)
    if (!unit) return
    const { ask, house, often } = scene
    // at the till a set menu stands on one line, on handsets each of its dishes
    const atTill = often(0.5)
    const { hecho } = await ask.take(atTill ? house.cashier : house.waiter, unit.ids, {
      que: 'quitar',
      platos: [unit.dish],
      menus_enteros: atTill,
    })
    if (!hecho) return
    return witness => {
      const all = portionsOf(witness, unit)
      const off = atTill ? all : all.filter(({ dish }) => dish === unit.dish.line.nombre).slice(0, 1)
      cancel(witness, portion => off.includes(portion))
    }
  },

  /** It costs nothing any more, and is cooked all the same. */
  async invite(scene) {
    const unit = someUnit(scene)
    if (!unit) return
    const { ask, house } = scene
    const { hecho } = await ask.take(house.cashier, unit.ids, { que: 'invitar', plato: unit.dish })
    if (!hecho) return
    return witness => {
      for (const portion of portionsOf(witness, unit)) portion.isFree = true
    }
  },

  async hurry(scene) {
    const unit = someUnit(scene)
    if (!unit) return
    const { ask, house, often } = scene
    const step: Step = { que: 'urgente', urgente: often(0.5), ...(often(0.5) && { plato: unit.dish }) }
    await ask.take(house.waiter, unit.ids, step)
    return allAsBefore
  },
}
