/** The sale ticket that the waiter prints at the table after the checkout. */
import { optionsApart } from '../orders/options-apart.ts'
import type { OrderLine } from '../orders/order-line.ts'
import { isOwed, lineAmount, quantityOf, totalOf } from '../orders/prices.ts'
import { dishListOf, optionNames } from '../orders/readers.ts'
import type { TicketDesign } from '../settings.ts'
import { blank, cut, feed, line, padLine, rule, type Style, ticketDocument } from './document.ts'
import { footerLines, type Money } from './letterhead.ts'
import { amount, capitals, dateAndTime } from './texts.ts'

const center: Style = { align: 'center' }
const title: Style = { align: 'center', font: 'a', width: 2, height: 2 }

interface TableSale {
  /** The lines of the orders that were charged. */
  lines: OrderLine[]
  /** The table's number. */
  table?: string | null
  method: string
  design?: TicketDesign | null
  money: Money
}

/** Lists what was charged, so cancelled lines and those paid on their own are left out. */
export function saleTicket({ lines, table, method, design, money }: TableSale, now: Date) {
  const { name, cif, address, phone, footer } = design ?? {}
  const charged = lines.filter(isOwed)
  const apart = optionsApart(charged)
  return ticketDocument([
    line(capitals(name || 'Restaurante'), title),
    ...(cif ? [line(cif, center)] : []),
    ...(address ? [line(capitals(address), center)] : []),
    ...(phone ? [line(`TEL: ${phone}`, center)] : []),
    blank(center),
    line(`Mesa: ${table || '--'}  ${dateAndTime(now)}`, center),
    rule('-', 40),
    ...charged.flatMap(item => [
      line(
        padLine(
          `${quantityOf(item)}x ${item.nombre}`,
          amount(lineAmount(item), money.symbol, money.decimals),
        ),
      ),
      ...(dishListOf(item)?.map(dish => line(`  - ${dish.nombre}`)) ??
        [...optionNames(item), ...apart(item)].map(option => line(`  + ${option}`))),
    ]),
    rule('-', 40),
    feed(1),
    line(`TOTAL: ${amount(totalOf(charged), money.symbol, money.decimals)}`, title),
    feed(1),
    line(`Pagado con: ${method}`, center),
    blank(center),
    ...footerLines(capitals(footer || 'Gracias por su visita')),
    feed(2),
    cut(),
  ])
}
