/** Settlements with the delivery platforms: one for each channel and period, until its money has come. */
import { html, nothing } from 'lit-html'
import { sumMoney } from '../../../domain/money.ts'
import type { Functions, Rows } from '../../../domain/rows.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { formatPrice } from '../../shared/currency.ts'
import { icon, iconButton } from '../../shared/icon.ts'
import { busyLabel, deleteRow, listView, newList, once, openDialog } from '../../shared/kit/index.ts'
import { showToast } from '../../shared/toast.ts'
import { page } from '../state.ts'
import { channels } from './channels.ts'

type Settlement = Rows['liquidaciones_plataforma'] & {
  canales_reparto: Pick<Rows['canales_reparto'], 'nombre' | 'color'> | null
}

/**
 * An empty text means no filter. The values are kept outside the drawing, so they outlast a change
 * of tab; at first the pending settlements are shown.
 */
const filters = { canal_id: '', estado: 'pendiente' }

const settlements = newList<Settlement>({
  // Reads the filters at each load, which is why changing one and calling load() is enough. The
  // newest period comes first.
  read() {
    const rows = backendClient
      .from('liquidaciones_plataforma')
      .embedding<Pick<Settlement, 'canales_reparto'>>()
      .select('*, canales_reparto(nombre, color)')
      .eq('local_id', page.adminLocalId)
      .order('periodo_hasta', { ascending: false })
    // What eq gives back is dropped here and in the next line: the code counts on the query adding
    // the condition to itself. With a query that returned a changed copy, both filters would be
    // without effect.
    if (filters.canal_id) rows.eq('canal_id', filters.canal_id)
    if (filters.estado) rows.eq('estado', filters.estado)
    return rows
  },
})

/**
 * The same function serves the opening of the view, the turn to this tab and the callers that use
 * its published name.
 */
export const dcLoadLiquidaciones = settlements.load

// ---------------------------------------------------------------- what can be done

export const dcGenerarLiquidacion = () =>
  once('settle', async () => {
    const { data, error } = await backendClient.rpc('rpc_generar_liquidaciones', {
      p_local_id: page.adminLocalId,
    })
    if (error) return void showToast(`Error: ${error.message}`, 'error', 6000)
    // Not awaited, so the report need not wait for the list. It comes before the check for an
    // empty answer and so runs in either case. The filters still apply: a new settlement of
    // another channel than the chosen one stays out of sight.
    settlements.load()
    // An empty answer means there was no channel to settle; a channel without orders does give an
    // outcome, "sin_pedidos", and is reported.
    if (!data.length) return void showToast('No hay canales de plataforma configurados.', 'info')
    // The promise of the dialog is not waited for, so the work keyed "settle" ends here and not
    // when somebody closes the report.
    report(data)
  })

/**
 * Keyed by the settlement's id, which the label of its button also watches, so just that row shows
 * as busy.
 */
export const dcMarcarCobrada = (id: string) =>
  once(id, async () => {
    const { error } = await backendClient
      .from('liquidaciones_plataforma')
      .update({ estado: 'cobrada', cobrada_el: new Date().toISOString() })
      .eq('id', id)
      // the day on which a colleague has marked it stands
      .eq('estado', 'pendiente')
    // PGRST116 is PostgREST's answer when a single row was asked for and none matched: the
    // settlement is no longer pending, or it is gone. That is no failure to report, as the read
    // below shows how things stand.
    if (error && error.code !== 'PGRST116') showToast(`Error: ${error.message}`, 'error')
    // Awaited, so the row stays busy until the list is read again; otherwise its button could be
    // pressed once more on the old state. It also runs after an error.
    await settlements.load()
  })

/**
 * Hands over this file's list, which keeps the current filters when it is read again.
 */
export const dcEliminarLiquidacion = (id: string) =>
  deleteRow(
    'liquidaciones_plataforma',
    id,
    '¿Eliminar esta liquidación?\n\n(Solo la entrada. Los pedidos originales no se borran.)',
    settlements,
  )

// ---------------------------------------------------------------- what came of settling

