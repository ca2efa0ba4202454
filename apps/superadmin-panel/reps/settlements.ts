/** Settlements: what the reps are paid for a month. */
import { html, nothing } from 'lit-html'
import { monthInWords, monthsAfter } from '../../../domain/calendar.ts'
import { sumMoney } from '../../../domain/money.ts'
import type { Functions, Rows } from '../../../domain/rows.ts'
import { momentOf } from '../../../domain/wall-clock.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { dayOf, euros } from '../../shared/console/written.ts'
import { redraw } from '../../shared/draw.ts'
import { publish } from '../../shared/handlers.ts'
import { agreesTo, busyLabel, once, submits } from '../../shared/kit/index.ts'
import { table } from '../../shared/kit/table.ts'
import { oneAtATime } from '../../shared/one-at-a-time.ts'
import { showToast } from '../../shared/toast.ts'
import { levelBadge } from '../rep-badges.ts'
import { loadComerciales } from './data.ts'

/**
 * Has the backend work out what each rep earns in a month, shows the lines with their total, and
 * lets pending settlements be marked as paid. Everything drawn comes from one object, which holds
 * the chosen month, its lines and its settlements. settle fills it, and choosing another month
 * empties the lines so that old figures never stand under a new heading. Lines and settlements are
 * read apart and meet only in the payment column, by the rep's id. Marking as paid changes nothing
 * locally but runs settle again.
 */
type Line = Functions['superadmin_generate_liquidacion']['answer'][number]
type Settlement = Rows['comercial_liquidaciones']

/** "2027-01", where the service keeps its books. */
const thisMonth = () => momentOf(new Date(), 'Europe/Madrid').date.slice(0, 7)

/** To choose from: not every browser has a field for months. */
const lastMonths = () => Array.from({ length: 60 }, (_, back) => monthsAfter(thisMonth(), -back))

const shown = {
  month: thisMonth(),
  /** Null until the month has been generated. */
  lines: null as Line[] | null,
  settlements: [] as Settlement[],
}

/**
 * The key is the shared state object, which the Generar button also asks about. markPaid calls
 * settle under the settlement's id instead, so then the row is busy and not this button.
 */
const generateLiquidacion = () => once(shown, settle)

/** Paying while the month is still being read shows it as it is after that. */
const settle = oneAtATime(async () => {
  // Kept aside because another month may be chosen during the waits below; both requests and the
  // last comparison must speak of the same one.
  const { month } = shown
  if (!month) return showToast('Selecciona un mes', 'error')
  const { data, error } = await backendClient.rpc('superadmin_generate_liquidacion', { p_mes: month })
  if (error) return showToast(`Error: ${error.message}`, 'error')
  // Read after generating has ended, so that the settlements include whatever it changed. If
  // either request fails, what was on the page stays untouched.
  const paid = await backendClient.from('comercial_liquidaciones').select().eq('mes', month)
  if (paid.error) return showToast(`Error: ${paid.error.message}`, 'error')
  // An answer for a month no longer chosen is dropped: if 2027-01 is being read and 2027-02 is
  // picked meanwhile, the lines stay null until that one is generated. Both parts are stored in
  // one step, so new lines are never drawn beside old settlements.
  if (shown.month === month) Object.assign(shown, { lines: data, settlements: paid.data })
  // the reps' cards show what is settled
  await loadComerciales()
})

/**
 * Takes the id of the settlement, not that of the rep. Nothing is sent unless the question is
 * answered with yes.
 */
async function markPaid(id: string) {
  if (!(await agreesTo('¿Marcar esta liquidación como pagada?', '💶', 'Marcar pagada'))) return
  await once(id, async () => {
    const { error } = await backendClient.rpc('superadmin_mark_liquidacion_paid', { p_liquidacion_id: id })
    if (error) showToast(`Error: ${error.message}`, 'error')
    else showToast('Marcada como pagada ✓')
    // Runs after a failure too, so the row shows what the backend holds. It reads the month chosen
    // at this moment.
    await settle()
  })
}
publish({ generateLiquidacion, markPaid })

// ---------------------------------------------------------------- drawing

