/** Orders that are picked up or delivered: entered at a till, changed, called ready, paid and handed over. */
import { randomUUID } from 'node:crypto'
import { asOrdered } from '../../../../domain/orders/as-ordered.ts'
import { balanceOf } from '../../../../domain/orders/balance.ts'
import type { Rows } from '../../../../domain/rows.ts'
import { payment } from './bills.ts'
import { linesOf, someDishes } from './floor.ts'
import type { Order } from './house.ts'
import { allAsBefore, type Moment, type Moments, type Scene } from './scene.ts'
import { cancel, type Portion, type Sight, type Wish, type Witness, want } from './witness.ts'

/**
 * Cancelled portions are left out, so nothing that happens to the order later serves, bills or
 * cancels them again.
 */
const isFor = (id: string) => (portion: Portion) => portion.order === id && portion.at !== 'cancelado'

/** One for outside that is not closed yet. */
function someOrder({ shown, one, tell }: Scene, isMeant = (_: Order) => true) {
  const open = shown.orders.filter(
    order => order.tipo !== 'Mesa' && !['pagada', 'cancelada'].includes(order.estado) && isMeant(order),
  )
  const order = open.length ? one(open) : undefined
  if (order) tell(`for ${order.datos_cliente.nombre} (${order.estado})`)
  return order
}

// ---------------------------------------------------------------- where its food is

/** The customer has it, or will in a moment: nothing of it is cooked any more. */
export const handOver =
  (id: string): Sight =>
  (witness, shown) => {
    // The portions are marked as served before the order goes on the handedOver list; callBack and
    // cookMore take it off that list again.
    callReady(id)(witness, shown)
    witness.handedOver.push(id)
  }

const callReady =
  (id: string): Sight =>
  ({ portions }) => {
    // Portions the kitchen has served already are skipped, so wasAt marks just those that were
    // called ready early. Calling twice is harmless too: the second time would otherwise overwrite
    // the remembered place with 'servido'.
    for (const portion of portions.filter(isFor(id)))
      if (portion.at !== 'servido') Object.assign(portion, { at: 'servido', wasAt: portion.at })
  }

/** What was called ready is where it was. When the kitchen had served all of it, that is cooked once more. */
const callBack =
  (id: string): Sight =>
  witness => {
    const { portions } = witness
    witness.handedOver = witness.handedOver.filter(one => one !== id)
    const called = portions.filter(one => isFor(id)(one) && one.wasAt)
    for (const portion of called) Object.assign(portion, { at: portion.wasAt, wasAt: undefined })
    // With one portion at 'en_pase' and one served by the kitchen, calling ready changes the first
    // alone, and calling back returns it to 'en_pase' while the other stays served.
    if (called.length) return
    // No portion has a wasAt here, so the kitchen had served them all. Those that cookMore marked
    // as done belong to an earlier round and stay served.
    for (const portion of portions.filter(isFor(id))) if (!portion.isDone) portion.at = 'en_cocina'
  }

/**
 * A state that is missing here gives undefined, which makes someOrder pass over the order.
 */
const forwards: Partial<Record<string, string>> = {
  pendiente_pago: 'en_cocina',
  abierta: 'en_cocina',
  en_cocina: 'listo',
}
const backwards: Partial<Record<string, string>> = { listo: 'en_cocina', en_cocina: 'abierta' }

/**
 * The function next is used twice: to pick out the orders that can take this step, and to name the
 * state they go to. For an order at 'en_cocina', forwards gives 'listo', and the sight is then
 * callReady.
 */
const step =
  (next: (order: Order) => string | undefined): Moment =>
  async scene => {
    const order = someOrder(scene, one => next(one) !== undefined)
    const to = order && next(order)
    if (!order || !to) return
    const { ask, house } = scene
    // p_desde is the state the screens showed before this moment, which another moment played at
    // the same time may have changed.
    await ask.call(house.cashier, 'rpc_pasar_pedido', {
      p_comanda_id: order.id,
      p_desde: order.estado,
      p_hasta: to,
    })
    if (to === 'pagada') return handOver(order.id)
    if (to === 'listo') return callReady(order.id)
    // 'en_cocina' can be reached from both sides. Coming from 'abierta' or 'pendiente_pago' moves
    // no portion; coming back from 'listo' undoes the call.
    return order.estado === 'listo' && to === 'en_cocina' ? callBack(order.id) : allAsBefore
  }

