/** The diners' shared cart, put together on their phones and not sent yet: the cashier can send it for them. */
import { html, nothing } from 'lit-html'
import type { NamedDish } from '../../../domain/orders/named-dishes.ts'
import { unsentDishes } from '../../../domain/orders/still-to-come.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { dishList } from '../../shared/dining-room/named-dishes.ts'
import { icon } from '../../shared/icon.ts'
import { busyLabel, isBusy, once } from '../../shared/kit/index.ts'
import { mostrarNotificacion } from '../notice.ts'
import { ask } from '../question.ts'
import { visit } from './bill.ts'

/**
 * The key given to once is the one that the notice asks isBusy about, so its button stays closed
 * from the question until the bill has been read again.
 */
export const forceSendSharedCart = () =>
  once('sending-shared-cart', async () => {
    // The visit's read is kept together with its bill: the cashier may be at another table by the
    // time the question and the call are over.
    const { bill, read } = visit ?? {}
    const dishes = bill ? unsentDishes(bill) : []
    // The order matters: the cashier is asked only when there is a bill with unsent dishes.
    if (!bill || !dishes.length || !(await isAgreed(dishes))) return
    const { data, error } = await backendClient.rpc('rpc_enviar_carrito', {
      p_mesa_id: bill.mesa_id,
      p_sesion_id: bill.sesion_id,
    })
    // the bill tells what has become of it
    if (error?.inDoubt) mostrarNotificacion('⚠️ Sin respuesta: mira en la cuenta si ha llegado.', 'warning')
    else if (error) mostrarNotificacion(`❌ Error: ${error.message}`, 'error')
    else if (data === 'OK') mostrarNotificacion('✅ Pedido enviado a cocina con éxito.', 'success')
    else if (data === 'CARRITO_VACIO') mostrarNotificacion('Ese carrito ya está vacío: mira la cuenta.')
    else mostrarNotificacion(`⚠️ No se ha enviado. ${data}`, 'warning', 8000)
    // Runs after a failure as well. When no answer came, the order may still have arrived, and
    // only a fresh bill shows it.
    await read?.()
  })

const isAgreed = (dishes: NamedDish[]) =>
  ask(
    'Carrito Detectado',
    html`¿Enviar el carrito compartido directamente a cocina?${dishList(dishes)}`,
    'Enviar',
  )

/**
 * Uses the same unsentDishes as the sending does, so the notice goes away by itself once the bill
 * that was read has none left.
 */
export const sharedCartNotice = () =>
  visit?.bill && unsentDishes(visit.bill).length
    ? html`<div class="flex items-center gap-3 bg-warning/20 py-2 pr-2 pl-4" role="status">
        ${icon('shopping_cart')}
        <p class="flex-1 leading-tight"><b>Carrito Detectado</b><br /><small>Platos pendientes de confirmar</small></p>
        <button class="btn h-14" ?disabled=${isBusy('sending-shared-cart')} @click=${forceSendSharedCart}>
          ${busyLabel('sending-shared-cart', 'ENVIAR A COCINA', 'ENVIANDO...')}
        </button>
      </div>`
    : nothing
