/** Dishes in words, for people who decide something about them: equal ones stand together, others are told apart. */
import { groupBy } from '../group-by.ts'
import type { OrderLine } from './order-line.ts'
import { quantityOf } from './prices.ts'
import { wantedAs } from './readers.ts'

export interface NamedDish {
  units: number
  name: string
  /** Its options and its note. */
  wanted: string
  /** How it stands, or whose it is. */
  standing: string
}

export const named = (line: OrderLine, standing = ''): NamedDish => ({
  units: quantityOf(line),
  name: line.nombre,
  wanted: wantedAs(line),
  standing,
})

export const together = (dishes: NamedDish[]) =>
  [...groupBy(dishes, dish => JSON.stringify({ ...dish, units: 0 })).values()].map(equal => ({
    ...equal[0],
    units: Number(equal.reduce((sum, { units }) => sum + units, 0).toFixed(3)),
  }))

/** "2x Lubina «sin sal» (en espera)" */
export const inWords = ({ units, name, wanted, standing }: NamedDish) =>
  `${units}x ${name}${wanted && ` «${wanted}»`}${standing && ` (${standing})`}`
