/** The foot of the cart: who is alone sends the own dishes; several say that they are ready, and the last one sends. */
import { html, nothing } from 'lit-html'
import { backendClient } from '../../shared/backend/index.ts'
import { icon } from '../../shared/icon.ts'
import { isBusy, once } from '../../shared/kit/busy.ts'
import { showToast } from '../../shared/toast.ts'
import { onTable, refreshTable } from '../data.ts'
import { type Diner, me, page } from '../state.ts'
import { hasFinished, onlineDiners, takingPart } from './group.ts'
import { allStored, cartRows, isOwn, isStoring } from './rows.ts'
import { isSending, sendGroupOrder, sendIndividualOrder } from './send.ts'

const isReady = ({ listo }: Diner) => listo
const others = () => takingPart().filter(({ id }) => id !== page.now.yo)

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

/** On the menu: others have chosen already and wait for this diner. */
export function waitingPill(open: () => unknown) {
  const group = takingPart()
  const ready = group.filter(isReady)
  if (!cartRows().length || !ready.length || !me() || me()?.listo) return nothing
  return html`
    <button
      id="ubiquitous-group-pill"
      class="btn btn-success fixed bottom-[calc(5.75rem+env(safe-area-inset-bottom))] left-1/2 z-10 h-11 max-w-[90vw] -translate-x-1/2 rounded-full px-5 shadow-lg"
      @click=${open}
    >
      ${icon('check_circle')}<span class="truncate">${ready.map(({ nombre }) => nombre).join(', ')}</span>
      <span id="ubiquitous-ready-count" class="whitespace-nowrap">${ready.length}/${group.length} listos</span>
    </button>`
}

const toggleReady = () =>
  once('ready', async () => {
    // a line that is stored later would take the mark back
    await allStored()
    const diner = me()
    if (!diner) return
    const isLast = !diner.listo && others().length > 0 && others().every(isReady)
    const { error } = await backendClient.rpc('rpc_marcar_listo', {
      p_device_id: page.deviceId,
      p_listo: !diner.listo,
    })
    if (error) return showToast(`Error: ${error.message}`, 'error')
    await (isLast ? sendGroupOrder() : refreshTable())
  })

/**
 * When two get ready at the same moment, or the one that all have waited for falls asleep or pays, nobody was the last. Then
 * the phone of the diner with the lowest id sends, and the next one if it does not.
 */
export const followReadiness = () => onTable(takeTurn)

let turn: ReturnType<typeof setTimeout> | undefined

function takeTurn() {
  const place = isForAllToSend() ? inTurn().indexOf(page.now.yo as string) : -1
  if (place >= 0 && !turn) {
    turn = setTimeout(
      () => {
        turn = undefined
        if (isForAllToSend()) sendGroupOrder()
      },
      1000 + 3000 * place,
    )
  } else if (place < 0) {
    clearTimeout(turn)
    turn = undefined
  }
}

/** Phones that show the page now come before those that were only heard of a moment ago. */
const inTurn = () => {
  const ids = onlineDiners()
    .map(({ id }) => id)
    .sort()
  return [...ids.filter(id => page.present.has(id)), ...ids.filter(id => !page.present.has(id))]
}

/** The others have paid. Whoever has only put the phone away may still be choosing: then this diner decides. */
const isLeftAlone = () => page.now.comensales.every(diner => diner.id === page.now.yo || hasFinished(diner))

const isForAllToSend = () =>
  page.now.carrito.length > 0 &&
  me()?.listo === true &&
  (others().length ? others().every(isReady) : isLeftAlone()) &&
  !isStoring() &&
  !isSending()
