/** The dialog in which a supplier's invoice is read, reviewed, and its prices taken over into the catalogue. */
import { html } from 'lit-html'
import { type InvoiceLine, importOf } from '../../../domain/supplier-invoices.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { picturesOf } from '../../shared/documents/picture.ts'
import { redraw } from '../../shared/draw.ts'
import { icon } from '../../shared/icon.ts'
import { busyLabel, closeDialogs, isBusy, once, openDialog } from '../../shared/kit/index.ts'
import { chosenFile, inBase64 } from '../../shared/kit/picture.ts'
import { ingredients, page } from '../data.ts'
import { newReview, type Review, reviewed, reviewTable, wronglyPriced } from './review.ts'

/**
 * These follow the clock of processInvoice, one more each second, and say nothing about how far
 * the reading has come.
 */
const steps = [
  '· Digitalizando contenido...',
  '· Mapeando campos de precio...',
  '· Sincronizando con inventario...',
]

/**
 * Each state carries only what its view needs, so a review can be reached only after state has
 * been tested.
 */
type Scan = { state: 'upload' } | { state: 'processing'; steps: number } | { state: 'review'; review: Review }

/** Another one begins with each document: what is still under way for the one before finds that it is no longer wanted. */
let scan: Scan = { state: 'upload' }

function resetInvoiceScanner() {
  scan = { state: 'upload' }
  redraw()
}

/**
 * Stays pending while the dialog is open. The dialog is given as a function that reads scan, so
 * the same dialog goes from upload to processing to review, and the two buttons come with the
 * last.
 */
export async function openInvoiceScanner() {
  // Opens on the upload view whatever was left from before.
  resetInvoiceScanner()
  await openDialog(close => ({
    title: 'Escáner de Facturas AI',
    size: 'wide',
    close,
    body: content(),
    actions:
      scan.state === 'review'
        ? html`<button class="btn btn-ghost btn-lg max-sm:text-base" @click=${() => close()}>Descartar</button>
            <button class="btn btn-primary btn-lg max-sm:flex-1 max-sm:px-2 max-sm:text-base" aria-busy=${isBusy('invoice-import')} @click=${confirmInvoiceData}>
              ${busyLabel('invoice-import', 'Confirmar e Importar', 'Sincronizando...')}
            </button>`
        : undefined,
  }))
  // Closing the dialog in the middle of a reading ends here too: scan is then another object, and
  // the answer that arrives later is dropped.
  resetInvoiceScanner()
}

function content() {
  if (scan.state === 'review') return reviewTable(scan.review)
  return scan.state === 'processing' ? processing(scan.steps) : upload()
}

/**
 * Without preventDefault on dragover the browser would allow no drop here, and without it on drop
 * it might open the file in place of the page. The input is hidden from sight only, so the
 * keyboard still reaches it.
 */
const upload = () => html`<p class="mb-4 opacity-75">Sube una foto y deja que Zantivo extraiga los datos</p>
<label
  class="mb-5 grid cursor-pointer justify-items-center gap-3 rounded-box border-2 border-dashed border-base-300 px-4 py-12 text-center hover:bg-base-200 has-focus-visible:outline-2"
  @dragover=${(event: Event) => event.preventDefault()}
  @drop=${(event: DragEvent) => {
    event.preventDefault()
    processInvoice(event.dataTransfer?.files[0])
  }}
>
  <input
    class="sr-only"
    type="file"
    accept="image/*,application/pdf"
    @change=${(event: Event) => processInvoice(chosenFile(event))}
  />
  ${icon('upload_file', 'text-5xl text-primary')}
  <b class="text-lg">Suelta aquí tu factura o haz clic para subir</b>
  <span class="text-sm opacity-75">Formatos soportados: JPG, PNG, PDF</span>
</label>`

/**
 * From the third second on slice simply returns all the steps, so the count may run past the end
 * of the list.
 */
const processing = (
  done: number,
) => html`<div class="grid justify-items-center gap-2 py-12 text-center" role="status">
  <span class="loading loading-ring loading-xl"></span>
  <b class="text-lg">Analizando factura...</b>
  <p class="opacity-75">Identificando productos, precios y proveedores</p>
  <div class="h-20 text-left text-sm opacity-75">${steps.slice(0, done).map(step => html`<p>${step}</p>`)}</div>
</div>`

/**
 * Takes a document from the file field or from a drop. A new call replaces scan, so of two
 * documents given in quick succession only the later one can reach the review.
 */
