/** Sets what the service has stored against what was seen. */
import { groupBy } from '../../../../domain/group-by.ts'
import { roundMoney } from '../../../../domain/money.ts'
import { hasCome, isForKitchen } from '../../../../domain/orders/kitchen-board.ts'
import type { OrderLine } from '../../../../domain/orders/order-line.ts'
import { isDish } from '../../../../domain/orders/readers.ts'
import type { Order, Shown } from './house.ts'
import { misled } from './paper-cook.ts'
import { clearAfter } from './tills.ts'
import { isLikewiseOf, type Place, type Portion, partyAt, type Sight, type Witness } from './witness.ts'

/** What happened at once has to look as if one thing had come after the other, in whichever order. */
export function retell(before: Witness, sights: Sight[], shown: Shown) {
  // Every order of the sights is tried on its own copy, because a sight changes the witness. Names
  // are told after all sights, when it is known who sits where, and the comparison comes last,
  // since it needs those names.
  const stories = ordersOf(sights).map(story => {
    const witness = structuredClone(before)
    for (const sight of story) sight(witness, shown)
    tellNames(witness, shown)
    clearAfter(witness, shown)
    return { witness, wrong: differences(witness, shown) }
  })
  // The first order that explains everything wins. If none does, the first one is given back with
  // its list of what is wrong. There is always one, as even no sights at all make one empty story.
  return stories.find(({ wrong }) => !wrong.length) ?? stories[0]
}

/**
 * All orders of the things: each one goes first in turn, followed by every order of the rest. Two
 * things give 2, three give 6 and five give 120, so few should happen at once.
 */
function ordersOf<Thing>(things: Thing[]): Thing[][] {
  if (things.length < 2) return [things]
  return things.flatMap((first, place) => ordersOf(things.toSpliced(place, 1)).map(rest => [first, ...rest]))
}

/** Whose a new seating is, and which order has brought which portions to the kitchen. */
function tellNames(witness: Witness, { tables, orders }: Shown) {
  // A seating that already has a name keeps it. One that is new, or was nobody's so far, goes to
  // the party now at that table.
  for (const { id, sesion_actual_id: seating } of tables)
    if (seating && (witness.seatings[seating] ?? 'nobody') === 'nobody')
      witness.seatings[seating] = partyAt(witness, id)?.name ?? 'nobody'
  const known = new Map(witness.portions.map(({ order, whose }) => [order, whose]))
  // guests may have moved and gone within one moment
  for (const { id, sesion_id, mesa_id } of orders)
    if (sesion_id)
      witness.seatings[sesion_id] ??= known.get(id) ?? partyAt(witness, mesa_id)?.name ?? 'nobody'
  // By now every seating has a name, which portionsOf() needs to say whose the dishes are. Orders
  // that some portion already names are left out.
  for (const order of orders.filter(({ id }) => !known.has(id)))
    for (const { dish, whose, menu, at } of portionsOf(order, witness)) {
      // A portion can be matched while it has no order yet. Of two equal portions the first gets
      // the order's id, and the second is then the one left for the next unit.
      const sent = witness.portions.filter(
        one =>
          one.order === undefined &&
          one.at !== 'unsent' &&
          one.dish === dish &&
          one.whose === whose &&
          isLikewiseOf(one, menu),
      )
      // One that is at the same stage fits best. If there is none, any will do, and differences()
      // reports the stage that does not agree.
      const portion = sent.find(one => one.at === at) ?? sent[0]
      if (portion) portion.order = order.id
    }
}

// ---------------------------------------------------------------- what is stored

const placeOf = ({ nombre, estado_item = 'en_cocina' }: OrderLine): Place =>
  estado_item === 'cancelado'
    ? 'cancelado'
    : estado_item === 'listo' || estado_item === 'entregado'
      ? 'servido'
      : nombre === 'Para más tarde'
        ? 'unchosen'
        : estado_item

/** What the service would have cooked, served or charged; nothing of what is over. */
function portionsOf(order: Order, { seatings }: Witness): Portion[] {
  // At a table the seating tells whose the order is, elsewhere the customer's name does.
  const whose =
    (order.tipo === 'Mesa' ? seatings[order.sesion_id ?? ''] : order.datos_cliente.nombre) ?? 'nobody'
  // its lines stand in the first order of the table too
  if (order.datos_cliente.consolidada_en_master) return []
  return order.items.flatMap(line => {
    const at = placeOf(line)
    // Cancelled comes before paid: a paid order that was cancelled counts as given back. A line
    // can be paid on its own while its order is not.
    const bill =
      order.estado === 'cancelada' ? 'given back' : order.pagado || line.pagado_el ? 'paid' : 'owed'
    if (!isDish(line)) return []
    const isFree = line.es_regalo === true
    const portion = {
      dish: line.nombre,
      course: line.pase ?? 0,
      whose,
      menu: line.parent_menu_id,
      order: order.id,
      at,
      bill,
      isFree,
    } as const
    // A line of three units becomes three entries, all the same object, so a caller must not
    // change one of them. A line without a quantity counts as one.
    return Array<Portion>(line.cantidad ?? 1)
      .fill(portion)
      .filter(isOpen)
  })
}

