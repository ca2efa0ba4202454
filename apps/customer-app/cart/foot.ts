/** The foot of the cart: who is alone sends the own dishes; several say that they are ready, and the last one sends. */
import { html, nothing } from 'lit-html'
import { backendClient } from '../../shared/backend/index.ts'
import { icon } from '../../shared/icon.ts'
import { isBusy, once } from '../../shared/kit/busy.ts'
import { showToast } from '../../shared/toast.ts'
import { refreshTable } from '../data.ts'
import { type Diner, me, page } from '../state.ts'
import { takingPart } from './group.ts'
import { isReady, others } from './ready.ts'
import { allStored, cartRows, isOwn } from './rows.ts'
import { isSending, sendGroupOrder } from './send.ts'
import { sendIndividualOrder } from './send-own.ts'

/**
 * Chooses what stands below the cart: nothing for an empty cart, a notice while the table is
 * closed for orders, a send button for a diner with nobody else taking part, and a ready button
 * for a group. The ready button waits for this phone's changes to be stored, then flips the
 * diner's mark at the table; whoever completes the group also sends the order. Both buttons are
 * disabled while an order is being sent.
 */
export function sendControls() {
  if (!cartRows().length) return nothing
  if (page.now.cerrado)
    return html`<p class="mt-2 rounded-box bg-info/15 px-4 py-3" role="status">
      Ahora mismo no se puede pedir desde el móvil. Pregunta al camarero.
    </p>`
  const diner = me()
  return diner && others().length ? readyButton(diner) : sendButton()
}

function sendButton() {
  // Cashback is no dish: own lines of 2 and 1 beside a cashback line give 3, and cashback alone
  // gives no button.
  const units = cartRows()
    .filter(row => isOwn(row) && !row.item_data.is_cashback)
    .reduce((sum, { cantidad }) => sum + cantidad, 0)
  // the dishes of others are theirs to send
  if (!units) return nothing
  return html`
    <button id="send-order-btn" class="btn btn-warning btn-lg mt-2 w-full text-base" ?disabled=${isSending()} @click=${sendIndividualOrder}>
      ${
        isSending()
          ? html`<span class="loading loading-spinner"></span>Enviando...`
          : html`${icon('rocket_launch')}Confirmar Pedido (${units} platos)`
      }
    </button>`
}

// ---------------------------------------------------------------- together

function readyButton(diner: Diner) {
  // Only others are in here, never this diner, so an empty list means that this diner's press is
  // the one that sends.
  const missing = others().filter(other => !other.listo)
  const { label, below = '', look = '' } = words(diner, missing)
  const busy = isBusy('ready') || isSending()
  return html`
    <div id="group-readiness-box" class="mt-2 grid gap-2">
      ${
        missing.length
          ? html`<p id="missing-ready-people" class="line-clamp-2 text-center wrap-anywhere">Falta: ${missing.map(({ nombre }) => nombre || 'Alguien').join(', ')}</p>`
          : nothing
      }
      <button
        id="toggle-ready-btn"
        class="btn btn-lg h-auto min-h-14 w-full text-base flex-col gap-0 py-2 ${look}"
        aria-pressed=${diner.listo}
        ?disabled=${busy}
        @click=${toggleReady}
      >
        <span>${busy ? html`<span class="loading loading-spinner loading-sm"></span> ` : nothing}${label}</span>
        ${below ? html`<span class="text-sm font-normal">${below}</span>` : nothing}
      </button>
    </div>`
}

/**
 * The order of the checks decides: sending outranks the marks, and the last return is left for a
 * diner who is not ready while all others are. With three taking part, this diner and one more
 * ready, the small line reads (2 de 3 listos).
 */
function words(diner: Diner, missing: Diner[]) {
  const group = takingPart()
  if (isSending()) return { label: 'Enviando a cocina...' }
  if (diner.listo && missing.length)
    return {
      label: 'Esperando a compañeros...',
      below: `(${group.filter(isReady).length} de ${group.length} listos)`,
      look: 'btn-success',
    }
  if (diner.listo) return { label: '¡Listo! Esperando a los demás', look: 'btn-success' }
  if (missing.length) return { label: '¡Listo! Esperando a los demás', look: 'btn-outline btn-primary' }
  return { label: 'Enviar Pedido a Cocina', below: 'Todos los demás están listos', look: 'btn-primary' }
}

const toggleReady = () =>
  once('ready', async () => {
    // a line that is stored later would take the mark back
    await allStored()
    // Read after the wait, not taken from the drawn button, because the table may have been
    // refreshed meanwhile.
    const diner = me()
    if (!diner) return
    // Worked out before the mark is flipped, so listo is still the old value: taking the mark back
    // never sends. The length is checked because every() is true for an empty list.
    const isLast = !diner.listo && others().length > 0 && others().every(isReady)
    const { error } = await backendClient.rpc('rpc_marcar_listo', {
      p_device_id: page.deviceId,
      p_listo: !diner.listo,
    })
    if (error) return showToast(`Error: ${error.message}`, 'error')
    // A failed mark has returned above, so the order is sent only once the table knows that its
    // last diner is ready.
    await (isLast ? sendGroupOrder() : refreshTable())
  })
