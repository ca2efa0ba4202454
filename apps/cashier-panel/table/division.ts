/**
 * A bill in equal parts, one for each guest. The database keeps the division, so the parts can be charged one after
 * another at any till, with other tables in between.
 */
import { html, nothing } from 'lit-html'
import { ref } from 'lit-html/directives/ref.js'
import type { TableBill } from '../../../domain/orders/table-bill.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { formatPrice } from '../../shared/currency.ts'
import { redraw } from '../../shared/draw.ts'
import { icon } from '../../shared/icon.ts'
import { busyLabel, isBusy, less, more, once } from '../../shared/kit/index.ts'
import { mostrarNotificacion } from '../notice.ts'
import { onBill, visit } from './bill.ts'
import { clearPicks } from './picks.ts'

/**
 * Makes and undoes the division of the open bill through one database call, and draws both the
 * stepper for the number of guests and the row of parts that results. The object below holds only
 * what this screen has chosen; amounts and states are read from the bill's division. Once divide
 * has read the bill again, activePart works out from it which part is charged next, so a choice
 * that no longer fits corrects itself.
 */
const choice = {
  /** Into how many parts the bill would be divided. */
  guests: 2,
  /** The part that the cashier has tapped; the first that is still to be paid, when it is not among these. */
  part: 0,
}

/** A table comes with the number of its diners. */
export function proposeDivision(diners: number) {
  // Keeps the proposal within the limits that setGuests also keeps: a table with 1 diner starts at
  // 2, one with 120 at 99.
  choice.guests = Math.min(99, Math.max(2, diners))
  choice.part = 0
}

/** The part that is charged next. */
export function activePart({ division }: TableBill) {
  if (!division) return null
  // A place left over from a division with more parts may lie past the end; the optional access
  // makes it count as not pending.
  const isPending = (place: number) => division.partes[place]?.estado === 'pendiente'
  // With parts paid, pending, pending and choice.part at 0, findIndex gives 1, and the result
  // names part 2 of 3: places count from 0, the returned part from 1. With nothing pending it
  // gives -1, which becomes null.
  const place = isPending(choice.part) ? choice.part : division.partes.findIndex((_, i) => isPending(i))
  return place < 0
    ? null
    : {
        division: division.id,
        part: place + 1,
        of: division.partes.length,
        amount: division.partes[place].importe,
      }
}

onBill((_, bill, isFirst) => {
  const next = activePart(bill)
  // A division whose parts are all paid is passed over as well, because activePart then gives
  // null.
  if (isFirst && next)
    mostrarNotificacion(`🔁 División guardada restaurada — siguiente: ${formatPrice(next.amount)}`)
})

// ---------------------------------------------------------------- handlers

function setGuests(guests: number) {
  // Refuses instead of clamping: a step up from 99 leaves the count alone and draws nothing.
  if (guests < 2 || guests > 99) return
  choice.guests = guests
  redraw()
}

export const sgIncrementInline = () => setGuests(choice.guests + 1)
export const sgDecrementInline = () => setGuests(choice.guests - 1)

/**
 * Reads the count from choice because a click handler is passed the event, which must not arrive
 * as the number of guests.
 */
export const confirmSplitInline = () => splitEqually(choice.guests)

export async function splitEqually(guests: number) {
  if (!visit?.bill) return mostrarNotificacion('⚠️ Selecciona una mesa primero.', 'error')
  // The negated comparison turns NaN away too, which guests < 2 would let through.
  if (!(guests >= 2)) return
  const bill = await divide(guests)
  // Without a division in the answer the tapped part and the picked lines stay as they were;
  // divide has already shown the message if there was an error.
  if (!bill?.division) return
  choice.part = 0
  clearPicks()
  const [{ importe }] = bill.division.partes
  mostrarNotificacion(`💰 División para ${guests}: ${formatPrice(importe)}/persona`)
}

export async function clearSplitSelection() {
  // Null in place of a number of parts asks for the division to be removed.
  if (await divide(null)) mostrarNotificacion('❌ División de cuenta cancelada')
}

/**
 * Both making and undoing run under the key 'dividing', the one that disables DIVIDIR and QUITAR
 * while a call is under way.
 */
const divide = (parts: number | null) =>
  once('dividing', async () => {
    // Taken before the wait, since visit may belong to another table when the call returns; read
    // then still belongs to the visit that asked.
    const { bill, read } = visit ?? {}
    if (!bill?.sesion_id) return
    const { data, error } = await backendClient.rpc('rpc_dividir_cuenta', {
      p_mesa_id: bill.mesa_id,
      p_sesion_id: bill.sesion_id,
      p_partes: parts,
    })
    if (error) mostrarNotificacion(`❌ ${error.message || 'No se pudo conectar'}`, 'error')
    // Runs after an error as well, so the panel shows what the database holds now, and before the
    // answer goes back to splitEqually.
    await read?.()
    return data
  })

export function selectSplitTag(place: number) {
  // This check is what stops a tap on a paid part: its button carries only aria-disabled, which
  // still lets clicks through. Places out of range are ignored too.
  if (visit?.bill?.division?.partes[place]?.estado !== 'pendiente') return
  choice.part = place
  redraw()
}

// ---------------------------------------------------------------- what stands in the panel

export const dividing = (isClosed: boolean) => html`
  ${less({ words: 'Una persona menos', take: sgDecrementInline, closed: choice.guests <= 2, look: 'size-12' })}
  <output class="money w-8 text-center text-2xl" aria-label="Personas">${choice.guests}</output>
  ${more({ words: 'Una persona más', take: sgIncrementInline, closed: choice.guests >= 99, look: 'size-12' })}
  <button class="btn h-14 flex-1" ?disabled=${isClosed || isBusy('dividing')} @click=${confirmSplitInline}>
    ${icon('call_split')} ${busyLabel('dividing', 'DIVIDIR', 'DIVIDIENDO...')}
  </button>`

/** Of many parts only some fit beside each other. */
const bringIntoView = (part?: Element) =>
  requestAnimationFrame(() => part?.scrollIntoView({ inline: 'center', block: 'nearest' }))

/** `leave` goes back to the floor: the division stays. */
export function parts(bill: TableBill, leave: () => void) {
  // Null once no part is pending: then no part is highlighted and the button to another table
  // disappears.
  const active = activePart(bill)
  return html`
    <ul class="flex min-w-0 flex-1 gap-2 overflow-x-auto py-1" aria-label="Partes de la cuenta">
      ${bill.division?.partes.map(({ importe, estado }, place) => {
        const isPaid = estado === 'pagada'
        const isActive = place + 1 === active?.part
        const look = isPaid ? 'btn-soft btn-success' : isActive ? 'btn-primary' : 'bg-base-100'
        return html`<li>
          <button
            class="btn h-14 flex-col gap-0 px-3 ${look}"
            aria-pressed=${isActive}
            aria-disabled=${isPaid}
            ${isActive ? ref(bringIntoView) : nothing}
            @click=${() => selectSplitTag(place)}
          >
            <small class="text-xs font-normal">${isPaid ? 'PAGADO' : `${place + 1}/${bill.division?.partes.length}`}</small>
            <span class="money">${formatPrice(importe)}</span>
          </button>
        </li>`
      })}
      ${
        active
          ? html`<li>
              <button class="btn h-14 px-3" title="Ir a otra mesa sin perder la división" @click=${leave}>Otra mesa</button>
            </li>`
          : nothing
      }
    </ul>
    <button class="btn h-14 px-3" title="Deshacer división" ?disabled=${isBusy('dividing')} @click=${clearSplitSelection}>
      QUITAR
    </button>`
}
