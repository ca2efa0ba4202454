/** What diners have put together on their phones and not sent yet: the cashier can send it for them. */
import { html, nothing } from 'lit-html'
import type { TableBill } from '../../../domain/orders/table-bill.ts'
import { orders } from '../../shared/dining-room/live.ts'
import { icon } from '../../shared/icon.ts'
import { busyLabel, isBusy, once } from '../../shared/kit/index.ts'
import { mostrarNotificacion } from '../notice.ts'
import { ask } from '../question.ts'
import { visit } from './bill.ts'

const sharedCart = (bill: TableBill | null | undefined) =>
  bill?.comandas.find(({ estado, items }) => estado === 'abierta' && items.length)

export const forceSendSharedCart = () =>
  once('sending-shared-cart', async () => {
    const cart = sharedCart(visit?.bill)
    if (!cart || !(await isAgreed())) return
    const { error, done } = await orders.change(cart.id, ({ estado }) =>
      estado === 'abierta' ? { estado: 'en_cocina' } : null,
    )
    if (error) mostrarNotificacion(`❌ Error: ${error.message}`, 'error')
    else if (done) mostrarNotificacion('✅ Pedido enviado a cocina con éxito.', 'success')
  })

const isAgreed = () =>
  ask('Carrito Detectado', '¿Enviar el carrito compartido directamente a cocina?', 'Enviar')

export const sharedCartNotice = () =>
  sharedCart(visit?.bill)
    ? html`<div class="flex items-center gap-3 bg-warning/20 py-2 pr-2 pl-4" role="status">
        ${icon('shopping_cart')}
        <p class="flex-1 leading-tight"><b>Carrito Detectado</b><br /><small>Platos pendientes de confirmar</small></p>
        <button class="btn h-14" ?disabled=${isBusy('sending-shared-cart')} @click=${forceSendSharedCart}>
          ${busyLabel('sending-shared-cart', 'ENVIAR A COCINA', 'ENVIANDO...')}
        </button>
      </div>`
    : nothing