type Outcome = Functions['rpc_generar_liquidaciones']['answer'][number]

/**
 * Sums up above and lists each outcome below. Two "creada" and one "al_dia" give "✅ 2
 * liquidación(es) creada(s)" and "⚠️ 1 canal(es) ya cubierto(s)"; a count of 0 gets no line.
 */
function report(outcomes: Outcome[]) {
  const count = (what: string) => outcomes.filter(({ resultado }) => resultado === what).length
  const summary = [
    ['✅', count('creada'), 'liquidación(es) creada(s)'],
    ['ℹ️', count('sin_pedidos'), 'periodo(s) sin pedidos'],
    ['⚠️', count('al_dia'), 'canal(es) ya cubierto(s)'],
  ]
  // The counts are worked out before the dialog opens and do not change with it, so what it says
  // stays true to this run even if the list behind it is read again.
  return openDialog(close => ({
    title: 'Liquidaciones',
    close,
    body: html`
      <ul class="grid gap-1 text-lg font-medium">
        ${summary.map(([sign, many, words]) => (many ? html`<li>${sign} ${many} ${words}</li>` : nothing))}
      </ul>
      <ul class="mt-4 grid gap-1.5 border-t border-base-300 pt-4">
        ${outcomes.map(outcome => html`<li class="wrap-break-word">${line(outcome)}</li>`)}
      </ul>`,
    actions: html`<button class="btn btn-primary btn-lg" @click=${() => close()}>Aceptar</button>`,
  }))
}

/**
 * A created settlement reads like "Web 1/1/2027 → 15/1/2027: 12 pedidos" with its gross amount
 * after it; a period without orders ends in "sin pedidos".
 */
function line({ canal, desde, hasta, resultado, num_pedidos, total_bruto }: Outcome) {
  // Comes first because a covered channel has no new period to show, only the day up to which it
  // is settled, and even that can be missing.
  if (resultado === 'al_dia') return `${canal}: ya cubierto hasta ${hasta ? day(hasta) : 'N/A'}`
  const made = resultado === 'creada' ? `${num_pedidos} pedidos · ${formatPrice(total_bruto)}` : 'sin pedidos'
  // day() sets the time to noon. A bare date would be read as midnight UTC and show the day before
  // in places west of Greenwich.
  return `${canal} ${day(desde)} → ${day(hasta)}: ${made}`
}

/** "2027-01-31" as "31/1/2027". */
const day = (date: string) => new Date(`${date.slice(0, 10)}T12:00`).toLocaleDateString('es-ES')

// ---------------------------------------------------------------- drawing

export const settlementsTab = () => html`
  <div class="mb-4 flex flex-wrap items-center gap-3">
    <p class="min-w-0 flex-1 basis-80 opacity-75">
      Control de pagos pendientes y cobrados de plataformas de reparto
    </p>
    ${filter('canal_id', 'dc-liq-canal-filter', 'Canal', {
      '': 'Todos los canales',
      ...Object.fromEntries(platforms().map(({ id, nombre }) => [id, nombre])),
    })}
    ${filter('estado', 'dc-liq-estado-filter', 'Estado', {
      pendiente: 'Pendientes',
      cobrada: 'Cobradas',
      '': 'Todas',
    })}
    <button class="btn btn-primary max-sm:w-full" @click=${dcGenerarLiquidacion}>
      ${busyLabel('settle', html`${icon('calculate')} Generar Liquidación`, 'Generando…')}
    </button>
  </div>
  <dl class="mb-4 grid grid-cols-3 gap-3 lg:gap-4">
    ${total('Bruto', 'dc-liq-total-bruto', 'total_bruto')} ${total('Comisión', 'dc-liq-total-comision', 'comision', -1)}
    ${total('Neto', 'dc-liq-total-neto', 'total_neto')}
  </dl>
  <div id="dc-liq-list">
    ${listView(settlements, {
      draw: row,
      look: 'grid gap-2',
      skeleton: 'h-16',
      empty: 'Sin liquidaciones. Genera una para empezar el seguimiento.',
      sign: 'payments',
    })}
  </div>`

