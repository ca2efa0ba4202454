/** The floor plan: the rooms with their tables and walls, and the QR codes of the tables. */
import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { isOnPlan } from '../../../domain/floor-editing.ts'
import {
  addPiece,
  addRoom,
  allPieces,
  floor,
  loadFloor,
  newTable,
  type Room,
  select,
  sketch,
  storeAll,
  storeSketch,
} from '../../shared/floor-plan/floor.ts'
import { publish } from '../../shared/handlers.ts'
import { icon } from '../../shared/icon.ts'
import { askText, busyLabel, once } from '../../shared/kit/index.ts'
import { notRead } from '../../shared/kit/notice.ts'
import { oneAtATime } from '../../shared/one-at-a-time.ts'
import { showToast } from '../../shared/toast.ts'
import { heading } from '../heading.ts'
import { page } from '../state.ts'
import type { View } from '../view.ts'
import { deleteSalon, deleteWall } from './delete.ts'
import { plan, startTableDrag, startTableResize, startTableRotate } from './plan.ts'
import { exportSalonQrZip } from './qr-archive.ts'
import { openTableSettings } from './settings.ts'

publish({ setActiveSalon, deleteSalon, startTableDrag, startTableResize, startTableRotate })
publish({ openTableSettings, deleteWall })

// ---------------------------------------------------------------- handlers

/** Reads the floor, and puts right what has no place on it. */
const loadFloorplan = oneAtATime(async () => {
  const restaurant = page.adminLocalId
  // The floor of another restaurant is emptied before the read, so its rooms are never shown as
  // this one's and the view falls back to its skeleton. Coming back to the same restaurant keeps
  // the known plan on the screen while it is read again.
  if (floor.restaurant !== restaurant) Object.assign(floor, { restaurant, rooms: null, selected: null })
  // A failed read must end here. Missing rooms would otherwise pass for a restaurant that has
  // none, and the next step would add one.
  if (!(await loadFloor())) return
  // A floor without rooms gets its first, as pieces need one to lie in. If that fails the repairs
  // are left out, for they rely on there being a first room.
  if (!floor.rooms?.length && !(await addRoom('Salón'))) return
  for (const piece of allPieces()) {
    // A piece that names no room goes into the first one, which is why a room had to exist before
    // this loop.
    if (!piece.salon_id) sketch(piece.id, { salon_id: floor.rooms?.[0].id })
    // All pieces that are off the plan land on the same spot, one on top of the other, and can be
    // dragged apart from there.
    if (!isOnPlan(piece)) sketch(piece.id, { x: 20, y: 20 })
    // Awaited inside the loop, so the pieces are stored one after another and not all at once.
    await storeSketch(piece.id)
  }
})

function setActiveSalon(id: string) {
  floor.roomId = id
  // The chosen piece belongs to the room that is left and is no longer drawn, so the choice must
  // not outlive the change of room.
  select(null)
}

async function addNewRoom() {
  const name = await askText('Nombre de la nueva zona (ej: Terraza):')
  // An answer without text adds no room.
  if (name) addRoom(name)
}

/**
 * A wall goes through the same addPiece as a table. It seats nobody and leads no guest to a menu,
 * hence the capacity of 0 and the null for its code.
 */
const addWall = () =>
  addPiece({ numero_mesa: 'MUR', forma: 'wall_h:200:20:0', capacidad: 0, qr_code_data: null })

/** Every change is stored when it is made; the last one may still be on its way. */
const savePlan = () =>
  once('plan', async () => {
    // The message depends on the answer of storeAll, so success is not announced when something
    // could not be stored.
    if (await storeAll()) showToast('Diseño de sala guardado correctamente.')
  })

// ---------------------------------------------------------------- the view

export const tables: View = {
  open: loadFloorplan,
  // The order of the cases matters. Rooms that are known are drawn even if a later read has
  // failed; the failure is shown only while there are none to draw, and the skeleton only while
  // there is neither.
  draw: () => html`
    ${heading('Distribución de Sala', 'Diseña el plano de tu restaurante y gestiona QRs.', buttons())}
    ${
      floor.rooms
        ? html`<section class="card h-96 overflow-hidden lg:h-[max(28rem,calc(100dvh-12rem))] bg-base-100">
            ${roomTabs(floor.rooms)} ${plan()}
          </section>`
        : floor.failure
          ? unread()
          : html`<div class="skeleton h-96" aria-busy="true"></div>`
    }`,
}

/** Pieces are put into a room, which a quick hand may be ahead of. */
const buttons = () => html`
  <div class="flex flex-wrap gap-2">
    <button id="export-qrs-btn" class="btn bg-base-100" @click=${exportSalonQrZip}>
      ${busyLabel('qr-archive', html`${icon('qr_code_2')} Exportar QRs`, 'Generando ZIP...')}
    </button>
    <button id="add-salon-btn" class="btn bg-base-100" @click=${addNewRoom}>Nueva Zona</button>
    <button id="add-wall-btn" class="btn bg-base-100" ?disabled=${!floor.roomId} @click=${addWall}>🧱 Muro</button>
    <button id="save-floorplan-btn" class="btn bg-base-100" @click=${savePlan}>Guardar Plano</button>
    <button id="add-table-btn" class="btn btn-primary" ?disabled=${!floor.roomId} @click=${() => addPiece(newTable)}>+ Mesa</button>
  </div>`

/**
 * Tabs are keyed by the room's id, so each keeps its element and its focus when another room is
 * added or deleted. The ✕ of a tab that is not open is invisible and lets the pointer through
 * until the tab is hovered or the button gets the keyboard's focus. That way a room is not deleted
 * by a button nobody could see.
 */
const roomTabs = (rooms: Room[]) => html`
  <nav id="salon-tabs" class="flex shrink-0 gap-1 overflow-x-auto border-b border-base-300 p-2" aria-label="Zonas">
    ${repeat(
      rooms,
      room => room.id,
      ({ id, nombre }) => {
        const isOpen = id === floor.roomId
        return html`<span class="group join shrink-0 rounded-field ${isOpen ? 'bg-primary/10 text-primary' : ''}">
          <button
            class="btn join-item btn-ghost max-w-60 border-0 bg-transparent"
            aria-current=${isOpen ? 'true' : nothing}
            @click=${() => setActiveSalon(id)}
          >
            <span class="truncate">${nombre}</span>
          </button>
          <button
            class="btn btn-square join-item btn-ghost ${isOpen ? '' : 'pointer-events-none opacity-0 group-hover:pointer-events-auto group-hover:opacity-100 focus-visible:opacity-100'}"
            title="Eliminar zona"
            aria-label="Eliminar zona: ${nombre}"
            @click=${() => deleteSalon(id, nombre)}
          >
            ✕
          </button>
        </span>`
      },
    )}
  </nav>`

/**
 * Hands over loadFloorplan and not the bare loadFloor, so that a new attempt that succeeds also
 * puts the pieces right.
 */
const unread = () =>
  notRead('No se ha podido leer el plano.', floor.failure, loadFloorplan, { isThere: false })
