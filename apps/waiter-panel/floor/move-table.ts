/** Moves a table's guests to a free table, or joins them with those of a busy one. */
import { html, nothing } from 'lit-html'
import { byNumber, isWall, tableLabel } from '../../../domain/tables.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { redraw } from '../../shared/draw.ts'
import { modal } from '../../shared/modal.ts'
import { tellCashiers } from '../cashiers.ts'
import { fetchData } from '../data.ts'
import { selectedTable } from '../live.ts'
import { once } from '../once.ts'
import { moveCart, mustWait } from '../order/cart.ts'
import { closeViewOf } from '../order/order.ts'
import { settleCarts } from '../order/settle.ts'
import { type MoveTarget, page } from '../state.ts'
import { waiterToast } from '../toast.ts'

export async function openChangeTableCamarero() {
  const { tableId } = page
  if (!tableId) return waiterToast('⚠️ No hay mesa activa.')
  Object.assign(page, { dialog: 'move-table', moveTargets: 'loading', moveTargetId: '' })
  redraw()
  const { data, error } = await backendClient
    .from('mesas')
    .select('id, numero_mesa, salon_id, estado, forma')
    .eq('local_id', page.restaurantId)
    .in('estado', ['libre', 'ocupada'])
  const bar = page.rooms.find(room => room.es_virtual)?.id
  const isTarget = (table: MoveTarget) => table.id !== tableId && table.salon_id !== bar && !isWall(table)
  page.moveTargets = error ? 'failed' : data.filter(isTarget).sort(byNumber)
  if (error) waiterToast('❌ Error al obtener mesas')
  redraw()
}

export function closeChangeTableCamarero() {
  page.dialog = null
  redraw()
}

export const confirmChangeTableCamarero = () => once('moving', move)

async function move() {
  const target =
    Array.isArray(page.moveTargets) && page.moveTargets.find(({ id }) => id === page.moveTargetId)
  if (!target) return waiterToast('⚠️ Selecciona una mesa destino')
  const { tableId } = page
  if (!tableId || mustWait(tableId)) return
  const join = target.estado === 'ocupada'
  const origin = selectedTable()
  if (join && !confirm(joinQuestion(origin ? tableLabel(origin) : '?', tableLabel(target)))) return
  const { error } = await backendClient.rpc('rpc_cambiar_mesa', {
    p_mesa_origen: tableId,
    p_mesa_destino: target.id,
    p_juntar: join,
  })
  if (error) {
    console.error('[CambiarMesa] Error confirm:', error)
    waiterToast(`❌ Error: ${error.message}`, 4000)
    // the tables have changed since they were listed
    return error.code === 'network' ? undefined : openChangeTableCamarero()
  }
  await settleCarts() // two carts become one order: what has been stored of either is taken out first
  moveCart(tableId, target.id)
  tellCashiers('force_sync', { mesa_id: target.id, source: 'cambiar_mesa' })
  waiterToast(join ? '✅ Mesas juntadas correctamente' : '✅ Comandas movidas a la nueva mesa')
  closeChangeTableCamarero()
  closeViewOf(tableId)
  fetchData()
}

const joinQuestion = (origin: string, target: string) =>
  `¿Juntar Mesa ${origin} con Mesa ${target}?\n\n` +
  `Las comandas de la mesa ${origin} se trasladarán a la mesa ${target} (que ya está ocupada). ` +
  `La mesa ${origin} quedará libre.`

export function moveTableDialog() {
  const moving = page.underWay.has('moving')
  return modal({
    title: 'Cambiar Mesa',
    close: closeChangeTableCamarero,
    body: html`<label class="grid gap-2">
      <span class="text-sm opacity-70">Selecciona Mesa Libre</span>
      <select
        class="select select-xl w-full"
        .value=${page.moveTargetId}
        @change=${({ target }: Event) => {
          page.moveTargetId = (target as HTMLSelectElement).value
          redraw()
        }}
      >
        ${targetOptions()}
      </select>
    </label>`,
    actions:
      page.moveTargets === 'failed'
        ? html`<button class="btn btn-lg btn-block" @click=${openChangeTableCamarero}>Reintentar</button>`
        : html`<button class="btn btn-primary btn-lg btn-block" ?disabled=${moving} @click=${confirmChangeTableCamarero}>
            ${moving ? html`<span class="loading loading-spinner"></span>` : nothing} Mover a nueva mesa
          </button>`,
  })
}

function targetOptions() {
  const targets = page.moveTargets
  if (targets === 'loading') return html`<option value="">Cargando mesas...</option>`
  if (targets === 'failed') return html`<option value="">Error al cargar mesas</option>`
  if (!targets.length) return html`<option value="">No hay mesas disponibles</option>`
  const group = (label: string, estado: string, state: string) => {
    const tables = targets.filter(table => table.estado === estado)
    return tables.length
      ? html`<optgroup label=${label}>
          ${tables.map(table => html`<option value=${table.id}>Mesa ${tableLabel(table)} (${state})</option>`)}
        </optgroup>`
      : nothing
  }
  return html`<option value="" disabled selected>Elige una mesa...</option>
    ${group('Cambiar a mesa libre', 'libre', 'libre')}
    ${group('Juntar con mesa ocupada', 'ocupada', 'ocupada — juntar')}`
}
