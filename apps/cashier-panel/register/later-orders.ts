/** Names what the kitchen still gets when the last register is closed: somebody has to be there, or the customers have to hear. */
import { html, nothing } from 'lit-html'
import type { TillSummary } from '../../../domain/till.ts'
import { openDialog } from '../../shared/kit/index.ts'
import { codeOf } from '../boards/life.ts'

/** Asked before anything is counted. */
export const agreesToLeave = (till: TillSummary) =>
  !till.encargos.length ||
  openDialog<boolean>(close => ({
    title: 'Quedan pedidos para más tarde',
    close,
    body: laterOrders(till),
    actions: html`
      <button class="btn btn-xl flex-1 text-base" @click=${() => close(true)}>Cerrar de todos modos</button>
      <button class="btn btn-primary btn-xl flex-1 text-base" @click=${() => close()}>Volver</button>`,
  }))

/** Also on the last step: one may have come in while the drawer was counted. */
export const laterOrders = ({ encargos }: TillSummary) =>
  encargos.length
    ? html`<section class="mb-4 rounded-field bg-warning/20 p-4">
        <p>
          Entrarán en cocina a su hora, aunque la caja esté cerrada. Si no va a haber nadie, avisa a los clientes y cancélalos:
        </p>
        <ul class="mt-2 max-h-60 overflow-y-auto text-lg">
          ${encargos.map(
            order => html`<li>
              <b>${order.hora}</b> · ${order.tipo} · ${order.nombre || 'Sin nombre'}
              ${codeOf(order)}${order.pagado ? ' · pagado' : ''}
            </li>`,
          )}
        </ul>
      </section>`
    : nothing