export const settlementCard = () => html`
  <section class="card gap-4 bg-base-100 py-5">
    <h2 class="px-5 text-lg font-bold">Liquidaciones Mensuales</h2>
    <form class="flex flex-wrap items-end gap-3 px-5" novalidate @submit=${submits(generateLiquidacion)}>
      <label class="grid gap-1.5">
        <span class="text-sm font-medium">Mes</span>
        <select
          id="liquidacion-mes"
          class="select w-52 text-base"
          @change=${({ target }: Event) => {
            Object.assign(shown, { month: (target as HTMLSelectElement).value, lines: null })
            redraw()
          }}
        >
          ${lastMonths().map(
            month =>
              html`<option value=${month} ?selected=${month === shown.month}>${monthInWords(month)}</option>`,
          )}
        </select>
      </label>
      <button class="btn">${busyLabel(shown, 'Generar', 'Generando…')}</button>
    </form>
    ${lines()}
  </section>`

/**
 * Null and an empty list mean different things: not generated yet, and generated without any rep.
 * Null has to be tested first, since reading its length would throw. Each row takes the rep's id
 * as its own, and the total is summed from the very lines shown.
 */
function lines() {
  if (!shown.lines) return note('Selecciona un mes y pulsa Generar')
  if (!shown.lines.length) return note('Sin comerciales activos este mes')
  return html`
    ${table(
      shown.lines.map(line => ({ ...line, id: line.out_comercial_id })),
      { columns, isWide: true, isInCard: true },
    )}
    <p class="flex items-baseline justify-between gap-4 border-t border-base-300 px-4 pt-4 font-bold">
      TOTAL MES <span class="money text-2xl">${euros(sumMoney(shown.lines.map(({ out_total }) => out_total)))}</span>
    </p>`
}

const note = (words: string) => html`<p class="px-5 py-6 text-center opacity-75">${words}</p>`

/**
 * Makes the column for one field. Only two names are allowed, so the value is sure to be an
 * amount, and "as const" keeps kind from widening to any string, which the columns' type might
 * refuse.
 */
const amount = (of: 'out_bonus' | 'out_recurrente') => ({
  width: '5.5rem',
  kind: 'number' as const,
  draw: (line: Line) => euros(line[of]),
})

/** A column for what not every month brings. */
const extra = (of: 'out_bonus_anual' | 'out_setups' | 'out_premio') => ({
  width: '5.5rem',
  kind: 'number' as const,
  // Green marks only amounts above zero, so 0 stays plain and the months that brought something
  // stand out.
  draw: (line: Line) =>
    html`<span class=${line[of] > 0 ? 'font-semibold text-success' : ''}>${euros(line[of])}</span>`,
})

/**
 * amount and extra are called while this object is being built, so they must be declared above it.
 * payment is a function declaration and may stand below.
 */
const columns: Parameters<typeof table<Line & { id: string }>>[1]['columns'] = {
  Comercial: { draw: ({ out_comercial_nombre }) => out_comercial_nombre },
  Nivel: { width: '5.5rem', phone: 'beside', draw: ({ out_nivel }) => levelBadge(out_nivel) },
  Ventas: { width: '3.5rem', kind: 'number', draw: ({ out_ventas_mes }) => out_ventas_mes },
  Bonus: amount('out_bonus'),
  '+ Anual': extra('out_bonus_anual'),
  Recurrente: amount('out_recurrente'),
  Setups: extra('out_setups'),
  Premio: extra('out_premio'),
  Total: {
    width: '6.5rem',
    kind: 'amount',
    draw: ({ out_total }) => html`<span class="text-lg">${euros(out_total)}</span>`,
  },
  Pago: { width: '6.5rem', kind: 'buttons', draw: payment },
}

/**
 * Chooses by the settlement's state: pagado gives the date, pendiente the button to pay. Any other
 * state is drawn as a month still running, and a line without a settlement leaves the cell empty.
 */
function payment({ out_comercial_id }: Line) {
  const settlement = shown.settlements.find(({ comercial_id }) => comercial_id === out_comercial_id)
  if (settlement?.estado === 'pagado')
    return html`<span class="font-medium text-success">✓ ${dayOf(settlement.pagado_el)}</span>`
  if (settlement?.estado === 'pendiente')
    return html`<button class="btn btn-soft btn-success" @click=${() => markPaid(settlement.id)}>
      ${busyLabel(settlement.id, 'Pagar', 'Pagando…')}
    </button>`
  return settlement ? html`<span class="text-sm opacity-75">Mes en curso</span>` : nothing
}
