/** Changes that diners make to their own lines of the cart. */
import { confirmDelete } from '../../shared/confirm.ts'
import { formatPrice } from '../../shared/currency.ts'
import { longText } from '../../shared/kit/fields.ts'
import { newForm, openForm } from '../../shared/kit/form.ts'
import { showToast } from '../../shared/toast.ts'
import type { CartRow } from '../state.ts'
import { amountOf, cartRows, changeInCart, isBenefit, isOwn, ownNote } from './rows.ts'

/**
 * Edits become a wish for a row's quantity or note, handed to changeInCart, which shows the change
 * at once and stores it afterwards. Removing a line, alone or with all the diner's others, is a
 * wish for a quantity of 0.
 */
const givesBack =
  'Vas a quitar este ítem. Si es un premio o descuento, se te devolverá a tu cuenta. ¿Continuar?'

export async function updateQty(row: CartRow, change: number) {
  const cantidad = Math.max(0, row.cantidad + change)
  // A benefit can only go away whole, and after a question: from 1, a change of +1 gives 2 and
  // returns unasked, while -1 gives 0 and asks.
  if (isBenefit(row) && (cantidad > 0 || !(await confirmDelete(givesBack, '🎁', 'Continuar')))) return
  const isStored = await changeInCart(row, { cantidad })
  // The row passed in still has its old quantity here, so its amount can be told after the line is
  // gone.
  if (isStored && row.item_data.is_cashback)
    showToast(`💰 ${formatPrice(-amountOf(row))} devueltos a tu saldo`, 'note', 2600)
}

export async function addNote(row: CartRow) {
  const form = newForm('note', { nota: '' }, { nota: ownNote(row) })
  const isWritten = await openForm(form, {
    title: `Nota especial para ${row.item_data.nombre}:`,
    size: 'small',
    quick: true,
    fields: () =>
      longText(form, 'nota', {
        label: 'Nota para cocina',
        placeholder: 'Ej: sin cebolla, poco hecho...',
        most: 240,
        ...(row.cantidad > 1 && { hint: `Vale para los ${row.cantidad}` }),
      }),
  })
  if (isWritten) changeInCart(row, { nota: form.values.nota.trim() })
}

export async function clearOwn() {
  const words = '¿Estás seguro de que quieres vaciar (solo) tus platos?'
  if (!(await confirmDelete(words, '🗑️', 'Vaciar'))) return
  // cartRows gives a new array, so rows that vanish during the loop disturb nothing. Benefits go
  // too, without their own question.
  for (const row of cartRows().filter(isOwn)) changeInCart(row, { cantidad: 0 })
}
