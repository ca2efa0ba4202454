/**
 * Tickets that have not come out for the kitchen, and why: printers that print nothing, and orders that lack some paper. The tills
 * retry these by themselves; here they can be printed too, and whoever takes one first prints it.
 */
import { html, nothing } from 'lit-html'
import type { Rows } from '../../../domain/rows.ts'
import { tableLabel } from '../../../domain/tables.ts'
import { stamp } from '../../../domain/tickets/texts.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { serviceTime } from '../../shared/clock.ts'
import { formatPrice } from '../../shared/currency.ts'
import { tables } from '../../shared/dining-room/live.ts'
import { notOnPaper } from '../../shared/dining-room/not-on-paper.ts'
import { handleAutoPrint, marcarImpresaOK } from '../../shared/dining-room/print-order.ts'
import { printsForKitchen } from '../../shared/dining-room/printers.ts'
import { card } from '../../shared/dining-room/reads.ts'
import { restaurant } from '../../shared/dining-room/restaurant.ts'
import { icon } from '../../shared/icon.ts'
import { busyLabel, confirmDelete, listView, newList, once } from '../../shared/kit/index.ts'
import { showToast } from '../../shared/toast.ts'
import { page } from '../state.ts'
import { silentGeneralPrinters } from './general.ts'
import { silentStationPrinters } from './of-stations.ts'
import { silentPrinterRow } from './silent-printer.ts'

/**
 * Gathers what the kitchen has not got on paper and offers two ways out for each order: printing
 * it again or marking it as printed. renderPrintFailures first reads printers, menu and tables,
 * then the unprinted orders, because the printers decide whether the orders are shown at all and
 * the tables give them their names. Silent printers come from the two printer modules and are
 * counted together with the orders in the tab's label. Both actions end by loading the list again,
 * so what is shown comes from the backend.
 */
type Failure = Pick<
  Rows['comandas'],
  | 'id'
  | 'mesa_id'
  | 'tipo'
  | 'estado'
  | 'items'
  | 'total'
  | 'creado_el'
  | 'sin_papel_desde'
  | 'intentos_impresion'
  | 'ultimo_error_impresion'
>

/**
 * 86,400,000 milliseconds, one day. The heading and the empty text of the tab name the same span
 * in words and have to change with it.
 */
const listedFor = 24 * 60 * 60_000

/**
 * The day counts from sin_papel_desde and not from when the order was made, while the sorting goes
 * by creado_el, newest first. The limit is worked out within read, so it moves on with each load.
 * The selected columns have to match those in Failure.
 */
export const failures = newList<Failure>({
  read: () =>
    backendClient
      .from('comandas')
      .select(
        `id, mesa_id, tipo, estado, items, total, creado_el, sin_papel_desde, intentos_impresion,
        ultimo_error_impresion`,
      )
      .eq('local_id', page.adminLocalId)
      .eq('impresa', false)
      .gte('sin_papel_desde', new Date(serviceTime() - listedFor).toISOString())
      .order('creado_el', { ascending: false }),
})

/**
 * An error from the first step does not stop the second: the orders are loaded all the same.
 */
export async function renderPrintFailures() {
  await readKitchen()
  await failures.load()
}

/** Reads what printing needs: the printers, the menu and the tables. Returns the first error. */
async function readKitchen() {
  // The dining room's modules have a restaurant of their own, so it is set to the one managed here
  // before any of the reads begins.
  restaurant.id = page.adminLocalId
  // All reads run side by side and are all waited for. The first error is the first in this order,
  // the tables being last, and not the earliest in time.
  const errors = await Promise.all([...Object.values(card).map(read => read()), tables.refresh()])
  return errors.find(error => error)
}

/** Where only screens tell the kitchen of orders, none of them has failed. */
const listed = () => (printsForKitchen() ? (failures.rows ?? []) : [])

/**
 * The general printers come first, then those of the stations.
 */
const silentPrinters = () => [...silentGeneralPrinters(), ...silentStationPrinters()]

/**
 * Two orders and one silent printer show 3; with none of either, the plain word stands without a
 * badge.
 */
export function failuresLabel() {
  const count = listed().length + silentPrinters().length
  return count ? html`Fallos <span class="badge badge-sm badge-error ml-1.5">${count}</span>` : 'Fallos'
}

/**
 * Prints nothing: it only marks the order, for when the paper is already in hand.
 */
export async function markComandaAsPrintedManually(id: string) {
  const question = '¿Marcar como impresa manualmente? El watchdog dejará de reintentarla.'
  // Asked before once(), so the order does not count as busy while the question is open.
  if (!(await confirmDelete(question, '🖨️', 'Marcar'))) return
  await once(id, async () => {
    // The error comes back as a value. The list is loaded again in either case, so a failed
    // marking leaves the order to be seen.
    const error = await marcarImpresaOK(id)
    if (error) showToast(`Error: ${error.message}`, 'error', 6000)
    await failures.load()
  })
}

/**
 * Uses the order's id as its key, as marking does, and busyLabel in the row looks at the same id.
 */
