/** Sends the cart of all to the kitchen. Sent twice, because no answer came or two phones were at it, it is one order. */
import { html } from 'lit-html'
import { backendClient } from '../../shared/backend/index.ts'
import { redraw } from '../../shared/draw.ts'
import { icon } from '../../shared/icon.ts'
import { isBusy, once } from '../../shared/kit/busy.ts'
import { closeDialogs, dialogBox, openLayer, stepOutOfDialog, topDialog } from '../../shared/modal.ts'
import { showToast } from '../../shared/toast.ts'
import { hearTable, refreshTable } from '../data.ts'
import { me, page } from '../state.ts'

export const isSending = () => isBusy('order')

export const arrived = '✅ ¡Pedido enviado a cocina! Ya nos estamos encargando de ello.'

/** The table's cart has reached the kitchen, from this phone or from another one that was at it too. */
let sent = false

/** News of the others' order. A phone that was left on after its visit hears the next guests' too. */
export function followOrders() {
  hearTable('order_sent', () => {
    if (!me()) return
    sent = true
    if (isSending()) return redraw()
    if (isCartOpen()) stepOutOfDialog()
    showToast(arrived, 'success', 5000)
  })
  hearTable<{ motivo: string }>('order_held', ({ motivo }) => !me() || isSending() || tellSoldOut(motivo))
}

const isCartOpen = () => topDialog()?.id === 'cart-modal'

export const soldOut = /^AGOTADO: /

export const tellSoldOut = (outcome: string) =>
  showToast(
    `Agotado en cocina: ${outcome.replace(soldOut, '')}. Elige otra cosa en su lugar.`,
    'warning',
    8000,
  )

/** Retries once without an answer: what the first call has sent is not sent twice. */
export async function askTwice<Answer extends { error: { inDoubt?: true } | null }>(
  ask: () => PromiseLike<Answer>,
) {
  const answer = await ask()
  return answer.error?.inDoubt ? ask() : answer
}

export const sendGroupOrder = () =>
  once('order', async () => {
    const seating = page.now.sesion?.id
    if (!seating) return
    sent = false
    const fromCart = isCartOpen()
    const close = openLayer(overlay)
    const { data: outcome, error } = await askTwice(() =>
      backendClient.rpc('confirmar_pedido_grupal', {
        p_mesa_id: page.table?.id as string,
        p_sesion_id: seating,
        p_device_id: page.deviceId,
      }),
    )
    // somebody may have had another wish meanwhile ("FALTA"): the cart says for whom it waits
    sent ||= outcome === 'OK'
    // whoever stays ready would send the same again
    if (error && !error.inDoubt)
      await backendClient.rpc('rpc_marcar_listo', { p_device_id: page.deviceId, p_listo: false })
    await refreshTable()
    // long enough to be read
    if (sent) await new Promise(resolve => setTimeout(resolve, 1800))
    if (sent && fromCart) closeDialogs()
    else close()
    if (sent) return
    if (error) showToast(`⚠️ ${error.inDoubt ? 'Error conectando con el servidor' : error.message}`, 'error')
    else if (soldOut.test(outcome)) tellSoldOut(outcome)
  })

const overlay = () =>
  dialogBox(
    { title: 'Pedido', look: 'modal bg-neutral text-neutral-content', id: 'group-sending-overlay' },
    html`<p class="grid justify-items-center gap-4 p-6 text-center text-2xl font-bold" role="status">
      ${
        sent
          ? html`${icon('check_circle', 'text-7xl')}¡VUESTRO PEDIDO SE HA ENVIADO A COCINA CORRECTAMENTE!`
          : html`<span class="loading loading-spinner loading-xl"></span>Enviando a cocina...`
      }
    </p>`,
  )
