/** How many sales a year are asked of a rep, and the prize for them. */
import { backendClient } from '../../shared/backend/index.ts'
import { publish } from '../../shared/handlers.ts'
import { amountIn, askText } from '../../shared/kit/index.ts'
import { showToast } from '../../shared/toast.ts'
import { reps } from '../reps-list.ts'
import { loadComerciales } from './data.ts'

/**
 * Asks for the yearly sales and then for the prize, sends both together and reads the reps again.
 * A missing or zero value is offered as 25 sales or 500 euros, and the prize is shown with a
 * decimal comma, 1250.5 as "1250,5".
 */
export async function openObjetivoModal(id: string) {
  const rep = reps.rows?.find(one => one.id === id)
  if (!rep) return
  const sales = await askText(
    `Objetivo de ventas anuales para ${rep.nombre}:`,
    `${rep.objetivo_anual_ventas || 25}`,
  )
  if (sales === undefined) return
  const prize = await askText(
    'Premio si cumple el objetivo (€):',
    `${rep.objetivo_anual_premio || 500}`.replace('.', ','),
  )
  // Nothing has been sent yet, so stopping here discards the first answer too.
  if (prize === undefined) return
  // Sales are whole: 12.9 is sent as 12.
  const { error } = await backendClient.rpc('superadmin_set_objetivo_anual', {
    p_comercial_id: id,
    p_ventas: Math.trunc(amountIn(sales)),
    p_premio: amountIn(prize),
  })
  if (error) return showToast(`Error: ${error.message}`, 'error')
  showToast('Objetivo actualizado ✓')
  await loadComerciales()
}
publish({ openObjetivoModal })
