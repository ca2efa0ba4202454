/** Adds what is ordered again and again. */
import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { notYetIn, recurringProducts, usualOrder, type Wanted } from '../../../../domain/purchasing.ts'
import { inField, typedQuantity } from '../../../../domain/typed-number.ts'
import { backendClient } from '../../backend/index.ts'
import { redraw } from '../../draw.ts'
import { icon } from '../../icon.ts'
import { idempotencyKey } from '../../idempotency-key.ts'
import { busyLabel, numberInput, once, openDialog } from '../../kit/index.ts'
import { showToast } from '../../toast.ts'
import { office } from '../state.ts'
import { addLines, buying, tell } from './order.ts'

/**
 * Finds the recurring products that are not yet in the open draft and puts them into the order.
 * `generarPedidoRecurrente` makes one row per product, with an id and the quantity as editable
 * text, then adds them at once or hands them to a dialog, as `buying.how.choosesRecurring` says.
 * Both ways end in `add`, which sends the lines and tells the user what came of it. In the dialog
 * the typed text lives on the row itself and becomes a number only when something is added.
 */
interface Row extends Wanted {
  id: string
  nombre: string
  typed: string
}

export const generarPedidoRecurrente = () =>
  once('recurring', async () => {
    const { how, order, lines } = buying
    // Only where the user can choose are past orders asked as well; otherwise the ingredients
    // marked `es_recurrente` are taken, each with its usual order.
    const products = how.choosesRecurring
      ? await allRecurring()
      : office.ingredients
          .filter(one => one.es_recurrente)
          .map(one => ({ nombre: one.nombre, ...usualOrder(one) }))
    if (!products.length) return showToast(how.words.noRecurring, 'error')
    // what was sent before is ordered anew
    const rows = notYetIn(order?.estado === 'borrador' ? lines : [], products).map(one => ({
      id: idempotencyKey(),
      typed: inField(one.cantidad),
      ...one,
    }))
    // Products were found but no row is left, so all of them stand in the draft: no error, only a
    // hint.
    if (!rows.length) return showToast(how.words.recurringThere, 'info')
    // The dialog is not awaited, so the 'recurring' step ends while it is still open.
    if (how.choosesRecurring) void chooseRecurring(rows)
    else await add(rows, count => `${count} recurrentes añadidos ✓`)
  })

/** When past orders cannot be read, what is usual is still known. */
async function allRecurring() {
  const { data } = await backendClient.rpc('compras_recurrentes', { p_local_id: office.restaurantId })
  return recurringProducts(office.ingredients, data ?? [])
}

/**
 * Text that gives no number counts as 0, which `addOne` refuses and `addAll` leaves out.
 */
const quantityIn = ({ typed }: Row) => typedQuantity(typed) ?? 0

/** True once the lines are in the order. `words` tell how many somebody else had not added already. */
async function add(rows: Row[], words: (count: number) => string) {
  // `nombre` and `typed` serve only this page and are taken off. The id stays, so a row that is
  // tried again after an error goes out under the same id.
  const { data, error } = await addLines(
    rows.map(({ nombre, typed, ...line }) => ({ ...line, es_recurrente: true })),
    true,
  )
  if (error) tell(error)
  else if (data.length) showToast(words(data.length))
  else showToast(buying.how.words.recurringThere, 'info')
  // This is also true when `data` is empty, so a row that somebody else has added leaves the
  // dialog too.
  return !error
}

/**
 * `rows` shrinks as products are added one by one, while `all` stays the same array and serves as
 * the key that `once` and `busyLabel` share.
 */
function chooseRecurring(all: Row[]) {
  let rows = all
  return openDialog(close => {
    const addOne = (row: Row) =>
      once(row, async () => {
        const cantidad = quantityIn(row)
        if (cantidad <= 0) return showToast('Pon una cantidad mayor que 0', 'error')
        // A copy with the typed quantity is sent. After an error the row stays in the list with
        // its text.
        if (!(await add([{ ...row, cantidad }], () => `${row.nombre} añadido ✓`))) return
        rows = rows.filter(one => one !== row)
        if (rows.length) redraw()
        else close()
      })
    const addAll = () =>
      once(all, async () => {
        // Rows typed as 2, 0 and something unreadable send one line, with 2. Rows that were added
        // singly before are no longer in `rows`.
        const chosen = rows
          .map(row => ({ ...row, cantidad: quantityIn(row) }))
          .filter(row => row.cantidad > 0)
        if (!chosen.length)
          return showToast('Pon cantidad > 0 en al menos un producto para añadirlo', 'error')
        const words = (count: number) =>
          count === 1 ? '1 producto añadido ✓' : `${count} productos añadidos ✓`
        if (await add(chosen, words)) close()
      })
    return {
      title: 'Productos recurrentes',
      close: () => close(),
      size: 'large',
      body: html`<p class="pb-2 opacity-75">Edita cantidades. Pon 0 para excluir.</p>
        <ul class="divide-y divide-base-300">
          ${repeat(
            rows,
            row => row.id,
            row => entry(row, () => addOne(row)),
          )}
        </ul>`,
      actions: html`
        <button class="btn btn-ghost btn-lg" @click=${() => close()}>Cancelar</button>
        <button class="btn btn-primary btn-lg max-sm:flex-1" @click=${addAll}>${busyLabel(all, 'Añadir todos', 'Añadiendo…')}</button>`,
    }
  })
}

/**
 * Typing writes to the row without a redraw. A redraw after another row was added therefore still
 * shows what was typed here.
 */
const entry = (row: Row, add: () => void) => html`<li class="flex items-center gap-2 py-2">
  <label class="flex min-w-0 flex-1 items-center gap-3">
    <span class="min-w-0 flex-1 leading-tight">
      <span class="font-medium wrap-anywhere 2xl:text-xl">${row.nombre}</span>
      ${row.unidad ? html`<span class="block text-sm uppercase opacity-75">${row.unidad}</span>` : nothing}
    </span>
    ${numberInput({
      value: row.typed,
      look: 'h-12 w-24 text-lg',
      typed: text => {
        row.typed = text
      },
    })}
  </label>
  <button class="btn btn-square h-12 w-12" title="Añadir solo este" aria-label="Añadir solo este: ${row.nombre}" @click=${add}>
    ${icon('add')}
  </button>
</li>`