async function processInvoice(file?: File) {
  // A file field without a choice, or a drop that carries no file, leaves the current view as it
  // is.
  if (!file) return
  // The object itself is the mark of this run: after the wait, scan === mine tells whether it is
  // still the one on screen.
  const mine: Scan = { state: 'processing', steps: 1 }
  scan = mine
  redraw()
  // Counts on mine and not on scan, which may by then belong to another document or be in review.
  const clock = setInterval(() => {
    mine.steps++
    redraw()
  }, 1000)
  try {
    const { lineas, prueba } = await read(file)
    if (scan === mine) scan = { state: 'review', review: newReview(lineas, prueba) }
  } catch (error) {
    // Logged even when the document is no longer wanted; the person is told only if it still is.
    console.error('OCR Error:', error)
    if (scan === mine) {
      resetInvoiceScanner()
      alert(`Error al procesar la factura: ${(error as Error).message}`)
    }
  } finally {
    // Reached on success and on failure. A clock left running would redraw the page each second
    // for as long as it is open.
    clearInterval(clock)
    redraw()
  }
}

/**
 * All or nothing: if one page fails, the lines of the pages before it are dropped with the error.
 */
async function read(file: File): Promise<{ lineas: InvoiceLine[]; prueba: boolean }> {
  const all = { lineas: [] as InvoiceLine[], prueba: false }
  // a page at a time: small print stays readable, and an order of six pages is no larger a question than a delivery note
  for (const picture of await picturesOf(file)) {
    // Each page is awaited before the next is sent, which also keeps the lines in the order of the
    // document.
    const { data, error } = await backendClient.functions.invoke('read-supplier-invoice', {
      local_id: page.restaurantId,
      image: await inBase64(picture),
      media_type: picture.type,
    })
    // The missing key gets words that say where to set it; other errors keep their own message.
    // Either way processInvoice catches it and shows it.
    if (error) throw new Error(error.code === 'ai_no_key' ? noKey : error.message)
    all.lineas.push(...data.lineas)
    // One page read by the trial reader is enough to mark the whole review as a trial.
    all.prueba ||= data.prueba
  }
  // Checked after the last page, so a page without products among others is no error.
  if (!all.lineas.length) throw new Error('No se ha encontrado ningún producto.')
  return all
}

const noKey = 'No has configurado tu API Key en el panel de Ajustes IA.'

/** The catalogue is read first: what a stopped import has stored, or a colleague since, is found there by its name. */
const confirmInvoiceData = () =>
  once('invoice-import', async () => {
    // The button exists only during a review, but this handler is also given out in
    // scannerHandlers and can be called at other times.
    if (scan.state !== 'review') return
    // Tested before anything is read or written, so a slip in one price leaves the catalogue
    // untouched.
    const wrong = wronglyPriced(scan.review)
    if (wrong) return alert(`Escribe un precio para "${wrong}".`)
    await ingredients.load()
    // A failed reading stops here: store is not called, because matching against a stale or empty
    // catalogue could add ingredients that exist already. An empty text from store means that all
    // went well.
    const failure =
      ingredients.failure || (await store(importOf(reviewed(scan.review), ingredients.rows ?? [])))
    // Done after a failure too, since part of the import may have been stored by then.
    await ingredients.load()
    // The dialog stays open with its review, choices and typed prices included, so the person can
    // confirm again.
    if (failure) return alert(`Error al procesar los datos: ${failure}`)
    // This also lets openInvoiceScanner go on to its last line, which clears the review.
    closeDialogs()
    alert('Datos importados correctamente. El inventario ha sido actualizado.')
  })

/** Returns the error, if there is one. */
async function store({ added, priced }: ReturnType<typeof importOf>) {
  // New ingredients go in with a single insert, before any price is changed; if it fails, no price
  // is touched. With none to add the call is left out.
  if (added.length) {
    const { error } = await backendClient
      .from('ingredientes')
      .insert(added.map(row => ({ ...row, local_id: page.restaurantId })))
    if (error) return error.message
  }
  // One update after another, stopping at the first error. If the second of three fails, the first
  // price stays stored and the third is not tried; the next confirmation works from the catalogue
  // as it then is.
  for (const [id, precio_referencia] of priced) {
    const { error } = await backendClient.from('ingredientes').update({ precio_referencia }).eq('id', id)
    if (error) return error.message
  }
  return ''
}

export const scannerHandlers = { closeInvoiceScanner: closeDialogs, processInvoice, confirmInvoiceData }
