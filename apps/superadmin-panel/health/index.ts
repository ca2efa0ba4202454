/** Which restaurants use the service well, and which are drifting away. */
import { html } from 'lit-html'
import { figureCard } from '../../shared/console/figure-card.ts'
import type { ConsoleView } from '../../shared/console/index.ts'
import { stateBadge } from '../../shared/console/state-badge.ts'
import { wholeEuros } from '../../shared/console/written.ts'
import { publish } from '../../shared/handlers.ts'
import { icon } from '../../shared/icon.ts'
import { searchField } from '../../shared/kit/index.ts'
import { turn } from '../../shared/kit/list.ts'
import { tabButtons } from '../../shared/kit/tab-buttons.ts'
import { tableView } from '../../shared/kit/table.ts'
import { openHealthModal } from './reasons.ts'
import {
  countOf,
  type Health,
  loadHealthScores,
  lookOf,
  type State,
  scoreMark,
  scores,
  states,
} from './scores.ts'

/**
 * Shows the restaurants' health as one figure per state and a table that can be narrowed by state
 * and by search. The rows come from `scores`; the chosen state is kept here in `shown`, which the
 * tab buttons set through filterHealth and the table's filter reads. Opening a row hands its id to
 * openHealthModal, which explains the score.
 */
let shown: State | 'todos' = 'todos'

/**
 * The new state is stored before turn is called, so whatever is drawn from then on already uses
 * it.
 */
function filterHealth(filter: typeof shown) {
  shown = filter
  turn(scores, {})
}
publish({ filterHealth })

/**
 * Object.entries gives its keys as plain strings; the cast brings back the state names.
 */
const entries = Object.entries(states) as [State, (typeof states)[State]][]
const filters = {
  todos: 'Todos',
  ...Object.fromEntries(entries.map(([state, { all }]) => [state, all])),
} as Record<State | 'todos', string>

export const health: ConsoleView = {
  key: 'health',
  label: 'Health Score',
  short: 'Salud',
  title: 'Health Score',
  sign: 'monitor_heart',
  // Adds up the two worst states: 3 at risk and 2 critical make 5. It is 0 before the rows are
  // read.
  waiting: () => countOf('en_riesgo') + countOf('critico'),
  open: loadHealthScores,
  // The figures do not look at `shown`, so they still cover every state when a tab narrows the
  // table.
  draw: () => html`
    <div class="mb-6 grid grid-cols-2 gap-3 lg:grid-cols-4 lg:gap-4">
      ${entries.map(([state, { all, from }]) => figureCard(all, scores.rows ? countOf(state) : '—', from))}
    </div>
    <div class="mb-4 flex flex-wrap items-center gap-3">
      ${tabButtons('Estado', filters, shown, filterHealth)}
      ${searchField(scores, 'Buscar restaurante...', { look: 'flex-1 basis-48 sm:max-w-72' })}
    </div>
    ${tableView(scores, {
      columns,
      open: ({ id }) => openHealthModal(id),
      filter: ({ estado }) => shown === 'todos' || estado === shown,
      loading: 'Cargando salud de clientes...',
      failed: 'Error cargando datos:',
      empty: 'Sin resultados',
      sign: 'monitor_heart',
      isWide: true,
    })}`,
}

/**
 * The type is taken from tableView's own parameter, so the callbacks know the fields of a Health
 * row. Where a column has `by`, it returns the bare value, apart from the text or markup that
 * `draw` makes of it.
 */
const columns: Parameters<typeof tableView<Health>>[1]['columns'] = {
  Local: {
    draw: ({ nombre, owner_email }) => html`<b class="font-semibold">${nombre || '—'}</b>
      <span class="block text-sm font-normal opacity-75">${owner_email}</span>`,
    by: ({ nombre }) => nombre,
  },
  Score: {
    width: '5rem',
    phone: 'beside',
    draw: restaurant => html`<span class="inline-grid">${scoreMark(restaurant)}</span>`,
    by: ({ score }) => score,
  },
  Estado: {
    width: '8rem',
    draw: restaurant => {
      const { label, badge } = lookOf(restaurant)
      return stateBadge([label, badge])
    },
  },
  'Comandas 7d': {
    width: '7.5rem',
    kind: 'number',
    draw: ({ metricas }) => metricas.comandas_7d,
    by: ({ metricas }) => metricas.comandas_7d,
  },
  'Comandas 30d': {
    width: '8rem',
    kind: 'number',
    draw: ({ metricas }) => metricas.comandas_30d,
    by: ({ metricas }) => metricas.comandas_30d,
  },
  '€ 30d': {
    width: '7rem',
    kind: 'number',
    draw: ({ metricas }) => wholeEuros(metricas.pagos_30d_total, metricas.simbolo),
    by: ({ metricas }) => metricas.pagos_30d_total,
  },
  'Días sin act.': {
    width: '7rem',
    kind: 'number',
    // Null means no activity at all and reads 'nunca'; 0 is a real value and reads '0d'.
    draw: ({ metricas: { dias_sin_actividad: days } }) => html`<span class="font-semibold ${urgencyOf(days)}">
      ${days === null ? 'nunca' : `${days}d`}
    </span>`,
    by: ({ metricas }) => metricas.dias_sin_actividad,
  },
  '': { width: '1.5rem', phone: 'hidden', draw: () => icon('chevron_right', 'opacity-60') },
}

/**
 * Null is tested first, so never active counts as badly as long inactive. From 14 days it is red,
 * from 7 to 13 a warning, below 7 green: 13 still warns, 14 does not.
 */
const urgencyOf = (days: number | null) =>
  days === null || days >= 14 ? 'text-error' : days >= 7 ? 'text-warning' : 'text-success'