// ---------------------------------------------------------------- entering and changing it

const dayAndHour = (minutes: number) =>
  new Date(Date.now() + minutes * 60_000).toLocaleString('sv', { timeZone: 'Europe/Madrid' }).slice(0, 16)

/** Who pays is for the service to say: a platform collects for itself. */
const billAs =
  (order: Rows['comandas']): Sight =>
  ({ portions }) => {
    for (const portion of portions.filter(isFor(order.id))) portion.bill = order.pagado ? 'paid' : 'owed'
  }

interface Saved {
  comanda: Order
}

const save = ({ ask, house }: Scene, p_pedido: object) =>
  ask.call(house.cashier, 'rpc_guardar_pedido', {
    p_pedido: { local_id: house.restaurant, ...p_pedido },
    p_clave: randomUUID(),
  }) as Promise<Saved>

/** The kitchen is told to leave out what it is least far with, and of that the last. */
function takeBack(witness: Witness, id: string, { dish, units }: Wish) {
  // The further along a portion is, the higher its index; a place not listed, such as 'en_espera',
  // gets -1 and goes first. Sorting is stable, so reversing beforehand puts the latest first among
  // equals. Of one served and two cooking portions, units 1 cancels the second of the cooking
  // ones.
  const far = ['en_cocina', 'en_pase', 'servido']
  const portions = witness.portions
    .filter(one => isFor(id)(one) && one.dish === dish)
    .toReversed()
    .sort((one, other) => far.indexOf(one.at) - far.indexOf(other.at))
  cancel(witness, portion => portions.slice(0, units).includes(portion))
}

