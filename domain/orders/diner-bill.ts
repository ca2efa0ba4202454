/**
 * The price of each dish of a table's bill for whoever pays it. Cashback, gifts and discounts go with the dishes for which they
 * are: so the shares of all guests are the bill to the cent, whoever pays first.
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
interface OwedDish {
  line: BillLine
  amount: number
  /** Its share of the table's own discount. */
  discount: number
  /** Anything else that comes off the dish's price, by the line of the bill that gives it. */
  gifts: Map<BillLine, number>
}

/**
 * The unpaid dishes, as `billLines` has them, each with its share of what lies on the bill. What does not come out even, the
 * `picked` ones bear: the others cost what they will once these are paid.
 */
export function owedDishes(
  { comandas, descuento }: Pick<TableBill, 'comandas' | 'descuento'>,
  decimals = 2,
  picked: BillLine[] = [],
): OwedDish[] {
  const open = billLines(comandas, null, decimals).filter(({ paid }) => !paid)
  const dishes = open
    .filter(({ kind }) => kind !== 'discount')
    .map(line => ({ line, amount: line.amount, discount: 0, gifts: new Map<BillLine, number>() }))
  const give = (gifts: BillLine[]) => {
    for (const gift of gifts) {
      let left = -gift.amount
      for (const circle of circlesAround(gift, dishes)) left = spread(gift, left, circle, decimals)
    }
  }
  const gifts = open.filter(({ kind }) => kind === 'discount')
  give(gifts.filter(isForDish))
  give(gifts.filter(gift => !isForDish(gift) && !isCashback(gift)))
  if (descuento) discountDishes(descuento, inTurn(dishes, picked), decimals)
  // it pays like money: for what is left
  give(gifts.filter(isCashback))
  return dishes
}

/** The picked dishes come last. */
function inTurn(dishes: OwedDish[], picked: BillLine[]) {
  const taken = new Set(dishesOf(dishes, picked))
  return [...dishes.filter(dish => !taken.has(dish)), ...taken]
}

/** Of equal units the first ones. */
function dishesOf(dishes: OwedDish[], lines: BillLine[]) {
  const missing = new Map<string, number>()
  for (const place of lines.map(placeOf)) missing.set(place, (missing.get(place) ?? 0) + 1)
  return dishes.filter(({ line }) => {
    const units = missing.get(placeOf(line)) ?? 0
    missing.set(placeOf(line), units - 1)
    return units > 0
  })
}

/** A percentage is reckoned on what the dishes cost together, an amount is shared by what each costs. */
function discountDishes(
  { texto, importe }: NonNullable<TableBill['descuento']>,
  dishes: OwedDish[],
  decimals: number,
) {
  const cost = sumMoney(dishes.map(({ amount }) => amount))
  const rate = (percentageOff(texto) ?? (cost && (importe / cost) * 100)) / 100
  let passed = 0
  let given = 0
  for (const dish of dishes) {
    passed = sumMoney([passed, dish.amount])
    dish.discount = roundMoney(roundMoney(passed * rate, decimals) - given, decimals)
    dish.amount = roundMoney(dish.amount - dish.discount, decimals)
    given = sumMoney([given, dish.discount])
  }
}

const benefitOf = ({ seen }: BillLine) => seen?.line.club_meta

const isCashback = (gift: BillLine) => benefitOf(gift)?.type === 'cashback'

/** A free menu, or a prize. */
const isForDish = (gift: BillLine) => ['free_menu', 'prize'].includes(benefitOf(gift)?.type ?? '')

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

/** A guest has chosen this very menu with the full card: its id ends with the benefit's key. */
const isMenuOf = (gift: BillLine, { seen }: BillLine) => {
  const key = benefitOf(gift)?.type === 'free_menu' && benefitOf(gift)?.clave
  return !!key && seen?.line.parent_menu_id?.endsWith(key) === true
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

// ---------------------------------------------------------------- while the bill is divided

/**
 * The bill as it is paid dish by dish: of a divided one that is what was ordered since. An amount that the table has off is in the
 * parts already, a percentage counts for every dish.
 */
export function billByDish(bill: TableBill): TableBill {
  const { comandas, descuento, division } = bill
  if (!division) return bill
  return {
    ...bill,
    comandas: comandas.filter(({ id }) => !division.comandas.includes(id)),
    descuento: descuento && percentageOff(descuento.texto) !== null ? descuento : null,
  }
}

/**
 * Whether a diner pays one of the equal parts: not who has paid before, nor who came later and pays the own dishes now. Who has none
 * may have come in order to pay.
 */
export function paysPart(
  { comandas, division }: Pick<TableBill, 'comandas' | 'division'>,
  diner: Diner & { ha_pagado: boolean },
) {
  if (!division) return false
  const { comensales, partes } = division
  if (comensales?.includes(diner.id) || partes.some(({ comensal_id }) => comensal_id === diner.id))
    return true
  if (diner.ha_pagado) return false
  const own = billLines(comandas).filter(line => line.kind !== 'discount' && isOfDiner(line, diner))
  const isDivided = ({ paid, orderIds }: BillLine) =>
    !paid && orderIds.some(id => division.comandas.includes(id))
  return !own.length || own.some(isDivided)
}

// ---------------------------------------------------------------- the own dishes, or some

/**
 * What a diner still has to pay for the own dishes. What this phone has paid of the whole bill counts for them: it may not be divided
 * any more.
 */
export function owedByDiner(bill: TableBill, diner: Diner, decimals = 2) {
  const byDish = billByDish(bill)
  const own = priceOfLines(byDish, linesOfDiner(byDish, diner, decimals), decimals)
  const inParts = bill.division ? 0 : (bill.partes_de[diner.id] ?? 0)
  return { ...own, inParts, amount: Math.max(0, roundMoney(own.amount - inParts, decimals)) }
}

/** The unpaid dishes that this diner has ordered. */
export const linesOfDiner = ({ comandas }: Pick<TableBill, 'comandas'>, diner: Diner, decimals = 2) =>
  billLines(comandas, null, decimals).filter(
    line => line.kind !== 'discount' && !line.paid && isOfDiner(line, diner),
  )

const placeOf = ({ orderIds, seen }: BillLine) => `${orderIds[0]} ${seen?.position}`

/**
 * The price of picked dishes. `lines` are they and what comes off them, `discount` is their share of the table's own discount,
 * and `amount` is charged.
 */
export function priceOfLines(bill: TableBill, picked: BillLine[], decimals = 2) {
  const taken = dishesOf(owedDishes(bill, decimals, picked), picked)
  const gifts = new Map<BillLine, number>()
  for (const dish of taken)
    for (const [gift, share] of dish.gifts) gifts.set(gift, (gifts.get(gift) ?? 0) + share)
  const sumOf = (key: 'amount' | 'discount') =>
    sumMoney(
      taken.map(dish => dish[key]),
      decimals,
    )
  return {
    amount: sumOf('amount'),
    discount: sumOf('discount'),
    lines: [
      ...taken.map(({ line }) => line),
      ...[...gifts].map(([gift, share]) => ({ ...gift, amount: -roundMoney(share, decimals) })),
    ],
  }
}
