/** The side panel of one piece. What is typed there shows on the plan and waits for "Guardar". */
import { html, nothing } from 'lit-html'
import type { Design } from '../../domain/floor-editing.ts'
import { redraw } from '../shared/draw.ts'
import {
  fillAnew,
  rotationField,
  sketchTyped,
  type TableForm,
  tableForm,
  watchNumber,
} from '../shared/floor-plan/fields.ts'
import { deletePiece, lostBookings, type Piece, pieceWith, select } from '../shared/floor-plan/floor.ts'
import { isWall } from '../shared/floor-plan/look.ts'
import { icon } from '../shared/icon.ts'
import { busyLabel, choices, confirmDelete, text } from '../shared/kit/index.ts'

/** A new number waits for "Guardar", also when the piece is moved meanwhile. */
export const typedLater: (keyof Design)[] = ['numero_mesa']

/**
 * The open form, or null while the panel is closed. It is tied to its piece by id, and the piece
 * is looked up anew at each draw.
 */
let form: TableForm | null = null

/**
 * Selecting a piece on the plan does not open the panel, this does. For an id without a piece the
 * form stays as it was.
 */
export function configure(id: string) {
  const piece = pieceWith(id)
  if (piece) form = tableForm(piece)
  select(id)
}

export function closePanel() {
  form = null
  redraw()
}

/** The panel shows what the hand does to its piece. */
export function followHand(id: string) {
  const piece = pieceWith(id)
  // The panel may be open for one piece while another is selected and moved. The ids are compared
  // so that the movement does not overwrite the fields of the wrong piece.
  if (form?.id === id && piece) fillAnew(form, piece)
}

/**
 * The bookings are looked up first, because what lostBookings returns becomes part of the
 * question. If the guest of the dialog says no, or the piece is not deleted, selection and panel
 * stay as they are.
 */
async function remove(piece: Piece) {
  const question = `¿Eliminar esta mesa permanentemente?${await lostBookings([piece])}`
  if (!(await confirmDelete(question)) || !(await deletePiece(piece.id))) return
  select(null)
  closePanel()
}

export function sidePanel() {
  const piece = pieceWith(form?.id ?? null)
  // A piece can vanish while its form is still set; then the panel is simply not drawn.
  if (!form || !piece) return nothing
  watchNumber(form)
  return html`<aside
    class="absolute z-10 flex flex-col gap-4 overflow-y-auto bg-base-100 p-5 shadow-xl transition-transform max-sm:inset-x-0 max-sm:bottom-0 max-sm:max-h-[60%] max-sm:rounded-t-box sm:inset-y-0 sm:right-0 sm:w-88 starting:translate-x-full"
    aria-label="Configurar Mesa"
  >
    <header class="flex items-center">
      <h2 class="flex-1 text-xl font-bold">Configurar Mesa</h2>
      <button class="btn btn-ghost btn-square -mr-2" aria-label="Cerrar" @click=${closePanel}>${icon('close')}</button>
    </header>
    ${fields(form, piece)}
    <button class="btn btn-lg mt-auto" @click=${() => remove(piece)}>
      ${busyLabel(piece.id, html`${icon('delete')} Eliminar Mesa`, 'Eliminando…')}
    </button>
  </aside>`
}

const fields = (form: TableForm, piece: Piece) => {
  // The events of the fields bubble up to the one wrapper, so a field needs no handler of its own.
  // Both kinds are heard, as a control may report a new value by either. The form comes in as a
  // parameter, so take keeps the one it was drawn with, even if the module's variable is set to
  // null later.
  const take = () => sketchTyped(form, 20)
  return html`<div class="grid gap-4" @input=${take} @change=${take}>
    ${text(form, 'numero_mesa', { label: 'Identificador', atOnce: false })}
    ${rotationField(form, `Rotación (${form.values.rotation}º)`)}
    ${text(form, 'capacidad', { label: 'Capacidad', keyboard: 'numeric', most: 4 })}
    <fieldset>
      <legend class="mb-1.5 text-sm font-medium">Medidas (px)</legend>
      <div class="grid grid-cols-2 gap-4">
        ${text(form, 'width', { label: 'Ancho', placeholder: 'An', keyboard: 'numeric', most: 4 })}
        ${text(form, 'height', { label: 'Alto', placeholder: 'Al', keyboard: 'numeric', most: 4 })}
      </div>
    </fieldset>
    ${
      isWall(piece)
        ? nothing
        : choices(form, 'shape', { label: 'Forma', options: { cuadrada: 'Cuadrada', circular: 'Circular' } })
    }
  </div>`
}
