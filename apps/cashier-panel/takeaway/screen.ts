/** The screen for a whole call: who it is, what it shall be, and what becomes of it. */
import { html, nothing } from 'lit-html'
import { icon, iconButton } from '../../shared/icon.ts'
import { dialogBox } from '../../shared/kit/index.ts'
import { codeOf } from '../boards/life.ts'
import { catalogue } from '../quick-add/catalogue.ts'
import { backToMenu, ofOrder, orderBar, sides } from '../quick-add/turns.ts'
import { customerColumn } from './customer-column.ts'
import { type Entry, isBegun, labelOf, linesOf, type OrderType } from './entry.ts'
import { orderColumn } from './order-column.ts'
import { tawPrintProforma } from './pro-forma.ts'

/**
 * What the screen can't decide from one entry alone. open.ts keeps which entry is shown and hands
 * in these callbacks, so that the screen only draws and reports taps.
 */
interface Ways {
  /** Orders of other customers that are half typed or on their way. */
  others: Entry[]
  /**
   * Also drops the entry being left if nothing was begun in it and it is not being sent.
   */
  show: (entry: Entry) => void
  /**
   * Serves both the dialog's own closing and the button in the header. An entry that is begun or
   * on its way stays in the list.
   */
  leave: () => void
  /**
   * Asks before dropping anything. A new entry of the same type follows only if the order was not
   * a stored one; otherwise the screen closes.
   */
  startAgain: (entry: Entry) => void
  /**
   * Changes the type alone: the cart and all typed fields stay, so turning back loses nothing.
   */
  turn: (entry: Entry, type: OrderType) => void
}

const titles: Record<OrderType, string> = { 'Para Llevar': 'PARA LLEVAR', Domicilio: 'PEDIDO A DOMICILIO' }

/**
 * While the entry is being sent, the columns are inert, the type buttons are disabled and starting
 * again is not offered, so that what is on the screen stays what was sent. The header lies outside
 * the inert part on purpose: closing and going to another customer must remain possible meanwhile.
 * The others are shown with a spinner if they are on their way, and with a pencil if half typed.
 */
export const screen = (entry: Entry, { others, show, leave, startAgain, turn }: Ways) =>
  dialogBox(
    {
      id: 'takeaway-modal',
      title: titles[entry.type],
      close: leave,
      look: 'm-0 h-dvh max-h-none w-screen max-w-none bg-base-200 text-base-content',
    },
    html`<div class="flex h-full flex-col">
      <header class="flex items-center gap-3 border-b border-base-300 bg-base-100 py-2 max-lg:flex-wrap max-lg:gap-2 max-lg:px-2 lg:px-4">
        <h1 class="shrink-0 max-xl:sr-only xl:w-56 text-xl font-bold">${titles[entry.type]}</h1>
        <div class="join shrink-0 max-lg:mr-auto" role="group" aria-label="Tipo de pedido">
          ${(['Para Llevar', 'Domicilio'] as const).map(
            type => html`<button
              class="btn btn-lg join-item text-base max-md:px-3 max-md:text-sm ${type === entry.type ? 'btn-neutral' : ''}"
              aria-pressed=${type === entry.type}
              ?disabled=${entry.sending !== null}
              @click=${() => turn(entry, type)}
            >${icon(type === 'Domicilio' ? 'two_wheeler' : 'takeout_dining')} ${type}</button>`,
          )}
        </div>
        ${backToMenu()}
        ${entry.order ? html`<p class="badge badge-lg shrink-0 ${ofOrder()} max-md:order-2">Pedido ${codeOf(entry.order)}</p>` : nothing}
        <div class="flex min-w-0 flex-1 gap-2 overflow-x-auto max-lg:order-2 max-lg:basis-full ${others.length ? ofOrder() : 'max-lg:hidden'}">
          ${others.map(
            other => html`<button class="btn h-12 max-w-40 shrink-0 flex-nowrap" @click=${() => show(other)}>
              ${other.sending ? html`<span class="loading loading-spinner loading-sm"></span>` : icon('edit')}
              <span class="truncate">${labelOf(other)}</span>
            </button>`,
          )}
        </div>
        <div class="${ofOrder()} max-md:order-1 max-md:ml-auto" data-urgente-toggle="compact"></div>
        ${iconButton('receipt_long', 'Imprimir pre-cuenta', () => tawPrintProforma(entry), `size-12 max-md:order-1 ${ofOrder()}`)}
        ${
          isBegun(entry) && !entry.sending
            ? iconButton(
                'restart_alt',
                'Empezar de nuevo',
                () => startAgain(entry),
                `size-12 max-md:order-1 ${ofOrder()}`,
              )
            : nothing
        }
        <button class="btn btn-ghost btn-lg max-md:px-3" @click=${leave}>
          ${icon('close')} <span class="max-md:sr-only">Cerrar</span>
        </button>
      </header>
      <div class="${sides} max-md:overflow-y-auto" ?inert=${entry.sending !== null}>
        ${customerColumn(entry)} ${catalogue('lg:w-40 lg:max-xl:px-2 xl:w-[min(11rem,15vw)]')} ${orderColumn(entry)}
      </div>
      ${orderBar(linesOf(entry))}
      ${entry.sending ? waiting(entry) : nothing}
    </div>`,
  )

/**
 * Nothing is said during an ordinary wait. tellWaiting sets isUnanswered when the answer is late,
 * and send clears sending once there is an outcome, which takes the notice away. Closing is fine
 * because the retries belong to the entry and not to the screen, and each attempt carries the same
 * entry.key.
 */
const waiting = ({ sending }: Entry) =>
  sending?.isUnanswered
    ? html`<p class="flex items-center justify-center gap-4 bg-warning/30 p-4" role="status">
        <span class="loading loading-spinner"></span>
        <span>
          <b>Sin respuesta: se sigue intentando.</b> No lo escribas otra vez. Puedes cerrar y atender la siguiente llamada.
        </span>
      </p>`
    : nothing
