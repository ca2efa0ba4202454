/** Sends the own dishes to the kitchen, of who is alone or does not wait for the others. */
import { backendClient } from '../../shared/backend/index.ts'
import { once } from '../../shared/kit/busy.ts'
import { closeDialogs } from '../../shared/modal.ts'
import { showToast } from '../../shared/toast.ts'
import { refreshTable } from '../data.ts'
import { hasName } from '../join.ts'
import { me, page, tableNumber } from '../state.ts'
import { allStored, cartRows, isOwn } from './rows.ts'
import { arrived, askTwice, isSending, soldOut, tellSoldOut } from './send.ts'
import { offerMore } from './suggestions.ts'

const ownRows = () => cartRows().filter(isOwn)

/** The press of the button: first something more is offered, once. */
export async function sendIndividualOrder() {
  if (isSending()) return
  if (!(await hasName(`Antes de enviar el pedido, dinos tu nombre (Mesa ${tableNumber()})`))) return
  if (!ownRows().length) return showToast('No tienes ningún plato tuyo en el carrito para enviar.', 'warning')
  if (await offerMore()) await once('order', sendOwn)
}

async function sendOwn() {
  await allStored()
  const wanted = ownRows().map(({ id }) => id)
  const { data: outcome, error } = await askTwice(() =>
    backendClient.rpc('confirmar_pedido_individual', {
      p_mesa_id: page.table?.id as string,
      p_sesion_id: page.now.sesion?.id as string,
      p_comensal_id: me()?.id as string,
      p_device_id: page.deviceId,
    }),
  )
  await refreshTable()
  if (error) {
    console.error('Error enviando individual:', error.message)
    // what the table refuses it would refuse again
    return showToast(error.code === 'P0001' ? error.message : 'Error al enviar. Inténtalo de nuevo.', 'error')
  }
  if (soldOut.test(outcome)) return tellSoldOut(outcome)
  // an earlier press, of which no answer came, may have sent it
  if (outcome === 'CARRITO_VACIO' && ownRows().some(({ id }) => wanted.includes(id)))
    return showToast('No hay platos válidos en tu selección.', 'warning')
  closeDialogs()
  showToast(arrived, 'success', 5000)
}
