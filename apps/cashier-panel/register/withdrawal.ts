/** Takes cash out of the open register, with the reason. */
import { backendClient } from '../../shared/backend/index.ts'
import { currency, formatPriceNum } from '../../shared/currency.ts'
import { restaurant } from '../../shared/dining-room/restaurant.ts'
import { amountIn, newForm, openForm, text } from '../../shared/kit/index.ts'
import { mostrarNotificacion } from '../notice.ts'
import { openByItself } from './drawer.ts'
import { cashSession } from './session.ts'

/**
 * One sentence for both fields: it appears when either is empty and when the amount is not above
 * zero.
 */
const missing = 'Introduce un importe valido y un motivo.'

/**
 * The register is picked before the form opens and kept until saving. The withdrawal is booked on
 * that one even if cashSession learns of another while the form is being filled in.
 */
export async function openRetiradaModal() {
  const { opening } = cashSession
  if (!opening) return alert('No hay ninguna caja abierta. Abre la caja primero.')
  const form = newForm('retirada', { importe: '', motivo: '' })
  const amount = () => amountIn(form.values.importe)
  const stored = await openForm(form, {
    title: 'Retirada de Caja',
    button: 'Registrar Retirada',
    fields: () => [
      text(form, 'importe', {
        label: `Importe Retirado (${currency().symbol})`,
        keyboard: 'decimal',
        placeholder: formatPriceNum(0),
        required: missing,
        // The comparison is false for zero, for negative amounts and for NaN, so all of them get
        // the message.
        check: () => (amount() > 0 ? undefined : missing),
      }),
      text(form, 'motivo', {
        label: 'Motivo',
        placeholder: 'Ej: Pago proveedor, compra urgente...',
        required: missing,
        most: 200,
      }),
    ],
    // The row takes its id from the form, so a second attempt with the same form sends the same
    // id. PostgreSQL then answers 23505, a unique violation, which counts as success: the
    // withdrawal is neither stored twice nor reported as failed.
    save: async () => {
      const answer = await backendClient.from('retiradas_caja').insert({
        id: form.id,
        local_id: restaurant.id,
        apertura_id: opening.id,
        importe: amount(),
        motivo: form.values.motivo.trim(),
      })
      // the first answer was lost on the way
      return answer.error?.code === '23505' ? { error: null } : answer
    },
  })
  // Without a stored withdrawal the drawer is not called and no success is announced.
  if (!stored) return
  openByItself()
  mostrarNotificacion('Retirada registrada correctamente.', 'success')
}
