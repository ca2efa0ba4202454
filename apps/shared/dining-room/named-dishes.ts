/** Dishes as a question or a list names them: how each is wanted stands in small letters below its name. */
import { html, nothing } from 'lit-html'
import type { NamedDish } from '../../../domain/orders/named-dishes.ts'
import type { OrderLine } from '../../../domain/orders/order-line.ts'
import { wantedAs } from '../../../domain/orders/readers.ts'

export const smallBelow = (words: string) =>
  words ? html`<small class="block font-normal wrap-anywhere opacity-75">${words}</small>` : nothing

/** Options and note, by which people tell a dish from others of its name. */
export const wishesFor = (line: OrderLine) => smallBelow(wantedAs(line))

export const dishList = (dishes: NamedDish[]) =>
  dishes.map(
    ({ units, name, wanted, standing }) => html`<span class="mt-1 block leading-tight">
      ${units}x ${name} ${standing && `(${standing})`} ${smallBelow(wanted)}
    </span>`,
  )
