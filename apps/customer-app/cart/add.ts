/** Puts a dish into the table's cart. */
import { type GuestChoice, isSameChoice, pricedOptions, priceWith } from '../../../domain/guest-lines.ts'
import { withFirstOptions } from '../../../domain/options.ts'
import { currency, formatPrice } from '../../shared/currency.ts'
import { idempotencyKey } from '../../shared/idempotency-key.ts'
import { showToast } from '../../shared/toast.ts'
import { loadMenu } from '../data.ts'
import { hasName } from '../join.ts'
import { groupsOf } from '../menu/offer.ts'
import { page, productOf, tableNumber } from '../state.ts'
import { cartRows, changeInCart, isBenefit, isOwn, putInCart } from './rows.ts'

/** True once the dish is in the cart. Its line is seen at once, and the diner is told of a refusal. */
export async function addToSharedCart(chosen: GuestChoice): Promise<boolean> {
  const why = `¿Cómo te llamas? (Para identificar tus platos en la Mesa ${tableNumber()})`
  // Has to come first: the new line is stored under `page.now.yo`, and the cast there takes for
  // granted that the guest is known.
  if (!(await hasName(why))) return false
  const product = productOf(chosen)
  if (!product) {
    showToast('Ese plato ya no está en la carta.', 'error')
    return false
  }
  const groups = groupsOf(product)
  // Completed before pricing and comparing, so that the price, the search for an equal row and the
  // stored line all rest on the same options.
  const choice = { ...chosen, opciones: withFirstOptions(groups, chosen.opciones) }
  const options = pricedOptions(groups, choice.opciones)
  const price = priceWith(options, product, currency().decimals)
  // Only an own row that is no benefit is added to, and only at the same price: 2 in the cart and
  // 1 more make 3 in one row, while a row at an earlier price stays apart.
  const alike = cartRows().find(
    row =>
      isOwn(row) &&
      !isBenefit(row) &&
      row.item_data.precio_unitario === price &&
      isSameChoice(row.item_data, choice),
  )
  if (alike) return changeInCart(alike, { cantidad: alike.cantidad + choice.cantidad })

  // Made here, before sending, so that the row can be found again in the cart afterwards.
  const id = idempotencyKey()
  const isThere = await putInCart(
    {
      id,
      comensal_id: page.now.yo as string,
      cantidad: choice.cantidad,
      item_data: {
        producto_id: product.id,
        nombre: product.nombre,
        precio_base: product.precio_base,
        precio_unitario: price,
        modificaciones: options,
        nota: choice.nota.trim(),
      },
    },
    choice,
  )
  // Reads back the price that the cart now holds for this row. If the row is not there, the price
  // worked out here stands in, so no change of price is announced.
  const stored = page.now.carrito.find(row => row.id === id)?.item_data.precio_unitario ?? price
  if (stored !== price) showToast(`«${product.nombre}» cuesta ahora ${formatPrice(stored)}.`, 'warning', 6000)
  // the menu has changed since it was read
  if (!isThere || stored !== price) loadMenu()
  return isThere
}