/** Nobody has to think of it any more. */
const isOpen = ({ at, bill }: Portion) => at !== 'cancelado' && (at !== 'servido' || bill !== 'given back')

/**
 * A set menu in the cart counts as its dishes, anything else as itself.
 */
const dishesIn = ({ nombre, subItems }: OrderLine) => subItems?.map(dish => dish.nombre) ?? [nombre]

/**
 * A set menu of three dishes with a quantity of 2 gives six portions. Lines of seatings that
 * belong to nobody are left out, since no witness could have seen them.
 */
const inCart = ({ cart }: Shown, { seatings }: Witness): Portion[] =>
  cart
    .filter(({ sesion_id }) => (seatings[sesion_id] ?? 'nobody') !== 'nobody')
    .flatMap(({ sesion_id, item_data, cantidad }) =>
      dishesIn(item_data as OrderLine).flatMap(dish =>
        Array<Portion>(cantidad).fill({
          dish,
          course: 1,
          whose: seatings[sesion_id],
          at: 'unsent',
          bill: 'owed',
        }),
      ),
    )

// ---------------------------------------------------------------- what is wrong

/** "2x Arroz en_cocina, owed by guests 4, who have left (order ab12)" */
function inWords(portions: Portion[], { parties }: Witness) {
  const gone = parties.flatMap(({ name, isGone }) => (isGone ? name : []))
  const wordsOf = ({ whose, dish, at, bill, order, isFree }: Portion) =>
    `${isFree ? 'free ' : ''}${dish} ${at}, ${bill} by ${whose}${gone.includes(whose) ? ', who have left' : ''}${order ? ` (order ${order.slice(-4)})` : ''}`
  // Equal portions become one text with their number in front. The texts are what is compared, so
  // every detail in them has to agree, the order's last four characters included.
  return [...groupBy(portions, wordsOf)].map(([words, same]) => `${same.length}x ${words}`)
}

/**
 * If two were seen and three are stored, both texts differ and both are reported, once from each
 * side. An empty list means that the books agree.
 */
function differences(witness: Witness, shown: Shown) {
  const portions = shown.orders.flatMap(order => portionsOf(order, witness))
  const stored = inWords([...portions, ...inCart(shown, witness)], witness)
  const seen = inWords(witness.portions.filter(isOpen), witness)
  return [
    ...seen.filter(words => !stored.includes(words)).map(words => `not stored: ${words}`),
    ...stored.filter(words => !seen.includes(words)).map(words => `nobody saw: ${words}`),
    ...(shown.spent === roundMoney(witness.spent)
      ? []
      : [`the member has used ${shown.spent} €, and not ${witness.spent} €`]),
    ...forgotten(witness, shown),
    ...offTheBoard(shown),
    ...misled(witness, shown),
  ]
}

/** A held course waits for its guests until others sit down there. */
const forgotten = ({ portions }: Witness, { orders, held }: Shown) =>
  Object.entries(held ?? {}).flatMap(([seating, known]) => {
    // Compares the number the guests' screens show with the held portions that the witness has in
    // the orders of that seating. A portion without an order is not counted.
    const theirs = orders.filter(({ sesion_id }) => sesion_id === seating)
    const isHeld = ({ order, at }: Portion) => at === 'en_espera' && theirs.some(({ id }) => id === order)
    const waiting = portions.filter(isHeld).length
    return known === waiting
      ? []
      : [`${waiting} dishes are held for guests whose screens show ${known} (seating ${seating.slice(-4)})`]
  })

/**
 * Finds orders that have come and still have something to cook or serve, yet which the board would
 * not show at this moment.
 */
const offTheBoard = ({ orders }: Shown) =>
  orders
    .filter(order => order.items.some(isToBeServed) && hasCome(order) && !isForKitchen(order, Date.now()))
    .map(({ id }) => `not on the kitchen's board: order ${id.slice(-4)}`)

/**
 * A dessert not yet chosen does not count, nor does what is served or cancelled. A line without a
 * state counts, as placeOf() takes it to be in the kitchen.
 */
const isToBeServed = (line: OrderLine) => ['en_espera', 'en_cocina', 'en_pase'].includes(placeOf(line))
