/** What diners do with their own lines of the cart. */
import { backendClient } from '../../shared/backend/index.ts'
import { formatPrice } from '../../shared/currency.ts'
import { confirmDelete, longText, newForm, once, openForm } from '../../shared/kit/index.ts'
import { showToast } from '../../shared/toast.ts'
import { refreshTable } from '../data.ts'
import { type CartRow, page } from '../state.ts'
import { allStored, amountOf, isBenefit, setQuantity, surely } from './rows.ts'

const givesBack =
  'Vas a quitar este ítem. Si es un premio o descuento, se te devolverá a tu cuenta. ¿Continuar?'

export async function updateQty(row: CartRow, change: number) {
  const wanted = Math.max(0, row.cantidad + change)
  if (isBenefit(row) && (wanted > 0 || !(await confirmDelete(givesBack, '🎁', 'Continuar')))) return
  const isStored = await setQuantity(row, wanted)
  if (isStored && row.item_data.is_cashback)
    showToast(`💰 ${formatPrice(-amountOf(row))} devueltos a tu saldo`, 'note', 2600)
  return isStored
}

export async function addNote(row: CartRow) {
  const form = newForm('note', { nota: '' }, { nota: row.item_data.nota ?? '' })
  await openForm(form, {
    title: `Nota especial para ${row.item_data.nombre}:`,
    size: 'small',
    quick: true,
    fields: () =>
      longText(form, 'nota', {
        label: 'Nota para cocina',
        placeholder: 'Ej: sin cebolla, poco hecho...',
        most: 240,
      }),
    save: async () => {
      await allStored()
      const { error } = await backendClient.rpc('rpc_anotar_en_carrito', {
        p_device_id: page.deviceId,
        p_id: row.id,
        p_nota: form.values.nota,
      })
      await refreshTable()
      return { error }
    },
  })
}

export async function clearOwn() {
  const words = '¿Estás seguro de que quieres vaciar (solo) tus platos?'
  if (!(await confirmDelete(words, '🗑️', 'Vaciar'))) return
  await once('clear', async () => {
    await allStored()
    const error = await surely(() => backendClient.rpc('rpc_vaciar_carrito', { p_device_id: page.deviceId }))
    await refreshTable()
    if (error) showToast(error.message, 'error')
  })
}
