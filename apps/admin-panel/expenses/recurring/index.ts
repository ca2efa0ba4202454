/** Expenses that come back with the same amount, such as the rent. The backend enters them when they are due. */
import { html, nothing } from 'lit-html'
import { fullDate } from '../../../../domain/calendar.ts'
import type { Rows } from '../../../../domain/rows.ts'
import { backendClient } from '../../../shared/backend/index.ts'
import { publish } from '../../../shared/handlers.ts'
import { icon, iconButton } from '../../../shared/icon.ts'
import { idempotencyKey } from '../../../shared/idempotency-key.ts'
import { busyLabel, deleteRow, listView, newList, once } from '../../../shared/kit/index.ts'
import { showToast } from '../../../shared/toast.ts'
import { page } from '../../state.ts'
import { categoryName, loadGastosCategorias } from '../categories.ts'
import { gdMoney } from '../money.ts'
import type { Tab } from '../tab.ts'
import { gdOpenRecurrenteModal } from './form.ts'

type Recurring = Rows['gastos_recurrentes']

/**
 * The one list that the tab draws and that each action here loads again. `read` is a function, so
 * each load asks for the restaurant that is chosen at that moment; the newest expenses come first.
 */
const recurring = newList<Recurring>({
  read: () =>
    backendClient
      .from('gastos_recurrentes')
      .select()
      .eq('local_id', page.adminLocalId)
      .order('creado_el', { ascending: false }),
})

async function add() {
  // A form that ends without a stored expense leaves the list as it is, with no message.
  if (!(await gdOpenRecurrenteModal())) return
  showToast('Gasto recurrente guardado')
  recurring.load()
}

/** Of expenses whose answer was lost: the next tap asks for the same one, not for another. */
const unanswered = new Map<string, string>()

/**
 * Runs under the expense's id, the same key that `busyLabel` gets in the card and that pausing
 * uses, so the button can tell which expense is being worked on.
 */
const gdGenerarRecurrente = (id: string) =>
  once(id, async () => {
    // A first tap makes a key; if the call fails, the next tap finds that key here and sends it
    // again, so the backend can recognise the same request. After a success the key is gone, and
    // another tap asks for a further expense.
    const key = unanswered.get(id) ?? idempotencyKey()
    // Kept before the call is made, since afterwards it would be too late for an answer that never
    // arrives.
    unanswered.set(id, key)
    const { data, error } = await backendClient.rpc('rpc_generar_gasto', {
      p_recurrente_id: id,
      p_clave: key,
    })
    // Leaving here keeps the key in `unanswered`, which is what makes a repeated tap the same
    // request.
    if (error) return showToast(`Error: ${error.message}`, 'error')
    unanswered.delete(id)
    // The name comes from the list as it stands before it is loaded again; the total is the one
    // the backend answered with, not the one worked out for the card.
    const name = recurring.rows?.find(one => one.id === id)?.nombre
    showToast(`Gasto "${name}" registrado por ${gdMoney(data.total)}`)
    await recurring.load()
  })

const gdToggleRecurrente = (id: string, activo: boolean) =>
  once(id, async () => {
    // The filter on the id limits the change to this one expense; `activo` is the state wanted,
    // not the one it has now.
    const { error } = await backendClient.from('gastos_recurrentes').update({ activo }).eq('id', id)
    if (error) showToast(`Error: ${error.message}`, 'error')
    // The list is loaded after a failure too, so the card shows what is stored and not what was
    // asked for.
    await recurring.load()
  })

const gdDeleteRecurrente = (id: string) =>
  deleteRow(
    'gastos_recurrentes',
    id,
    '¿Eliminar este recurrente? (no borra los gastos ya generados)',
    recurring,
  )

// Under `gdOpenRecurrenteModal` stands `add` and not the imported form, so whoever calls it by
// that name also gets the message and the renewed list.
publish({
  gdLoadRecurrentes: recurring.load,
  gdOpenRecurrenteModal: add,
  gdGenerarRecurrente,
  gdToggleRecurrente,
  gdDeleteRecurrente,
})

// ---------------------------------------------------------------- drawing

export const recurringTab: Tab = {
  // Both loads run side by side; the cards need the categories to turn `categoria_id` into a name.
  open: () => Promise.all([loadGastosCategorias(), recurring.load()]),
  draw: () => html`
    <div class="mb-5 flex flex-wrap items-end gap-x-6 gap-y-3">
      <div class="min-w-0 flex-1 basis-72">
        <h2 class="text-lg font-semibold">Gastos recurrentes</h2>
        <p class="opacity-75">
          Plantillas que se generan automáticamente cada mes (alquiler, luz, gas, internet...)
        </p>
      </div>
      <button class="btn btn-primary" @click=${add}>${icon('add')} Nuevo recurrente</button>
    </div>
    ${listView(recurring, {
      draw: card,
      look: 'grid gap-4 md:grid-cols-2 2xl:grid-cols-3',
      skeleton: 'h-40',
      empty: 'Sin gastos recurrentes configurados',
      sign: 'event_repeat',
      next: html`<p class="opacity-75">Crea uno para que se genere automáticamente cada mes</p>`,
    })}`,
}

/**
 * The amount shown includes the tax, though the row holds it without: a base of 100 at 21 % is
 * drawn as 100 × 1.21, so 121. A missing day is shown as day 1, and the line about the last time
 * appears only once there was one.
 */
const card = (expense: Recurring) => {
  const { id, nombre, activo, frecuencia, dia_del_mes, importe_base, iva_pct, ultimo_generado_en } = expense
  return html`<article class="card h-full gap-3 bg-base-100 p-4" aria-label=${nombre}>
    <div class="flex items-start gap-2">
      <div class="min-w-0 flex-1">
        <h3 class="text-lg font-semibold wrap-anywhere">${nombre}</h3>
        <p class="wrap-anywhere opacity-75">${categoryName(expense.categoria_id) ?? 'Sin categoría'}</p>
      </div>
      <span class="badge ${activo ? 'badge-success' : 'badge-ghost'}">${activo ? 'ACTIVO' : 'PAUSADO'}</span>
    </div>
    <div class="mt-auto flex flex-wrap items-end justify-between gap-x-4 gap-y-1">
      <p>
        <span class="block text-sm opacity-75">Importe</span>
        <b class="money text-2xl">${gdMoney(importe_base * (1 + iva_pct / 100))}</b>
      </p>
      <p class="text-right text-sm opacity-75">
        ${frecuencia} · Día ${dia_del_mes ?? 1}
        ${
          ultimo_generado_en
            ? html`<span class="block">Último: ${fullDate(ultimo_generado_en)}</span>`
            : nothing
        }
      </p>
    </div>
    <div class="flex gap-2">
      <button class="btn btn-primary flex-1" @click=${() => gdGenerarRecurrente(id)}>
        ${busyLabel(id, 'Generar ahora', 'Generando…')}
      </button>
      <button class="btn" @click=${() => gdToggleRecurrente(id, !activo)}>${activo ? 'Pausar' : 'Activar'}</button>
      ${iconButton('delete', `Eliminar: ${nombre}`, () => gdDeleteRecurrente(id))}
    </div>
  </article>`
}
