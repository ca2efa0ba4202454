/** How a dish is offered: for how much, with which options, and whether diners order it themselves. */
import { priceWith } from '../../../domain/guest-lines.ts'
import { asAsked, firstOptions } from '../../../domain/options.ts'
import { currency, formatPrice } from '../../shared/currency.ts'
import { type Product, page } from '../state.ts'

/** Its price is known once it has been weighed: the waiter takes the order. */
export const isWeighed = ({ precio_tipo }: Product) => precio_tipo === 'peso'

/** Diners order it from their phones, by itself. */
export const canBeOrdered = (product: Product) => product.activo && !product.solo_menus && !isWeighed(product)

/** Where one option of several has to be chosen, it is the price with the first. */
export const priceOf = (product: Product) =>
  isWeighed(product)
    ? `${formatPrice(product.precio_por_kg)}/${product.unidad_peso || 'kg'}`
    : formatPrice(priceWith(firstOptions(groupsOf(product)), product, currency().decimals))

/** The options that a dish has where none can be chosen. */
export const comesWith = (product: Product | undefined) =>
  firstOptions(product ? groupsOf(product) : [])
    .map(({ nombre }) => nombre)
    .join(', ')

export const groupsOf = ({ modificadores_ids }: Product) =>
  asAsked(modificadores_ids.flatMap(id => page.modifierGroups.find(group => group.id === id) ?? []))