const platforms = () => (channels.rows ?? []).filter(({ tipo_cobro }) => tipo_cobro === 'plataforma')

/**
 * Writes the choice into filters before it loads, as the read takes it from there. The choice is
 * marked on each option and not on the select, because the channels may arrive later than the
 * first drawing and a select cannot take a value that it has no option for.
 */
const filter = (
  by: keyof typeof filters,
  id: string,
  label: string,
  options: Record<string, string>,
) => html`<select
  id=${id}
  class="select w-auto max-w-full text-base max-sm:flex-1"
  aria-label=${label}
  @change=${({ target }: Event) => {
    filters[by] = (target as HTMLSelectElement).value
    settlements.load()
  }}
>
  ${Object.entries(options).map(
    ([value, words]) => html`<option value=${value} .selected=${filters[by] === value}>${words}</option>`,
  )}
</select>`

/**
 * Adds up the rows in the list, so the totals follow both filters: with "Pendientes" chosen they
 * are the money still to come. The share is stored as a positive amount and gets the sign -1 to
 * show as a deduction: 100 gross and 30 share appear as 100, -30 and, from total_neto, 70. A list
 * that is not read yet adds up to 0.
 */
const total = (words: string, id: string, of: 'total_bruto' | 'comision' | 'total_neto', sign = 1) => html`
  <div class="card bg-base-100 p-3 sm:p-5">
    <dt class="text-sm opacity-75">${words}</dt>
    <dd id=${id} class="money text-lg sm:text-3xl">
      ${formatPrice(sign * sumMoney((settlements.rows ?? []).map(settlement => settlement[of])))}
    </dd>
  </div>`

/**
 * Net is shown as it is stored, not worked out from the other two amounts; the share is turned
 * negative as in the totals.
 */
function row(settlement: Settlement) {
  // Without a joined channel the row is still drawn, as "Canal" and in the violet that a new
  // channel starts with.
  const { id, estado, canales_reparto: channel, num_pedidos } = settlement
  // Any state other than "pendiente" is drawn as collected: green border, and the day in place of
  // the button, or the word "Cobrada" when no day is stored.
  const isPending = estado === 'pendiente'
  return html`<article
    class="card flex-row flex-wrap items-center gap-x-6 gap-y-2 border-l-4 bg-base-100 py-2 pr-2 pl-4
      ${isPending ? 'border-warning' : 'border-success'}"
  >
    <div class="min-w-0 flex-1 basis-64">
      <h2 class="flex items-center gap-2 font-semibold">
        <span
          class="size-3 shrink-0 rounded-full"
          style="background: ${channel?.color ?? '#8b5cf6'}"
          aria-hidden="true"
        ></span>
        <span class="truncate">${channel?.nombre ?? 'Canal'}</span>
      </h2>
      <p class="text-sm opacity-75">
        ${day(settlement.periodo_desde)} — ${day(settlement.periodo_hasta)} · ${num_pedidos} pedidos
      </p>
    </div>
    <p class="text-right tabular-nums max-sm:flex-1 max-sm:text-left">
      ${formatPrice(settlement.total_bruto)}
      <span class="block text-sm opacity-75">${formatPrice(-settlement.comision)} com.</span>
    </p>
    <p class="money min-w-28 text-right text-lg">${formatPrice(settlement.total_neto)} neto</p>
    <div class="flex items-center justify-end gap-1 max-sm:w-full sm:min-w-44">
      ${
        isPending
          ? html`<button class="btn btn-soft btn-success max-sm:flex-1" @click=${() => dcMarcarCobrada(id)}>
              ${busyLabel(id, 'Cobrada', '')}
            </button>`
          : html`<span class="flex-1 px-2 text-right font-medium text-success max-sm:text-left">
              ✓ ${settlement.cobrada_el ? day(settlement.cobrada_el) : 'Cobrada'}
            </span>`
      }
      ${iconButton('delete', 'Eliminar liquidación', () => dcEliminarLiquidacion(id))}
    </div>
  </article>`
}
