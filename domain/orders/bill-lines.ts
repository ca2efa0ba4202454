/** The bill of a table as people read it: a line for every unit, and one for a whole set menu. */
import { roundMoney } from '../money.ts'
import { optionsApart } from './options-apart.ts'
import type { OrderLine } from './order-line.ts'
import { lineAmount, quantityOf, unitPrice } from './prices.ts'
import { dishListOf } from './readers.ts'
import type { SeenLine } from './seen-line.ts'
import { stateOf } from './states.ts'
import type { BilledOrder, TableBill } from './table-bill.ts'

export interface BillLine {
  /** Discounts are neither picked nor deleted. */
  kind: 'dish' | 'menu' | 'discount'
  name: string
  /** By which it is told from dishes of its name that cost something else. */
  options: string[]
  /** The dishes of a set menu. */
  dishes: string[]
  /** 1, but for what is sold by a fraction. */
  units: number
  amount: number
  /** Paid on its own, and how. */
  paid: boolean
  method: string | null
  urgent: boolean
  /** The orders that hold it; a set menu may be in several. None for the table's own discount. */
  orderIds: string[]
  /** The line of the first of these orders for which it stands; of a set menu its first dish. */
  seen: SeenLine | null
}

type Sent = Pick<BilledOrder, 'id' | 'items'>

/** The lines of a table's unpaid orders, in the order in which they were sent, and the table's own discount. */
export function billLines(orders: Sent[], discount: TableBill['descuento'] = null, decimals = 2) {
  const lines: BillLine[] = []
  const menus = new Map<string, BillLine>()
  const apart = optionsApart(orders.flatMap(({ items }) => items.filter(line => !isCancelled(line))))
  for (const order of orders) {
    const loose = new Set<number>()
    for (const [position, line] of order.items.entries()) {
      if (isCancelled(line) || loose.has(position)) continue
      const bill = { order, line, position, decimals, options: apart(line) }
      const menu = line.es_menu && line.menu_nombre ? line.parent_menu_id : undefined
      const begun = menu && menus.get(menu)
      if (begun) addDish(begun, bill)
      else if (menu) {
        const whole = menuLine(bill)
        menus.set(menu, whole)
        lines.push(whole)
      } else if (isLooseMenu(line)) {
        const dishes = placesOfLooseDishes(order.items, position)
        for (const place of dishes) loose.add(place)
        if (unitPrice(line))
          lines.push(
            menuLine(
              bill,
              dishes.map(place => order.items[place].nombre),
            ),
          )
      } else lines.push(...unitLines(bill))
    }
  }
  if (discount) lines.push(tableDiscount(discount))
  return lines
}

interface Placed {
  order: Sent
  line: OrderLine
  position: number
  decimals: number
  options: string[]
}

const isCancelled = (line: OrderLine) => stateOf(line) === 'cancelado' || line._cancelled === true

/** The units paid or deleted at one time: a single one, but a fraction is not cut up. */
export const unitOf = (line: OrderLine) => (Number.isInteger(quantityOf(line)) ? 1 : quantityOf(line))

function unitLines({ order, line, position, decimals, options }: Placed): BillLine[] {
  const units = unitOf(line)
  const isDiscount = line.es_descuento === true || unitPrice(line) < 0
  const unit: BillLine = {
    kind: isDiscount ? 'discount' : 'dish',
    name: line.nombre,
    options,
    dishes: (dishListOf(line) ?? []).map(dish => dish.nombre),
    units,
    amount: lineAmount({ ...line, cantidad: units }, decimals),
    paid: !!line.pagado_el,
    method: line.metodo_pago_item ?? null,
    urgent: line.urgente === true,
    orderIds: [order.id],
    seen: { position, line },
  }
  return Array.from({ length: quantityOf(line) / units }, () => unit)
}

const menuLine = (placed: Placed, more: string[] = []): BillLine => ({
  ...unitLines(placed)[0],
  kind: 'menu',
  name: placed.line.menu_nombre as string,
  dishes: [placed.line.nombre, ...more],
})

