/** Products on documents that the catalogue may have under another name: the owner says which. */
import { html } from 'lit-html'
import type { Rows } from '../../../../domain/rows.ts'
import { backendClient } from '../../../shared/backend/index.ts'
import { icon } from '../../../shared/icon.ts'
import { isBusy, listView, newList, once, openDialog } from '../../../shared/kit/index.ts'
import { showToast } from '../../../shared/toast.ts'
import { page } from '../../state.ts'
import { gdRefreshAlerts } from '../alerts.ts'
import { gdMoney } from '../money.ts'

/**
 * Lists the document lines that wait for a decision and lets the owner settle each one in a
 * dialog. A card opens the dialog with the suggested products, the choice is sent to the backend,
 * and then the dialog closes, the caller's `settled` runs and the alerts are refreshed. `settled`
 * is handed in by the catalogue tab, which imports this module, so nothing here has to import the
 * tab in return.
 */
type Line = Pick<Rows['factura_lineas'], 'producto_nombre' | 'precio_unitario' | 'cantidad' | 'unidad'>

/**
 * `candidatos_sugeridos` is cast to this shape in the dialog without a check at run time. If the
 * stored fields change, these names have to be changed by hand.
 */
interface Candidate {
  producto_catalogo_id: string
  nombre: string
  precio_ultimo: number | null
  unidad_base: string | null
  /** From 0 to 1. */
  similaridad: number
}

export const pendingMatches = newList({
  read: () =>
    backendClient
      .from('factura_linea_matches_pendientes')
      .embedding<{ factura_lineas: Line }>()
      .select('id, candidatos_sugeridos, factura_lineas(producto_nombre, precio_unitario, cantidad, unidad)')
      .eq('local_id', page.adminLocalId)
      .eq('estado', 'pendiente')
      .order('creado_el', { ascending: false }),
})
type Match = NonNullable<typeof pendingMatches.rows>[number]

/**
 * The view does not reload anything itself: `settled` is passed through to the dialog, which calls
 * it once a choice has been dealt with.
 */
export const pendingView = (settled: () => unknown) =>
  listView(pendingMatches, {
    draw: match => html`<button
      class="card w-full cursor-pointer flex-row items-center gap-4 bg-base-100 px-4 py-3 text-left"
      @click=${() => gdOpenMatchModal(match, settled)}
    >
      <span class="min-w-0 flex-1">
        <span class="font-medium wrap-anywhere">${match.factura_lineas.producto_nombre || '—'}</span>
        <span class="block text-sm opacity-75">
          ${gdMoney(match.factura_lineas.precio_unitario)} · ${match.factura_lineas.unidad}
        </span>
      </span>
      <span class="shrink-0">🔎 Revisar</span>
      ${icon('arrow_forward')}
    </button>`,
    look: 'grid gap-2',
    skeleton: 'h-16',
    empty: 'Sin pendientes. Todo el catálogo está al día.',
    sign: 'task_alt',
  })

/**
 * Each suggestion is a button with its similarity as a whole percentage, so 0.874 is shown as 87%.
 * The last button stands for none of them and passes null instead of a product id.
 */
async function gdOpenMatchModal(match: Match, settled: () => unknown) {
  const { producto_nombre, precio_unitario } = match.factura_lineas
  await openDialog(close => {
    // Called while the dialog is drawn, it only returns the click handler. If it did the work
    // directly, drawing the buttons would already settle the match.
    const choose = (id: string | null) => async () => {
      // Awaited first, so the dialog stays open while the backend works and the list is read only
      // after the answer. A refusal is told by a toast and does not throw, so the steps below run
      // then too, and a match that is still pending comes back with the reload.
      await gdResolverMatch(match.id, id)
      close()
      settled()
      gdRefreshAlerts()
    }
    return {
      title: 'Revisar match de producto',
      close,
      body: html`<div class="grid gap-3 pb-5" aria-busy=${isBusy(match.id)}>
        <p class="font-medium wrap-anywhere">${producto_nombre} — ${gdMoney(precio_unitario)}</p>
        <p>¿Es el mismo producto que alguno de estos del catálogo?</p>
        ${(match.candidatos_sugeridos as Candidate[]).map(
          ({ producto_catalogo_id, nombre, precio_ultimo, unidad_base, similaridad }) => html`<button
            class="btn h-auto min-h-14 flex-nowrap justify-start gap-3 py-2 text-left font-normal"
            @click=${choose(producto_catalogo_id)}
          >
            <span class="min-w-0 flex-1">
              <b class="font-medium wrap-anywhere">${nombre}</b>
              <span class="block text-sm opacity-75">
                Precio anterior: ${precio_ultimo ? gdMoney(precio_ultimo) : '—'} · ${unidad_base || 'ud'}
              </span>
            </span>
            <span class="badge badge-primary">${Math.round(similaridad * 100)}%</span>
          </button>`,
        )}
        <button class="btn h-auto min-h-12 py-2" @click=${choose(null)}>❌ Ninguno — crear producto nuevo</button>
      </div>`,
    }
  })
}

/**
 * The match id is the busy key as well, the one `isBusy` asks for in the dialog.
 */
const gdResolverMatch = (p_match_id: string, p_producto_id: string | null) =>
  once(p_match_id, async () => {
    // The arguments go by name through the shorthand, so renaming `p_match_id` or `p_producto_id`
    // here would change what the database function receives.
    const { error } = await backendClient.rpc('resolver_match_pendiente', { p_match_id, p_producto_id })
    if (error) showToast(`Error al vincular: ${error.message}`, 'error')
    else
      showToast(
        p_producto_id ? 'Producto vinculado correctamente' : 'Se creará un producto nuevo en próxima factura',
      )
  })
