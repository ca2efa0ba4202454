/** The diners: how many sit down when a table is opened, and how many they are later. */
import { html } from 'lit-html'
import { tableLabel } from '../../../domain/tables.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { changeDiners, dinersAt } from '../../shared/dining-room/diners.ts'
import { clearPax, dinersPad, typedPax } from '../../shared/dining-room/diners-pad.ts'
import { tables } from '../../shared/dining-room/live.ts'
import type { Table } from '../../shared/dining-room/records.ts'
import { restaurant } from '../../shared/dining-room/restaurant.ts'
import { tellOthers } from '../../shared/dining-room/sync.ts'
import { iconButton } from '../../shared/icon.ts'
import { busyLabel, isBusy, once } from '../../shared/kit/index.ts'
import { session } from '../../shared/session.ts'
import { earlierGuests } from '../order/earlier-guests.ts'
import { openComanderoView } from '../order/open.ts'
import { _waiterCheckCajaAbierta } from '../register.ts'
import { page } from '../state.ts'
import { openStates, selectedTable } from '../table-at-hand.ts'
import { waiterToast } from '../toast.ts'
import { showFloor } from './rooms.ts'

/**
 * Sets the table that abrirMesa will open and empties the keypad, or the number typed for the last
 * guests would still stand there for these.
 */
export function askDiners(table: Table) {
  page.tableId = table.id
  page.screen = 'diners'
  clearPax()
}

export const closePaxView = () => showFloor()

/** The number on the keypad; nobody sits down alone with nobody. */
export const typedDiners = () => typedPax() || 1

// ---------------------------------------------------------------- opening

export const abrirMesa = () =>
  once('opening-table', async () => {
    // The table is fixed before the check is awaited, so going to another one meanwhile does not
    // change which is opened. The number of diners is read after it.
    const { tableId } = page
    if (tableId && (await _waiterCheckCajaAbierta())) await open(tableId, typedDiners())
  })

async function open(mesa_id: string, diners: number) {
  const local_id = restaurant.id
  const opening = { p_mesa_id: mesa_id, p_local_id: local_id, p_pax: diners }
  const { data, error } = await backendClient.rpc('rpc_abrir_mesa', opening)
  // Success is told by the session's id and not by the absence of an error, since storeEmptyOrder
  // cannot do without that id.
  if (!data?.sesion?.id)
    return alert(`Error al abrir la mesa: ${error?.message ?? 'rpc_abrir_mesa no devolvió sesión'}`)
  const { sesion, ya_abierta, mesa } = data
  // The number in the answer wins over the keypad: with 2 typed and 4 answered, the table has 4. A
  // missing number or 0 falls back to what was typed.
  const pax = data.pax || diners
  tellOthers('force_sync', { mesa_id, source: 'abrir_mesa' })
  tables.take(mesa)
  // the waiter may have gone on to other guests meanwhile
  if (page.screen === 'diners' && page.tableId === mesa_id) {
    page.roomId = mesa.salon_id
    openComanderoView(mesa_id)
  }
  // Not awaited, so the order view opens without waiting for the empty order. The others are told
  // a second time because the first message went out before that order was stored. A colleague is
  // met here and not earlier because the opener's name comes with this result.
  storeEmptyOrder(mesa_id, sesion.id, pax).then(opener => {
    tellOthers('force_sync', { mesa_id })
    if (ya_abierta) meetColleague(mesa_id, opener, pax)
  })
}

/** Two waiters have opened the table: each hears of the other, and the number of guests is that of the first. */
function meetColleague(mesa_id: string, opener: string | undefined, pax: number) {
  tellOthers('mesa_compartida', { mesa_id, nombre: session()?.nombre })
  const diners = `${pax} ${pax === 1 ? 'comensal' : 'comensales'}`
  waiterToast(
    `👥 ${opener ? `${opener} ya ha abierto esta mesa` : 'Esta mesa ya estaba abierta'}: ${diners}`,
    4000,
  )
}

/**
 * An opened table has an order, so that every screen sees its guests before they have ordered. When it is there
 * already, the answer is the name of whoever made it.
 */
async function storeEmptyOrder(mesa_id: string, sesion_id: string, comensales: number) {
  const creado_por = session()?.nombre
  // Of the open orders of this session the oldest decides, since its maker came first. Orders of
  // another session at the same table do not count.
  const { data: known } = await backendClient
    .from('comandas')
    .select('datos_cliente')
    .eq('mesa_id', mesa_id)
    .eq('sesion_id', sesion_id)
    .in('estado', openStates)
    .order('creado_el')
    .limit(1)
  if (known?.length) return known[0].datos_cliente.creado_por
  // Nothing is returned on this path, so when the table was open all the same, meetColleague says
  // so without a name.
  const { error } = await backendClient.from('comandas').insert({
    mesa_id,
    local_id: restaurant.id,
    sesion_id,
    tipo: 'Mesa',
    estado: 'abierta',
    items: [],
    datos_cliente: { comensales, creado_por },
  })
  // The table itself is open by now, so a failure here is logged and does not stop the waiter.
  if (error) console.error('No se pudo crear comanda inicial:', error.message)
}

// ---------------------------------------------------------------- more or fewer guests later

export async function editComanderoPax() {
  const table = selectedTable()
  if (!table) return
  const before = dinersAt(table) || 1
  const answer = prompt('Numero de comensales:', String(before))
  // Cancel gives null and ends quietly, whereas an empty answer goes on and is refused below.
  if (answer === null) return
  const diners = Number.parseInt(answer, 10)
  // Written as a negated range so that NaN is refused too: an empty answer parses to NaN, for
  // which both comparisons are false. '4 personas' parses to 4 and passes; 0 and 100 do not.
  if (!(diners >= 1 && diners <= 99)) return alert('Introduce un numero entre 1 y 99')
  if (diners === before) return
  const error = await changeDiners(table, diners)
  if (error) return alert(`Error al actualizar comensales: ${error.message}`)
  waiterToast(`✓ Comensales actualizados a ${diners}`)
}

// ---------------------------------------------------------------- the keypad

export function dinersScreen() {
  // The table may be missing when this is drawn: the heading then shows a question mark and the
  // room's name stays empty.
  const table = selectedTable()
  const room = restaurant.rooms.find(known => known.id === table?.salon_id)
  return html`<div class="mx-auto flex h-full max-w-md flex-col sideways:max-w-2xl">
    <header class="flex items-center gap-1 bg-base-100 px-2 py-2 shadow-xs short:py-1">
      ${iconButton('arrow_back', 'Volver', closePaxView)}
      <div class="min-w-0 flex-1 leading-tight">
        <h1 class="line-clamp-2 text-lg leading-tight font-bold">Mesa ${table ? tableLabel(table) : '?'}</h1>
        <p class="truncate text-xs opacity-70">${room?.nombre}</p>
      </div>
    </header>
    <div class="max-h-[40dvh] shrink-0 overflow-y-auto bg-base-100">${earlierGuests()}</div>
    <main class="grid min-h-0 flex-1 grid-rows-[1fr] gap-3 overflow-y-auto p-4 short:gap-2 short:py-2 sideways:grid-cols-2">
      ${dinersPad()}
      <button class="btn btn-primary btn-xl sticky bottom-0 short:btn-lg disabled:bg-primary disabled:text-primary-content" ?disabled=${isBusy('opening-table')} @click=${abrirMesa}>
        ${busyLabel('opening-table', 'ABRIR MESA', 'ABRIENDO...')}
      </button>
    </main>
  </div>`
}
