/**
 * Rows in columns. Where there is no room for them, as on a phone, each row is a block: whose it is, and below it every value
 * under the name of its column.
 *
 *   tableView(suppliers, {
 *     columns: {
 *       Proveedor: { draw: row => row.nombre, by: row => row.nombre },
 *       Deuda: { width: '7rem', kind: 'amount', draw: row => formatPrice(row.deuda), by: row => row.deuda },
 *       Acciones: { width: '3rem', kind: 'buttons', draw: row => iconButton('edit', 'Editar', () => openSupplier(row)) },
 *     },
 *     empty: 'No hay proveedores.',
 *   })
 *
 * `tableView` shows a list, with its search and its pages; `table` any other rows.
 */
import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { icon } from '../icon.ts'
import { type Frame, type List, listFrame, type Order, turn } from './list.ts'

interface Column<Row> {
  draw: (row: Row) => unknown
  /** Such as '7rem'. The columns without one share what is left. */
  width?: string
  /** Numbers and buttons stand to the right; amounts stand out too. */
  kind?: 'amount' | 'number' | 'buttons'
  /** A tap on its name puts the rows in order by this. */
  by?: (row: Row) => string | number | null
  /**
   * Where it stands on a phone, if not under its name: as the title of the block, which else is the first column; beside the
   * title; over the whole width; or not at all. What is `bare` says itself what it is.
   */
  phone?: 'title' | 'beside' | 'wide' | 'bare' | 'hidden'
}

/** By their names. */
type Columns<Row> = Record<string, Column<Row>>

interface Table<Row> {
  columns: Columns<Row>
  /** A tap on a row, other than on its buttons and fields. */
  open?: (row: Row) => unknown
  /** The ground of a row that stands out, such as 'bg-error/10'; empty for the usual one. */
  tint?: (row: Row) => string
  /** More than some seven columns: they need a wider screen. */
  isWide?: boolean
  /** For a table within a card: its rows are lines, not cards. */
  isInCard?: boolean
}

export function tableView<Row extends { id: string }>(
  list: List<Row>,
  { columns, open, tint, isWide, isInCard, ...frame }: Table<Row> & Omit<Frame<Row>, 'look' | 'compare'>,
) {
  const compare = list.sorted && comparing(columns, list.sorted)
  return listFrame(list, { skeleton: 'h-16', ...frame, look: 'grid gap-2', compare }, rows =>
    rows.length ? table(rows, { columns, open, tint, isWide, isInCard }, list) : nothing,
  )
}

/** Rows without a value come last. */
function comparing<Row>(columns: Columns<Row>, { by, isDown }: NonNullable<List<Row>['sorted']>): Order<Row> {
  const worth = columns[by]?.by
  if (!worth) return null
  return (one, other) => {
    const [a, b] = [worth(one), worth(other)]
    if (a === null || b === null) return Number(a === null) - Number(b === null)
    const order =
      typeof a === 'number' && typeof b === 'number'
        ? a - b
        : String(a).localeCompare(String(b), 'es', { numeric: true })
    return isDown ? -order : order
  }
}

// ---------------------------------------------------------------- drawing

/** What changes where there is room for the columns. */
const looks = {
  usual: {
    head: '@max-2xl:sr-only @2xl:grid @2xl:grid-cols-(--columns)',
    row: '@2xl:grid @2xl:grid-cols-(--columns) @2xl:items-center @2xl:py-2',
    cell: '@2xl:order-none @2xl:self-center',
    left: '@2xl:text-left',
    right: '@2xl:text-right',
    onPhone: '@2xl:hidden',
    hidden: '@max-2xl:hidden',
  },
  wide: {
    head: '@max-4xl:sr-only @4xl:grid @4xl:grid-cols-(--columns)',
    row: '@4xl:grid @4xl:grid-cols-(--columns) @4xl:items-center @4xl:py-2',
    cell: '@4xl:order-none @4xl:self-center',
    left: '@4xl:text-left',
    right: '@4xl:text-right',
    onPhone: '@4xl:hidden',
    hidden: '@max-4xl:hidden',
  },
}
type Look = (typeof looks)['usual']

const half = 'basis-[calc(50%-0.5rem)]'

/** On a phone. */
const places = {
  beside: '-order-1 self-center text-right',
  wide: 'basis-full',
  bare: `${half} self-center`,
  buttons: 'grow self-end text-right',
  named: half,
}

const kinds = { amount: 'money', number: 'tabular-nums', buttons: 'whitespace-nowrap' }