/** A set menu is paid when all its dishes are. Until then it costs what is still to be paid of it. */
function addDish(menu: BillLine, { order, line, decimals }: Placed) {
  const paid = !!line.pagado_el
  if (menu.paid && !paid) Object.assign(menu, { paid, amount: 0 })
  if (menu.paid === paid) menu.amount = roundMoney(menu.amount + lineAmount(line, decimals), decimals)
  menu.dishes.push(line.nombre)
  menu.urgent ||= line.urgente === true
  if (!menu.orderIds.includes(order.id)) menu.orderIds.push(order.id)
}

const tableDiscount = ({ texto, importe }: NonNullable<TableBill['descuento']>): BillLine => ({
  kind: 'discount',
  name: `Premio: ${texto}`,
  options: [],
  dishes: [],
  units: 1,
  amount: -importe,
  paid: false,
  method: null,
  urgent: false,
  orderIds: [],
  seen: null,
})

// ---------------------------------------------------------------- set menus whose dishes carry no common id

const isLooseMenu = (line: OrderLine) => !!line.es_menu && !!line.menu_nombre && !line.parent_menu_id

/** The first dish carries the price; those without one that follow it belong to it. */
export function placesOfLooseDishes(items: OrderLine[], first: number) {
  const places: number[] = []
  if (!isLooseMenu(items[first])) return places
  for (let place = first + 1; place < items.length; place++) {
    const line = items[place]
    if (!isLooseMenu(line) || line.menu_nombre !== items[first].menu_nombre || unitPrice(line)) break
    if (!isCancelled(line)) places.push(place)
  }
  return places
}

// ---------------------------------------------------------------- paying some of them

interface LineToPay {
  comanda_id: string
  position: number
  line: OrderLine
  unidades: number
  /** Of cashback and discounts: as much as comes off with this payment. */
  importe?: number
}

/** Picked lines as `rpc_cobrar_lineas` takes them. */
export function linesToPay(picked: BillLine[]) {
  const entries = new Map<string, LineToPay>()
  for (const { kind, seen, orderIds, units, amount } of picked) {
    if (!seen) continue
    const key = `${orderIds[0]} ${seen.position}`
    const entry = entries.get(key)
    if (entry) {
      entry.unidades += units
      if (entry.importe) entry.importe -= amount
    } else
      entries.set(key, {
        comanda_id: orderIds[0],
        position: seen.position,
        line: seen.line,
        unidades: units,
        ...(kind === 'discount' && { importe: -amount }),
      })
  }
  return [...entries.values()]
}

/**
 * The picked units, as the bill has them by now: others may have changed a dish or its price, paid a unit or deleted it. Units
 * that are still as they were come first.
 */
export function pickedNow(picked: ReturnType<typeof linesToPay>, orders: Sent[], decimals = 2): BillLine[] {
  const open = billLines(orders, null, decimals).filter(({ kind, paid }) => kind !== 'discount' && !paid)
  return picked.flatMap(({ comanda_id, position, line, unidades }) => {
    const isIt = ({ seen, orderIds }: BillLine) =>
      line.parent_menu_id
        ? seen?.line.parent_menu_id === line.parent_menu_id
        : orderIds[0] === comanda_id &&
          seen?.line.nombre === line.nombre &&
          seen.line.creado_el === line.creado_el
    const isChanged = ({ seen }: BillLine) =>
      Number(!seen || seen.line.notas !== line.notas || unitPrice(seen.line) !== unitPrice(line))
    const distance = ({ seen }: BillLine) => Math.abs((seen?.position ?? 0) - position)
    const nearestFirst = (a: BillLine, b: BillLine) =>
      isChanged(a) - isChanged(b) || distance(a) - distance(b)
    const found: BillLine[] = []
    let missing = unidades
    for (const unit of open.filter(isIt).sort(nearestFirst)) {
      if (missing <= 0) break
      found.push(unit)
      open.splice(open.indexOf(unit), 1)
      missing -= unit.units
    }
    return found
  })
}
