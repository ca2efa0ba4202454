/** Dishes that have one name and several prices, as the sizes of a pizza do. */
import { groupBy } from '../group-by.ts'
import { sumMoney } from '../money.ts'
import type { KeptOption, OrderLine } from './order-line.ts'
import { unitPrice } from './prices.ts'
import { wishesIn } from './readers.ts'

/**
 * By which options whoever pays these lines tells them apart: those that make the difference. Other words of a note are for the
 * kitchen, and name allergies.
 */
export function optionsApart(lines: OrderLine[]): (line: OrderLine) => string[] {
  const apart = new Map<OrderLine, string[]>()
  // in a set menu the menu has the price
  for (const equal of groupBy(lines, ({ nombre, es_menu }) => (es_menu ? null : nombre)).values()) {
    if (new Set(equal.map(unitPrice)).size < 2) continue
    const chosen = new Map(equal.map(line => [line, wishesIn(line).options]))
    const costs = groupBy([...chosen.values()].flatMap(costsByGroup), ([group]) => group)
    const isTelling = (group: string) => {
      const known = costs.get(group)?.map(([, cost]) => cost) ?? []
      return new Set(known.length < chosen.size ? [...known, 0] : known).size > 1
    }
    const telling = new Set([...costs.keys()].filter(isTelling))
    for (const [line, options] of chosen)
      apart.set(
        line,
        options.filter(({ grupo }) => telling.has(grupo)).map(({ nombre }) => nombre),
      )
  }
  return line => apart.get(line) ?? []
}

const costsByGroup = (options: KeptOption[]) =>
  [...groupBy(options, ({ grupo }) => grupo)].map(
    ([group, chosen]) => [group, sumMoney(chosen.map(({ precio }) => precio))] as const,
  )
