/** The frame around the plan: the rooms, the buttons that add to it, and the dialog for a new room. */
import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { redraw } from '../shared/draw.ts'
import { addPiece, addRoom, floor, loadFloor, newTable, storeAll } from '../shared/floor-plan/floor.ts'
import { icon } from '../shared/icon.ts'
import { busyLabel, newForm, once, openForm, text } from '../shared/kit/index.ts'
import logo from '../shared/logo.svg'
import { showToast } from '../shared/toast.ts'
import { canvas } from './canvas.ts'
import { configure, sidePanel } from './panel.ts'

// ---------------------------------------------------------------- handlers

const add = async (piece: Parameters<typeof addPiece>[0]) => {
  // Shared by tables and walls. The panel opens for the new piece, but only if addPiece has
  // returned an id.
  const id = await addPiece(piece)
  if (id) configure(id)
}

/**
 * A wall is stored as a piece like any table, with a capacity of 0 and no data for a QR code.
 */
const addWall = () => add({ numero_mesa: 'muro', forma: 'wall:200:20:0', capacidad: 0, qr_code_data: null })

/**
 * The key "save" is the same one that the header gives to busyLabel; the two must be changed
 * together, or the button no longer shows that it is saving. The toast appears only when storeAll
 * reports success.
 */
const save = () =>
  once('save', async () => {
    if (await storeAll()) showToast('¡Maquetación guardada con éxito! ✨')
  })

/**
 * Lives outside askRoom, so that what was typed outlasts a closed dialog.
 */
let newRoom = newForm('room', { nombre: '' })

/** The typed name stays for the next time, until there is a room of that name. */
async function askRoom() {
  // The object is read again when the dialog saves, so it has the name as typed by then. newRoom
  // may not be replaced before openForm has finished, because the fields are drawn from it.
  const { values } = newRoom
  const isThere = await openForm(newRoom, {
    title: 'Añadir Nueva Zona',
    size: 'small',
    quick: true,
    button: 'Crear Zona',
    fields: () => html`
      <p>Crea un nuevo salón o área (ej. Terraza, Barra, Salón VIP).</p>
      ${text(newRoom, 'nombre', { label: 'Nombre', placeholder: 'Nombre de la zona...', alone: true })}`,
    // An empty name gives null without asking addRoom. "Terraza" gives { error: null } if addRoom
    // succeeds, and null if it does not.
    save: async () => (values.nombre && (await addRoom(values.nombre)) ? { error: null } : null),
  })
  // After a cancelled dialog the old form stays, and with it the name.
  if (isThere) newRoom = newForm('room', { nombre: '' })
}

// ---------------------------------------------------------------- the screen

export const floorPlanEditor = () =>
  floor.rooms
    ? html`<div class="flex h-dvh flex-col">
        ${header()}
        <div class="relative flex min-h-0 flex-1">${canvas()} ${sidePanel()}</div>
      </div>`
    : html`<main class="grid h-dvh place-content-center justify-items-center gap-4 p-8 text-center" aria-busy=${!floor.failure}>
        <img class="size-16" src=${logo} alt="" data-brand-logo />
        ${
          floor.failure
            ? html`<p>No se ha podido leer el plano. ${floor.failure}</p>
                <button class="btn bg-base-100" @click=${loadFloor}>🔄 Reintentar</button>`
            : html`<p class="text-lg">Cargando Mapa de Sala...</p>`
        }
      </main>`

/**
 * The rooms are keyed by id, so a tab keeps its element when another is added. On a narrow screen
 * the order classes put the tabs and then the buttons below the title, each on a full row, while
 * the slot at the end moves up beside the title. The button for a table needs its arrow function:
 * bound directly, add would get the click event as its piece.
 */
const header = () => html`
  <header class="flex flex-wrap items-center gap-2 bg-base-100 px-3 py-2 shadow-xs lg:px-5">
    <img class="size-9 rounded-lg object-contain" src=${logo} alt="" data-brand-logo />
    <h1 class="pr-2 text-lg font-bold max-sm:flex-1">Gestor de Sala <span class="font-light">Zantivo</span></h1>
    <nav class="flex min-w-0 gap-1 overflow-x-auto py-1 max-sm:order-1 max-sm:w-full sm:flex-1" aria-label="Zonas">
      ${repeat(floor.rooms ?? [], ({ id }) => id, roomTab)}
      <button class="btn btn-square shrink-0" aria-label="Añadir zona" title="Añadir zona" @click=${askRoom}>
        ${icon('add')}
      </button>
    </nav>
    <div class="flex gap-2 max-sm:order-2 max-sm:w-full [&>*]:max-sm:flex-1 [&>*]:max-sm:px-1">
      <button class="btn" @click=${() => add(newTable)}>Añadir Mesa</button>
      <button class="btn" @click=${addWall}>Añadir Muro</button>
      <button class="btn btn-primary" @click=${save}>${busyLabel('save', 'Guardar', 'Guardando…')}</button>
    </div>
    <div id="zv-topbar-slot"></div>
  </header>`

/**
 * Changing rooms asks the server for nothing: canvas() picks the pieces by floor.roomId, so
 * setting it and drawing again is enough. For the other tabs "nothing" removes aria-current
 * altogether.
 */
const roomTab = ({ id, nombre }: { id: string; nombre: string }) => {
  const isOpen = id === floor.roomId
  return html`<button
    class="btn max-w-60 shrink-0 ${isOpen ? 'btn-neutral' : 'btn-ghost'}"
    aria-current=${isOpen ? 'true' : nothing}
    @click=${() => {
      floor.roomId = id
      redraw()
    }}
  >
    <span class="truncate">${nombre}</span>
  </button>`
}