/** The roles say that it is a table also where its parts are drawn as blocks. */
export function table<Row extends { id: string }>(
  rows: Row[],
  { columns, open, tint, isWide, isInCard }: Table<Row>,
  list?: List<Row>,
) {
  const look = looks[isWide ? 'wide' : 'usual']
  const all = Object.entries(columns)
  const [title] = all.find(([, { phone }]) => phone === 'title') ?? all[0]
  const titleWidth = all.some(([, { phone }]) => phone === 'beside') ? 'basis-[55%]' : 'basis-full'
  const widths = all.map(([, { width = 'minmax(0,1fr)' }]) => width).join(' ')
  const line = (row: Row) => html`<tr
    class="flex flex-wrap gap-x-4 gap-y-2 px-4 py-3 ${look.row} ${isInCard ? '' : 'rounded-box'} ${tint?.(row) || (isInCard ? '' : 'bg-base-100')}
      ${open ? 'cursor-pointer hover:bg-base-200' : ''}"
    role="row"
    @click=${(event: Event) => isUsed(event) || open?.(row)}
  >
    ${all.map(([name, column]) =>
      name === title
        ? html`<th
            class="-order-2 min-w-0 grow self-center text-left font-medium wrap-anywhere ${titleWidth} ${look.cell}"
            role="rowheader"
            scope="row"
          >${open ? html`<button class="w-full cursor-pointer text-left" @click=${() => open(row)}>${column.draw(row)}</button>` : column.draw(row)}</th>`
        : cell(name, column, look, row),
    )}
  </tr>`
  return html`<div class="@container" style="--columns: ${widths}">
    ${
      list && all.some(([, { by }]) => by)
        ? html`<div class="pb-3 ${isInCard ? 'px-4' : ''} ${look.onPhone}">${orderOnPhone(list, columns)}</div>`
        : nothing
    }
    <table class="block" role="table">
      <thead class="block" role="rowgroup">
        <tr class="gap-x-4 px-4 pb-2 text-sm ${look.head}" role="row">
          ${all.map(([name, column]) => heading(name, column, look, list))}
        </tr>
      </thead>
      <tbody
        class=${isInCard ? 'block divide-y divide-base-300 border-t border-base-300' : 'grid gap-2'}
        role="rowgroup"
      >${repeat(rows, ({ id }) => id, line)}</tbody>
    </table>
  </div>`
}

/** Its buttons and fields have taps of their own. */
const isUsed = ({ target }: Event) => (target as Element).closest('button, a, input, select, label') !== null

function cell<Row>(name: string, { phone, kind, draw }: Column<Row>, look: Look, row: Row) {
  const place = phone ?? (kind === 'buttons' ? kind : 'named')
  const where = place === 'hidden' ? look.hidden : place === 'title' ? '' : places[place]
  return html`<td
    class="min-w-0 wrap-anywhere ${where} ${look.cell} ${kind ? `${kinds[kind]} ${look.right}` : look.left}"
    role="cell"
  >
    ${
      place === 'named'
        ? html`<span class="block font-sans text-sm font-normal opacity-75 ${look.onPhone}" aria-hidden="true">${name}</span>`
        : nothing
    }
    ${draw(row)}
  </td>`
}

function heading<Row>(name: string, column: Column<Row>, look: Look, list?: List<Row>) {
  const sorted = list?.sorted?.by === name ? list.sorted : undefined
  const order = sorted ? (sorted.isDown ? 'descending' : 'ascending') : nothing
  return html`<th
    class="min-w-0 font-normal opacity-75 ${column.kind ? look.right : 'text-left'}"
    role="columnheader"
    scope="col"
    aria-sort=${order}
  >${
    list && column.by
      ? html`<button class="-my-2 cursor-pointer py-2 hover:underline" data-every-tap @click=${() => sort(list, name, column)}>
          ${name}${icon(!sorted ? 'unfold_more' : sorted.isDown ? 'arrow_downward' : 'arrow_upward', 'ml-1 align-middle text-base')}
        </button>`
      : name
  }</th>`
}

/** Numbers begin with the largest. A second tap turns the order round. */
function sort<Row>(list: List<Row>, by: string, { kind }: Column<Row>) {
  const isDown = list.sorted?.by === by ? !list.sorted.isDown : Boolean(kind)
  turn(list, { sorted: { by, isDown } })
}

const orderOnPhone = <Row>(list: List<Row>, columns: Columns<Row>) => html`<select
  class="select w-full text-base"
  aria-label="Ordenar"
  @change=${({ target }: Event) => {
    const { value } = target as HTMLSelectElement
    sort(list, value, columns[value])
  }}
>
  <option value="" hidden>Ordenar por…</option>
  ${Object.keys(columns).map(name =>
    columns[name].by
      ? html`<option value=${name} .selected=${name === list.sorted?.by}>${name}</option>`
      : nothing,
  )}
</select>`