const printAgain = (id: string) =>
  once(id, async () => {
    // the page may have stood open since before a station got its printer
    const error = await readKitchen()
    // Without knowing the printers there is nothing to print by, so it ends before the order is
    // sent.
    if (error) return showToast(`Error: ${error.message}`, 'error', 6000)
    const outcome = await handleAutoPrint({ id }, 'a_mano')
    // Has to come before the messages: they look in the fresh list. An order that was not printed
    // here but is gone from the list needs no warning, so nothing is said.
    await failures.load()
    if (outcome === 'printed') showToast('Comanda impresa en cocina')
    else if (failures.rows?.some(order => order.id === id))
      showToast(
        'La comanda sigue sin imprimir: la está imprimiendo una caja, o la impresora no responde.',
        'warning',
        6000,
      )
  })

// ---------------------------------------------------------------- the tab

export function failuresTab() {
  // The count comes from listed(), so it is 0 where no printer works for the kitchen. The filter
  // of listView asks the same question, which keeps heading and list in step.
  const count = listed().length
  const silent = silentPrinters()
  // Silent printers show even when no order waits, and each row gets renderPrintFailures to read
  // everything again. The heading with its refresh button appears only with orders.
  return html`
    ${
      silent.length
        ? html`<div class="mb-4 grid gap-2">
            ${silent.map(printer => silentPrinterRow(printer, renderPrintFailures))}
          </div>`
        : nothing
    }
    ${
      count
        ? html`<div class="mb-4 flex flex-wrap items-center gap-3">
            <div class="min-w-0 flex-1 basis-60">
              <h2 class="text-lg font-semibold">
                ${count} ${count === 1 ? 'comanda' : 'comandas'} sin imprimir (últimas 24 h)
              </h2>
              <p class="text-sm opacity-75">
                El watchdog reintenta automáticamente. Si una lleva muchos intentos, revisa la impresora o márcala
                manualmente.
              </p>
            </div>
            <button class="btn bg-base-100" @click=${renderPrintFailures}>${icon('refresh')} Refrescar</button>
          </div>`
        : nothing
    }
    ${listView(failures, {
      draw: row,
      filter: () => printsForKitchen(),
      look: 'grid gap-2',
      loading: 'Cargando...',
      skeleton: 'h-20',
      failed: 'Error',
      ...(printsForKitchen()
        ? { empty: allIsWell(silent.length), sign: 'check_circle' }
        : {
            empty: 'Ninguna impresora imprime para cocina: las comandas se ven solo en sus pantallas.',
            sign: 'print_disabled',
          }),
    })}`
}

/**
 * With a silent printer listed above, it speaks of the orders alone; the cheerful sentence needs
 * both to be clear.
 */
const allIsWell = (silent: number) =>
  silent ? 'Ninguna comanda espera su ticket.' : 'No hay fallos de impresión en las últimas 24 horas. 🎉'

/**
 * 1 gives "1 intento", 0 and 2 give "0 intentos" and "2 intentos".
 */
const plural = (count: number, one: string, many: string) => `${count} ${count === 1 ? one : many}`

/**
 * Only the type 'Mesa' is named by its table, with a dash when that table is not found; any other
 * type is shown as it is.
 */
function placeOf({ mesa_id, tipo }: Failure) {
  const table = tables.get(mesa_id)
  return tipo === 'Mesa' ? `Mesa ${table ? tableLabel(table) : '—'}` : tipo
}

function whyNot({ ultimo_error_impresion: error, sin_papel_desde: since }: Failure) {
  // A recorded error goes before any guess from the waiting time. Without one, an order waiting 45
  // seconds gets '' and one waiting 90 seconds gets the sentence about the tills. A missing time
  // parses to NaN, which is not greater than 60,000, so it gives '' too.
  if (error) return `Error: ${error}`
  // a till takes it within moments
  return serviceTime() - Date.parse(since ?? '') > 60_000 ? 'No hay ninguna caja abierta que la imprima' : ''
}

function row(order: Failure) {
  const { id, items, total, estado, creado_el, intentos_impresion: tries } = order
  // An empty answer leaves out the red line altogether.
  const why = whyNot(order)
  // No tries stay plain, 1 or 2 are a warning, 3 and more an error.
  const colour = tries >= 3 ? 'badge-error' : tries ? 'badge-warning' : ''
  return html`<article class="card flex-row flex-wrap items-center gap-3 bg-base-100 px-4 py-3">
    <div class="min-w-0 flex-1 basis-64">
      <div class="flex flex-wrap items-center gap-x-3 gap-y-1">
        <h3 class="text-lg font-semibold">${placeOf(order)}</h3>
        <time class="text-sm opacity-75" datetime=${creado_el}>${stamp(creado_el, { year: undefined })}</time>
        <span class="badge ${colour}">${plural(tries, 'intento', 'intentos')}</span>
      </div>
      <p class="text-sm opacity-75">
        ${plural(items.length, 'ítem', 'ítems')} · ${formatPrice(total)} · estado: ${estado}
      </p>
      <p class="line-clamp-3 text-sm">${notOnPaper(order)}</p>
      ${why ? html`<p class="text-sm wrap-break-word text-error sm:truncate" title=${why}>${why}</p>` : nothing}
    </div>
    <button class="btn" @click=${() => printAgain(id)}>
      ${busyLabel(id, html`${icon('print')} Reintentar`, 'Un momento…')}
    </button>
    <button
      class="btn"
      title="Marcar como impresa manualmente (ya la tienes en papel)"
      @click=${() => markComandaAsPrintedManually(id)}
    >OK</button>
  </article>`
}
