/** Bulk changes: what is done to all selected products at once. */
import { html, nothing } from 'lit-html'
import type { Changes } from '../../../../domain/rows.ts'
import { backendClient } from '../../../shared/backend/index.ts'
import type { Answer } from '../../../shared/backend/rows.ts'
import { icon } from '../../../shared/icon.ts'
import { busyLabel, choice, confirmDelete, newForm, once, openForm } from '../../../shared/kit/index.ts'
import { showToast } from '../../../shared/toast.ts'
import { categories, products, stations } from '../../catalogue.ts'
import { clearSelection, selected } from './shown.ts'

/**
 * Drawn only while something is selected, and counted anew at each drawing.
 */
export function bulkBar() {
  const count = selected().length
  if (!count) return nothing
  return html`<div
    class="sticky bottom-20 z-10 mx-auto mt-4 flex w-fit max-w-full flex-wrap items-center justify-center gap-2 rounded-box bg-neutral p-2 pl-4
      text-neutral-content shadow-lg lg:bottom-4"
    role="region"
    aria-label="Items Seleccionados"
    data-at-foot
  >
    <p class="flex-1 whitespace-nowrap"><b class="money text-xl">${count}</b> Items Seleccionados</p>
    <button class="btn btn-ghost btn-square order-1 text-neutral-content hover:text-base-content sm:order-3" aria-label="Quitar la selección" @click=${clearSelection}>
      ${icon('close')}
    </button>
    <button class="btn order-2 max-sm:flex-1" @click=${openBulkEdit}>${icon('edit')} Editar Masivo</button>
    <button class="btn order-2 max-sm:flex-1" @click=${deleteSelected}>
      ${busyLabel(deleteSelected, [icon('delete'), ' Eliminar'], 'Eliminando…')}
    </button>
  </div>`
}

/** An address holds the ids of some hundred rows. */
const atOnce = 100

/** Returns the first error; what had been done before it stays, and a retry does no harm. */
async function forSelected(work: (ids: string[]) => PromiseLike<Answer<unknown>>) {
  // The ids are taken once, before the first request, so a selection changed meanwhile cannot
  // shift the portions.
  const ids = selected().map(({ id }) => id)
  // 250 ids make three requests: places 0 to 99, 100 to 199 and 200 to 249. `slice` stops at the
  // end by itself, and an empty selection makes no request at all.
  for (let from = 0; from < ids.length; from += atOnce) {
    // Each portion waits for the one before it, so nothing after a refused portion is sent.
    // Undefined is returned when all went well.
    const { error } = await work(ids.slice(from, from + atOnce))
    if (error) return error
  }
}

/**
 * The function itself is the key for `once` and for `busyLabel` in the bar, which is how the
 * button knows that its own work is running.
 */
async function deleteSelected() {
  const count = selected().length
  const question = `¿Estás seguro de eliminar ${count} productos seleccionados?`
  if (!(await confirmDelete(question, '🗑️', 'Eliminar todo'))) return
  await once(deleteSelected, async () => {
    const error = await forSelected(ids => backendClient.from('productos').delete().in('id', ids))
    // After an error the selection stays, so that the same products can be tried again.
    if (error) showToast(`Error: ${error.message}`, 'error', 6000)
    else clearSelection()
    // Read after an error as well, because portions before the refused one are already deleted.
    await products.load()
  })
}

// ---------------------------------------------------------------- one change for all

const noStation = 'ninguna'

/**
 * In each of the three fields the empty choice means "leave as it is", so the form starts without
 * any change.
 */
async function openBulkEdit() {
  const form = newForm('bulk', { categoria: '', estacion: '', estado: '' })
  const named = (rows: { id: string; nombre: string }[] | null) =>
    Object.fromEntries((rows ?? []).map(({ id, nombre }) => [id, nombre]))
  const stored = await openForm(form, {
    title: 'Edición Masiva',
    quick: true,
    button: 'Aplicar Cambios',
    fields: () => html`
      <p class="opacity-75">${selected().length} productos seleccionados</p>
      ${choice(form, 'categoria', {
        label: 'Cambiar Categoría',
        options: { '': 'No cambiar', ...named(categories.rows) },
      })}
      ${choice(form, 'estacion', {
        label: 'Cambiar Estación KDS',
        options: { '': 'No cambiar', [noStation]: 'Ninguna (General)', ...named(stations.rows) },
      })}
      ${choice(form, 'estado', {
        label: 'Estado de Disponibilidad',
        options: { '': 'Mantener', activos: 'Activos', inactivos: 'Inactivos' },
      })}`,
    async save() {
      const changes = asChanges(form.values)
      // With nothing chosen no request is sent, and the selection stays.
      if (!Object.keys(changes).length) return { error: null }
      const error = await forSelected(ids => backendClient.from('productos').update(changes).in('id', ids))
      if (!error) {
        clearSelection()
        return { error: null }
      }
      // The refusal is kept on the form because the line after `openForm` looks at it: earlier
      // portions may be stored although the whole was refused, so the products are read again.
      form.refusal = `Error al actualizar: ${error.message}`
      return null
    },
  })
  if (stored || form.refusal) await products.load()
}

/**
 * Only fields with a choice become columns, since spreading an empty string adds nothing. The test
 * is on `estacion` and not on `estacion_id`, because null is a value to be stored: "ninguna" gives
 * `estacion_id: null` and an empty `estaciones_ids`, while an empty choice leaves both out.
 * "inactivos" gives `activo: false`.
 */
function asChanges({ categoria, estacion, estado }: Record<string, string>): Changes['productos'] {
  const estacion_id = estacion === noStation ? null : estacion
  return {
    ...(categoria && { categoria_id: categoria }),
    ...(estacion && { estacion_id, estaciones_ids: estacion_id ? [estacion_id] : [] }),
    ...(estado && { activo: estado === 'activos' }),
  }
}
