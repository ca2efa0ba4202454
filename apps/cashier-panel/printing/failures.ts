/** Orders that did not come out of the kitchen's printer: every till says so until somebody has seen to them. */
import { html, nothing, render } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { tableLabel } from '../../../domain/tables.ts'
import { tables } from '../../shared/dining-room/live.ts'
import { notOnPaper } from '../../shared/dining-room/not-on-paper.ts'
import { handleAutoPrint, isPrinting, marcarImpresaOK } from '../../shared/dining-room/print-order.ts'
import { afterDrawing, redraw } from '../../shared/draw.ts'
import { confirmDelete, topDialog } from '../../shared/kit/index.ts'
import { failedOrders } from './unprinted.ts'

type Failed = ReturnType<typeof failedOrders>[number]

/** Somebody at this till does not want to see them any more, unless something else is missing. */
const hidden = new Set<string>()
const missingSince = ({ id, sin_papel_desde }: Failed) => `${id} ${sin_papel_desde}`

let box: HTMLElement | undefined
let shown = 0

/** Failures lie over everything else, also over a dialog that was open before. */
export const showPrintFailures = () => afterDrawing(draw)

function draw() {
  const failed = failedOrders().filter(order => !hidden.has(missingSince(order)))
  if (!failed.length && !box) return
  box ??= document.body.appendChild(
    Object.assign(document.createElement('div'), {
      id: 'print-failure-container',
      popover: 'manual',
      className:
        'inset-x-0 top-5 bottom-auto mx-auto w-[min(32.5rem,100vw-2rem)] rounded-box bg-error text-error-content shadow-xl',
    }),
  )
  // shown anew, it lies above a dialog that has opened since
  if (failed.length > shown) box.togglePopover(false)
  box.togglePopover(failed.length > 0)
  shown = failed.length
  render(failed.length ? banner(failed) : nothing, box)
}

/** An open dialog is finished first: until then nothing here can be tapped, and a line is enough. */
const banner = (failed: Failed[]) => html`
  <section class="grid gap-3 p-4" role="alert">
    <h2 class="flex items-center gap-3 text-sm font-bold tracking-wide">
      <span class="text-2xl motion-safe:animate-pulse" aria-hidden="true">🖨️⚠️</span> IMPRESIÓN FALLIDA
      ${failed.length > 1 ? html`<span class="badge ml-auto font-bold">${failed.length} comandas</span>` : nothing}
    </h2>
    ${
      topDialog()
        ? html`<p>${failed.map(placeOf).join(', ')}</p>`
        : html`<ul class="grid max-h-[19rem] gap-4 overflow-y-auto">
            ${repeat(failed, ({ id }) => id, row)}
          </ul>`
    }
  </section>`

const row = (order: Failed) => html`
  <li class="grid gap-2">
    <p class="leading-tight wrap-break-word">
      <b class="block text-lg">${placeOf(order)} · Comanda sin imprimir</b>
      <span class="line-clamp-6 font-medium">${notOnPaper(order)}</span>
      ${order.ultimo_error_impresion?.slice(0, 200)}
    </p>
    <div class="flex gap-2">
      <button class="btn h-14 flex-1" ?disabled=${isPrinting(order.id)} @click=${() => retry(order)}>
        ${isPrinting(order.id) ? 'Imprimiendo…' : '🔄 Reintentar'}
      </button>
      <button class="btn h-14 flex-1" @click=${() => markPrinted(order)}>✅ Marcar impresa</button>
      <button class="btn btn-ghost h-14 w-14 text-error-content hover:text-base-content" aria-label="Ocultar" @click=${() => hide(order)}>✕</button>
    </div>
  </li>`

function placeOf({ mesa_id, tipo }: Failed) {
  const table = tables.get(mesa_id)
  return table ? `Mesa ${tableLabel(table)}` : tipo
}

async function retry(order: Failed) {
  const done = handleAutoPrint(order, 'a_mano')
  redraw()
  await done
}

async function markPrinted({ id }: Failed) {
  const question =
    '¿Marcar esta comanda como ya impresa manualmente? (Solo si ya la has imprimido o entregado a cocina)'
  if (await confirmDelete(question, '🖨️', 'Marcar')) await marcarImpresaOK(id)
}

async function hide(order: Failed) {
  const question = '⚠️ Esta alerta se ocultará pero la comanda seguirá sin imprimirse. ¿Continuar?'
  if (!(await confirmDelete(question, '🙈', 'Ocultar'))) return
  hidden.add(missingSince(order))
  redraw()
}
