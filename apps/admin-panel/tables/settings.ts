/** The settings of a table, and the QR code that leads to it. What is typed is stored by itself. */
import { html } from 'lit-html'
import { copyBeside, isCopied } from '../../shared/copy-field.ts'
import { download } from '../../shared/download.ts'
import { redraw } from '../../shared/draw.ts'
import {
  fillAnew,
  rotationField,
  sketchTyped,
  type TableForm,
  tableForm,
  watchNumber,
} from '../../shared/floor-plan/fields.ts'
import {
  floor,
  type Piece,
  pieceWith,
  select,
  storeSketch,
  storeSoon,
} from '../../shared/floor-plan/floor.ts'
import { icon } from '../../shared/icon.ts'
import { busyLabel, choices, openDialog, text } from '../../shared/kit/index.ts'
import { showToast } from '../../shared/toast.ts'
import { pngOf } from '../code-picture.ts'
import { deleteTable } from './delete.ts'
import { dinerLink, pictureName, qrPicture } from './qr.ts'

/** The picture of the open table's code. */
let code: HTMLCanvasElement | undefined

export async function openTableSettings(id: string) {
  const table = pieceWith(id)
  if (!table) return
  select(id)
  // The picture outlives the dialog. Without this the code of the table opened before would stand
  // here until the new one is drawn, and might be taken for this table's.
  code = undefined
  // Not awaited: the dialog opens at once with a skeleton in place of the picture.
  drawCode(table)
  // Made once, outside of the function that draws the dialog, so that what is typed survives each
  // redraw.
  const form = tableForm(table)
  await openDialog(close => {
    // Looked up at each drawing, so the card shows the name and link as they are now. The piece
    // from the opening stands in when it is no longer found, as after its deletion.
    const now = pieceWith(id) ?? table
    return {
      title: 'Mesa',
      size: 'large',
      close,
      body: html`<div class="grid items-start gap-6 pb-2 sm:grid-cols-[300px_minmax(0,1fr)]">
        ${fields(form)} ${card(now)}
      </div>`,
      actions: html`<button
        id="delete-table-btn"
        class="btn btn-lg max-sm:flex-1"
        @click=${async () => (await deleteTable(now)) && close()}
      >
        ${busyLabel(id, html`${icon('delete')} Eliminar Mesa`, 'Eliminando…')}
      </button>`,
    }
  })
  // Reached when the dialog has closed. It stores at once what the last keystroke had only left to
  // storeSoon.
  storeSketch(id)
  // Another piece may have been chosen in the meantime, and that choice is kept.
  if (floor.selected === id) select(null)
}

// ---------------------------------------------------------------- the table

/** The fields of what was refused show what is stored. */
async function seeStored(form: TableForm, store: Promise<boolean>) {
  // After a successful store there is nothing to do, and the fields keep what was typed. After a
  // refusal the piece is looked up again and the form filled from it; one that is gone by then is
  // left alone.
  const table = (await store) ? undefined : pieceWith(form.id)
  if (!table) return
  fillAnew(form, table)
  redraw()
}

function fields(form: TableForm) {
  watchNumber(form)
  // Both events bubble up from the fields, so one pair of handlers serves them all. input comes
  // with each keystroke and stores after a pause; change comes when a value is settled and stores
  // at once. The sketch has to be made first, as it is what gets stored. The code is drawn again
  // on change because the table's name is printed under it.
  return html`<div
    class="grid gap-4 sm:order-last"
    @input=${() => {
      sketchTyped(form, 80)
      seeStored(form, storeSoon(form.id))
    }}
    @change=${() => {
      sketchTyped(form, 80)
      seeStored(form, storeSketch(form.id))
      const table = pieceWith(form.id)
      if (table) drawCode(table)
    }}
  >
    <div class="grid grid-cols-2 gap-4">
      ${text(form, 'numero_mesa', { label: 'Nombre / Número' })}
      ${text(form, 'capacidad', { label: 'Pax', keyboard: 'numeric', most: 4 })}
      ${text(form, 'width', { label: 'Ancho', keyboard: 'numeric', most: 4 })}
      ${text(form, 'height', { label: 'Alto', keyboard: 'numeric', most: 4 })}
    </div>
    ${rotationField(form, `Rotacion ${form.values.rotation}°`)}
    ${choices(form, 'shape', { label: 'Forma', options: { cuadrada: 'Cuadrada', circular: 'Libre' } })}
  </div>`
}

// ---------------------------------------------------------------- its code

async function drawCode(table: Piece) {
  code = await qrPicture(table, 300)
  // code is a plain variable that nothing watches, so the finished picture appears only with this
  // redraw.
  redraw()
}

/**
 * The link in the field comes from the same dinerLink that the picture encodes, so what is copied
 * and what is scanned lead to the same place.
 */
const card = (table: Piece) => html`
  <div class="grid justify-items-center gap-3">
    ${
      code
        ? html`<img
            id="f-table-qr-large"
            class="size-75 rounded-box border border-base-300"
            src=${code.toDataURL()}
            alt="Código QR de la mesa ${table.numero_mesa}"
          />`
        : html`<div class="skeleton size-75"></div>`
    }
    <button id="download-single-qr" class="btn w-full" @click=${() => downloadTableQr(table)}>
      ${icon('download')} Descargar PNG
    </button>
    <input
      id="f-table-url"
      class="input w-full text-sm"
      readonly
      aria-label="Enlace de la mesa"
      .value=${dinerLink(table)}
      @click=${({ target }: Event) => (target as HTMLInputElement).select()}
    />
    <button id="copy-qr-url-btn" class="btn w-full" @click=${copyBeside}>
      ${isCopied(dinerLink(table)) ? '✓ Copiado' : html`${icon('content_copy')} Copiar URL`}
    </button>
  </div>`

/**
 * Draws a picture of its own instead of using the one on show, so it also works while that one is
 * still a skeleton. A failure at any step, from the drawing to the PNG, ends in the same message.
 */
async function downloadTableQr(table: Piece) {
  try {
    download(await pngOf(await qrPicture(table, 300)), pictureName(table))
  } catch (error) {
    console.error('Error descargando QR:', error)
    showToast('No se ha podido descargar el código QR.', 'error')
  }
}
