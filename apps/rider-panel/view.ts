/** The whole page: its head, the list or the open delivery, and what lies over them. */
import { html, nothing } from 'lit-html'
import { hourAndMinutes } from '../../domain/tickets/texts.ts'
import { serviceTime } from '../shared/clock.ts'
import { icon } from '../shared/icon.ts'
import { modal } from '../shared/modal.ts'
import { session } from '../shared/session.ts'
import { delivery, leaveOrder } from './delivery.ts'
import { list } from './list.ts'
import { hideNewOrder } from './news.ts'
import { type Step, shortCode } from './order.ts'
import { loadOrders } from './orders.ts'
import { nameDialog } from './rider-name.ts'
import { page } from './state.ts'
import { forgetStep, orderNow, refusedSteps, unsentSteps } from './steps.ts'

/**
 * Several steps may have been refused, but one dialog is shown at a time: `forgetStep` drops the
 * first and redraws, and the next one then takes its place. The name dialog comes up while no name
 * is kept or when one is asked for, and starts from the kept name, else from the session's.
 */
export const view = () => html`
  <div class="flex min-h-dvh flex-col pt-[env(safe-area-inset-top)]">
    <div class="sticky top-0 z-10">${header()} ${signal()}</div>
    ${screen()}
  </div>
  ${newOrder()} ${refusedSteps().slice(0, 1).map(refusal)}
  ${page.riderName && !page.asksForName ? nothing : nameDialog(page.riderName || session()?.nombre || '')}`

/**
 * The order of the checks matters. Without an open order it is the list, also while `start` is
 * still "loading". An open order is drawn as `orderNow` gives it, with unsent steps on top, so a
 * delivery pressed without a signal already looks delivered. Only when no such order is known do
 * the notices and the spinner follow.
 */
function screen() {
  if (page.start === 'none')
    return notice('Tu usuario no tiene ningún restaurante.', () => location.replace('/admin-panel/login'))
  if (!page.openId) return list()
  const order = orderNow(page.openId)
  if (order) return delivery(order)
  // An order opened from the list can vanish, for instance once another rider has it, and the list
  // is the way out. An order named in the page's address has no list behind it: it shows its
  // problem with a retry, or the spinner until one of the two is known.
  if (!page.askedFor) return notice('Este pedido ya no está disponible.', leaveOrder, 'Volver al inicio')
  if (page.problem) return notice(page.problem, loadOrders)
  return html`<main class="m-auto flex flex-col items-center gap-3 text-lg" role="status">
    <span class="loading loading-spinner loading-lg text-primary"></span>Cargando pedido...
  </main>`
}

const notice = (text: string, goOn: () => unknown, label = 'Reintentar') => html`
  <main class="m-auto flex max-w-md flex-col items-center gap-4 p-6 text-center">
    ${icon('warning', 'text-5xl text-warning')}
    <h1 class="text-2xl font-bold">Aviso</h1>
    <p class="text-xl wrap-break-word">${text}</p>
    <button class="btn btn-primary h-16 w-full text-xl" @click=${goOn}>${label}</button>
  </main>`

/**
 * The way back is offered under the same condition as in the popstate handler of step-back.ts. The
 * slot at the end has no bindings, so lit-html leaves alone what is put into it.
 */
const header = () => html`
  <header class="flex min-h-16 items-center gap-2 border-b border-base-300 bg-base-100 px-2">
    ${
      page.openId && !page.askedFor
        ? html`<button class="btn btn-ghost h-14 min-w-0 flex-1 justify-start px-2 text-lg" @click=${leaveOrder}>
            ${icon('arrow_back')}Todos los pedidos
          </button>`
        : html`<p class="min-w-0 flex-1 pl-2 font-display text-xl leading-tight font-bold">Central de Reparto</p>`
    }
    ${isOnline() ? html`<span class="flex items-center gap-1.5 font-semibold text-success"><span class="size-2.5 animate-pulse rounded-full bg-current motion-reduce:animate-none"></span>Online</span>` : nothing}
    <div id="zv-topbar-slot"></div>
  </header>`

/** A weak signal may give no answer for long, and no error either. */
const isOnline = () => page.isReached && serviceTime() - page.readAt < 30_000 && !unsentSteps().length

/** Whether others know what the rider sees here, and he what they have done. */
function signal() {
  // Counts orders, not steps: two steps of one order and one of another make 2. The step being
  // pressed is not among them, so the bar stays away while its answer is awaited.
  const unsent = new Set(unsentSteps().map(({ order }) => order)).size
  if (page.isReached && !unsent) return nothing
  // Zero means that nothing has been read yet, and would otherwise be shown as a time in 1970.
  const seen = page.readAt ? `Pedidos de las ${hourAndMinutes(new Date(page.readAt))}.` : ''
  return html`<p class="flex items-center gap-2 bg-error px-3 py-2 font-semibold text-error-content" role="status">
    ${icon('cloud_off')}
    <span>
      ${page.isReached ? nothing : `Sin señal. ${seen}`}
      ${unsent ? `Sin enviar todavía: ${unsent === 1 ? '1 pedido' : `${unsent} pedidos`}.` : nothing}
    </span>
  </p>`
}

/**
 * Fixed at 4.5rem, it clears the header's 4rem and moves nothing on the page. A tap anywhere on it
 * hides it.
 */
function newOrder() {
  if (!page.newOrder) return nothing
  const { code, name, address } = page.newOrder
  return html`<button
    class="fixed inset-x-3 top-[calc(4.5rem+env(safe-area-inset-top))] z-20 mx-auto max-w-lg rounded-box bg-neutral p-4 text-left text-lg text-neutral-content shadow-xl"
    role="status"
    @click=${hideNewOrder}
  >
    <b class="block text-xl">Nuevo pedido ${code}</b>
    <span class="line-clamp-2 wrap-break-word">${name}</span>
    <span class="line-clamp-2 wrap-break-word">${address}</span>
  </button>`
}

/**
 * Titles for steps that were not stored. A delivery that was stored with another amount to collect
 * has `isStored` and is headed "Pedido entregado" instead, so that the rider does not take it for
 * undone.
 */
const failures = {
  aceptar: 'Error al aceptar el pedido',
  recoger: 'Error al confirmar la recogida',
  entregar: 'Error al entregar',
}

/** A step that was pressed without a signal may have been refused long after: this stays until it is read. */
const refusal = (step: Step) =>
  modal({
    title: `${step.isStored ? 'Pedido entregado' : failures[step.what]} ${shortCode({ id: step.order })}`,
    body: html`<p class="pb-2 text-xl wrap-break-word">${step.refused}</p>`,
    actions: html`<button class="btn btn-primary h-16 w-full text-xl" @click=${() => forgetStep(step)}>Entendido</button>`,
  })