export const counter: Moments = {
  async enterOrder(scene) {
    if (!scene.shown.tills.length) return
    const { house, one, often, upTo } = scene
    const wishes = someDishes(scene)
    // An order for later waits at 'pendiente_pago' with a pick-up time 10 to 99 minutes ahead; any
    // other goes to the kitchen at once.
    const isLater = often(0.3)
    const { comanda } = await save(scene, {
      tipo: one(['Para Llevar', 'Domicilio']),
      items: linesOf(house, wishes),
      estado: isLater ? 'pendiente_pago' : 'en_cocina',
      datos_cliente: {
        nombre: `customer ${upTo(1e8)}`,
        canal_reparto: one([null, house.platform]),
        ...(isLater && { hora_recogida: dayAndHour(10 + upTo(90)) }),
      },
    })
    return (witness, shown) => {
      // The wishes go in first, because billAs reaches only portions the witness already holds for
      // this order.
      want(witness, wishes, comanda.datos_cliente.nombre ?? '', { order: comanda.id })
      billAs(comanda)(witness, shown)
    }
  },

  /** The customer wants more, or less, or has it brought. */
  async changeOrder(scene) {
    const order = someOrder(scene)
    if (!order || !scene.shown.tills.length) return
    const { house, one, often } = scene
    const had = asOrdered(order.items)
    // At most one dish gets less, and by a single unit.
    const less = had.length && often(0.5) ? [one(had)] : []
    const isLess = (dish: string) => less.some(({ nombre }) => nombre === dish)
    // The dish that gets less is kept out of the additions, so one change never takes away and
    // adds the same dish.
    const more = often(0.5) ? someDishes(scene).filter(({ dish }) => !isLess(dish)) : []
    const items = had.flatMap(line => {
      // A missing cantidad counts as one. Three units become two, and a line with one unit comes
      // to zero and is dropped.
      const cantidad = (line.cantidad ?? 1) - Number(isLess(line.nombre))
      return cantidad ? { ...line, cantidad } : []
    })
    const { comanda } = await save(scene, {
      id: order.id,
      tipo: one([order.tipo, 'Para Llevar', 'Domicilio']),
      items: [...items, ...linesOf(house, more)],
      visto: order.items,
      estado: order.estado,
      datos_cliente: order.datos_cliente,
    })
    return (witness, shown) => {
      // What is taken back goes first, so that cookMore judges by the portions that remain. The
      // new ones come after it, since a portion still to be cooked would keep it from finding
      // everything served.
      for (const { nombre } of less) takeBack(witness, order.id, { dish: nombre, units: 1, course: 0 })
      if (more.length) cookMore(witness, order)
      want(witness, more, order.datos_cliente.nombre ?? '', { order: order.id })
      billAs(comanda)(witness, shown)
    }
  },

  async cancelOrder(scene) {
    const order = someOrder(scene)
    if (!order) return
    const { ask, house } = scene
    const cancelled = { p_comanda_id: order.id, p_pagado: order.pagado }
    await ask.call(house.cashier, 'rpc_cancelar_pedido', cancelled)
    return witness => cancel(witness, isFor(order.id))
  },

  async payOrder(scene) {
    const order = someOrder(scene, one => balanceOf(one).owed > 0)
    if (!order) return
    const { ask, house } = scene
    // The key is taken out under another name because this call expects it as p_clave; the rest of
    // the payment is passed on as it is.
    const { p_idempotency_key: p_clave, ...how } = payment(scene)
    const paid = await ask.call(house.cashier, 'rpc_cobrar_pedido', {
      p_comanda_id: order.id,
      p_importe: balanceOf(order).owed,
      p_clave,
      ...how,
    })
    return (witness, shown) => {
      billAs(paid)(witness, shown)
      // Payment alone does not stop the cooking: the portions count as handed over only when the
      // answer says the order is closed.
      if (paid.estado === 'pagada') handOver(order.id)(witness, shown)
    }
  },

  advance: step(({ estado }) => forwards[estado]),
  longPress: step(({ estado }) => backwards[estado]),
  giveToRider: step(({ estado, tipo }) =>
    estado === 'listo' && tipo === 'Domicilio' ? 'en_reparto' : undefined,
  ),
  close: step(order =>
    ['listo', 'en_reparto', 'entregado'].includes(order.estado) && !balanceOf(order).owed
      ? 'pagada'
      : undefined,
  ),
}

/** What was ready by then is done; of the rest the kitchen has work again. */
function cookMore(witness: Witness, { id, estado }: Order) {
  witness.handedOver = witness.handedOver.filter(one => one !== id)
  const portions = witness.portions.filter(isFor(id))
  const isServed = ({ at }: Portion) => at === 'servido'
  // Served portions are done for good if the order had left or nothing was still cooking.
  // Otherwise they keep their wasAt, and callBack can still return them.
  if (['en_reparto', 'entregado'].includes(estado) || portions.every(isServed))
    for (const portion of portions.filter(isServed))
      Object.assign(portion, { isDone: true, wasAt: undefined })
}

// ---------------------------------------------------------------- riders

const ride =
  (
    name: 'rpc_recoger_reparto' | 'rpc_entregar_reparto' | 'rpc_aceptar_reparto',
    sight: (id: string) => Sight,
  ): Moment =>
  async scene => {
    // Orders still at 'en_cocina' qualify as well, so a rider can accept or collect before the
    // food is ready.
    const order = someOrder(
      scene,
      ({ tipo, estado }) => tipo === 'Domicilio' && !['abierta', 'pendiente_pago'].includes(estado),
    )
    if (!order) return
    const { ask, house } = scene
    await ask.call(house.rider, name, {
      p_comanda_id: order.id,
      ...(name === 'rpc_aceptar_reparto' && { p_nombre: 'Iván' }),
    } as { p_comanda_id: string; p_nombre: string })
    return sight(order.id)
  }

export const riders: Moments = {
  accept: ride('rpc_aceptar_reparto', () => allAsBefore),
  /** He may come early: what still cooks goes on. */
  collect: ride('rpc_recoger_reparto', () => allAsBefore),
  deliver: ride('rpc_entregar_reparto', handOver),
}
