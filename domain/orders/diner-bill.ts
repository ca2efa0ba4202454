/**
 * What each dish of a table's bill costs whoever pays it. Cashback, gifts and discounts go with the dishes for which they are: so
 * the shares of all guests are the bill to the cent, whoever pays first.
 */
import { roundMoney, sumMoney } from '../money.ts'
import { type BillLine, billLines } from './bill-lines.ts'
import { percentageOff, type TableBill } from './table-bill.ts'

interface Diner {
  id: string
  nombre: string
}

/** Lines that a waiter wrote for somebody carry only the name. */
export function isOfDiner({ seen }: BillLine, { id, nombre }: Diner) {
  if (!seen) return false
  const { comensal_id, comensal_nombre = '' } = seen.line
  return comensal_id
    ? comensal_id === id
    : comensal_nombre?.trim().toLowerCase() === nombre.trim().toLowerCase()
}

/** A dish or set menu that is still to be paid. */
export interface OwedDish {
  line: BillLine
  /** What benefits and discounts leave of its price. The table's own discount is reckoned on a whole payment. */
  amount: number
  /** What comes off it, by the line of the bill that gives it. */
  gifts: Map<BillLine, number>
}

/** The unpaid dishes, as `billLines` has them, each with its share of what lies on the bill. */
export function owedDishes({ comandas }: Pick<TableBill, 'comandas'>, decimals = 2): OwedDish[] {
  const open = billLines(comandas, null, decimals).filter(({ paid }) => !paid)
  const dishes = open
    .filter(({ kind }) => kind !== 'discount')
    .map(line => ({ line, amount: line.amount, gifts: new Map<BillLine, number>() }))
  const gifts = open.filter(({ kind }) => kind === 'discount')
  for (const gift of gifts.toSorted((a, b) => turnOf(a) - turnOf(b))) {
    let left = -gift.amount
    for (const circle of circlesAround(gift, dishes)) left = spread(gift, left, circle, decimals)
  }
  return dishes
}

const benefitOf = ({ seen }: BillLine) => seen?.line.club_meta

/** Cashback pays like money: no discount is reckoned on it. */
const isCashback = (gift: BillLine) => benefitOf(gift)?.type === 'cashback'

/** A free menu is free before anything else comes off it, and cashback pays for what is left. */
const turnOf = (gift: BillLine) =>
  isCashback(gift) ? 2 : ['free_menu', 'prize'].includes(benefitOf(gift)?.type ?? '') ? 0 : 1

/** For which dishes it is, the nearest first: what these do not cost comes off the next. */
function circlesAround(gift: BillLine, dishes: OwedDish[]) {
  const own = dishes.filter(({ line }) => haveOneOwner(gift, line))
  const itself =
    dishes.find(({ line }) => isMenuOf(gift, line)) ??
    [...own, ...dishes].find(({ line }) => isWhatItGives(gift, line))
  return [
    dishes.filter(({ line }) => itself && placeOf(line) === placeOf(itself.line)),
    own.filter(({ line }) => line.orderIds.includes(gift.orderIds[0])),
    own,
    dishes,
  ]
}

const haveOneOwner = ({ seen: one }: BillLine, { seen: other }: BillLine) =>
  one?.line.comensal_id || other?.line.comensal_id
    ? one?.line.comensal_id === other?.line.comensal_id
    : (one?.line.comensal_nombre ?? '') === (other?.line.comensal_nombre ?? '')

/** A guest has chosen this very menu with the full card. */
const isMenuOf = (gift: BillLine, { seen }: BillLine) => {
  const key = benefitOf(gift)?.type === 'free_menu' && benefitOf(gift)?.clave
  return !!key && seen?.line.parent_menu_id === key
}

function isWhatItGives(gift: BillLine, { seen }: BillLine) {
  const { type, menu_id, product_id } = benefitOf(gift) ?? {}
  if (type === 'free_menu') return !!menu_id && seen?.line.menu_id === menu_id
  return type === 'prize' && !!product_id && seen?.line.producto_id === product_id
}

/** Takes an amount off these dishes, by what each of them costs. Answers what is left of it. */
function spread(gift: BillLine, amount: number, dishes: OwedDish[], decimals: number) {
  const cost = sumMoney(
    dishes.map(dish => dish.amount),
    decimals,
  )
  const off = Math.min(amount, cost)
  if (off <= 0) return amount
  let passed = 0
  let given = 0
  for (const dish of dishes) {
    passed += dish.amount
    const share = roundMoney(roundMoney((off * passed) / cost, decimals) - given, decimals)
    given += share
    dish.amount = roundMoney(dish.amount - share, decimals)
    if (share) dish.gifts.set(gift, roundMoney((dish.gifts.get(gift) ?? 0) + share, decimals))
  }
  return roundMoney(amount - off, decimals)
}

/** What this diner has ordered and nobody has paid. */
export const linesOfDiner = (bill: Pick<TableBill, 'comandas'>, diner: Diner, decimals = 2) =>
  owedDishes(bill, decimals).flatMap(({ line }) => (isOfDiner(line, diner) ? line : []))

const placeOf = ({ orderIds, seen }: BillLine) => `${orderIds[0]} ${seen?.position}`

/**
 * What picked dishes cost. `lines` are they and what comes off them, `discount` is their share of the table's own discount, and
 * `amount` is charged.
 */
export function priceOfLines(bill: TableBill, picked: BillLine[], decimals = 2) {
  const dishes = owedDishes(bill, decimals)
  const places = picked.map(placeOf)
  const taken = dishes.filter(({ line }) => {
    const place = places.indexOf(placeOf(line))
    if (place >= 0) places.splice(place, 1)
    return place >= 0
  })
  const gifts = new Map<BillLine, number>()
  for (const dish of taken)
    for (const [gift, share] of dish.gifts) gifts.set(gift, (gifts.get(gift) ?? 0) + share)
  const sum = sumMoney(
    taken.map(dish => dish.amount),
    decimals,
  )
  const discount = shareOfDiscount(bill.descuento, discounted(dishes), discounted(taken), decimals)
  return {
    amount: roundMoney(sum - discount, decimals),
    discount,
    lines: [
      ...taken.map(({ line }) => line),
      ...[...gifts].map(([gift, share]) => ({ ...gift, amount: -roundMoney(share, decimals) })),
    ],
  }
}

/** On what the table's discount is reckoned. */
const discounted = (dishes: OwedDish[]) =>
  sumMoney(
    dishes.flatMap(({ amount, gifts }) => [
      amount,
      ...[...gifts].flatMap(([gift, share]) => (isCashback(gift) ? share : [])),
    ]),
  )

/** A percentage leaves to the others what it will be on their dishes, an amount is shared by what the dishes cost. */
function shareOfDiscount(discount: TableBill['descuento'], all: number, some: number, decimals: number) {
  if (!discount || all <= 0) return 0
  const percentage = percentageOff(discount.texto)
  return roundMoney(
    percentage === null
      ? (discount.importe * some) / all
      : discount.importe - roundMoney(((all - some) * percentage) / 100, decimals),
    decimals,
  )
}
