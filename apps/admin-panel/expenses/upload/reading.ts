/** A document on its way to an expense: chosen, read, reviewed and stored. */
import type { ExpenseReading } from '../../../../domain/expense-reading.ts'
import { fold } from '../../../../domain/fold.ts'
import { backendClient } from '../../../shared/backend/index.ts'
import {
  isImage,
  isPdf,
  keptOf,
  largestFile,
  mediaTypeOf,
  pictureOf,
} from '../../../shared/documents/picture.ts'
import { redraw } from '../../../shared/draw.ts'
import { idempotencyKey } from '../../../shared/idempotency-key.ts'
import { check } from '../../../shared/kit/form.ts'
import { agreesTo, askAbout, change, newForm, once } from '../../../shared/kit/index.ts'
import { inBase64 } from '../../../shared/kit/picture.ts'
import { showToast } from '../../../shared/toast.ts'
import { page } from '../../state.ts'
import { gdRefreshAlerts } from '../alerts.ts'

/** The owner's answers about a document. Most of them hold for the next one too. */
export const review = newForm('gestor', {
  tipo: 'factura',
  categoria: '',
  escandallos: false,
  numero: '',
  /** As it was read, or as the owner has put it right. */
  fecha: '',
  deducible: 'true',
})

const nothingYet = {
  /** Under which the expense will be stored, once. */
  id: '',
  file: null as File | null,
  /** The address on this page of the picture that was read. */
  picture: '',
  read: null as ExpenseReading | null,
  isTrial: false,
  /** Null when nobody could look. */
  isDuplicate: false as boolean | null,
  /** Why it could not be read. The file stays when it may be read another time: a photo just taken is nowhere else. */
  failure: '',
  /** The result of the document before, in words. */
  outcome: [] as string[],
}
export let pending = nothingYet

function begin(changes: Partial<typeof pending> = {}) {
  URL.revokeObjectURL(pending.picture)
  pending = { ...nothingYet, ...changes }
  redraw()
}

// ---------------------------------------------------------------- reading

export async function scanGestorInvoice(file?: File | null) {
  if (!file) return
  if (!isImage(file) && !isPdf(file))
    return void showToast(
      'Tipo de archivo no soportado. Sube una foto (JPG, PNG, HEIC, WEBP) o un PDF de la factura.',
      'error',
      8000,
    )
  begin({ id: idempotencyKey(), file })
  askAbout(review, () => pending.file !== null, begin)
  const { id } = pending
  const isWanted = () => pending.id === id
  try {
    const image = await pictureOf(file)
    if (!isWanted()) return
    pending.picture = URL.createObjectURL(image)
    pending.file = keptOf(file, image)
    const { data, error } = await backendClient.functions.invoke('read-expense', {
      local_id: page.adminLocalId,
      image: await inBase64(image),
      media_type: image.type,
    })
    if (error) throw new Error(error.code === 'ai_no_key' ? noKey : error.message)
    const isDuplicate = await isThereAlready(data.leida)
    if (isWanted()) {
      Object.assign(pending, { read: data.leida, isTrial: data.prueba, isDuplicate })
      change(review, 'fecha', data.leida.fecha ?? '')
    }
  } catch (error) {
    if (isWanted())
      begin({
        failure: `Error al analizar factura: ${(error as Error).message}`,
        file: pending.picture ? pending.file : null,
      })
  }
  redraw()
}

const noKey = 'Debes configurar tu API Key de OpenRouter en Ajustes → Configuración AI.'

/** With another day it may be a document that is stored already. */
export async function changeDate() {
  const { id, read } = pending
  const isDuplicate = read ? await isThereAlready({ ...read, fecha: review.values.fecha }) : false
  if (pending.id === id) Object.assign(pending, { isDuplicate })
  redraw()
}

async function isThereAlready({ fecha, total, nif, proveedor }: ExpenseReading) {
  if (!fecha) return false
  const { data, error } = await backendClient
    .from('facturas_gastos')
    .select('nif, proveedor')
    .eq('local_id', page.adminLocalId)
    .eq('fecha_factura', fecha)
    .eq('total', total)
  if (error) return null
  return data.some(
    one => (nif && one.nif === nif) || (proveedor && fold(one.proveedor ?? '') === fold(proveedor)),
  )
}

// ---------------------------------------------------------------- storing

export const saveGestorInvoice = () =>
  once('gestor-save', async () => {
    const { id, read, file } = pending
    if (!read || !file || !check(review, 'fecha')) return
    const isKept = file.size <= largestFile
    if (!isKept && !(await agreesTo(tooLarge, '📎', 'Guardar'))) return
    const { numero, fecha, categoria, deducible, tipo, escandallos } = review.values
    const { error } = await backendClient.functions.invoke('store-expense', {
      id,
      local_id: page.adminLocalId,
      leida: { ...read, fecha },
      tipo,
      numero_factura: numero.trim() || null,
      categoria_id: categoria || null,
      deducible: deducible === 'true',
      escandallos,
      archivo: isKept
        ? { nombre: file.name, tipo: mediaTypeOf(file), contenido: await inBase64(file) }
        : null,
    })
    if (error) return void showToast(`Error al guardar: ${error.message}`, 'error', 8000)
    const outcome = read.lineas.length
      ? ['✅ Factura guardada correctamente.', ...(escandallos ? await matchProducts(id) : [])]
      : ['Factura archivada correctamente.']
    // the next document has a number of its own
    if (review.values.numero === numero) change(review, 'numero', '')
    if (pending.id === id) begin({ outcome })
    else {
      showToast(outcome[0])
      // what was chosen meanwhile may be the same document again
      await changeDate()
    }
    gdRefreshAlerts()
  })

const tooLarge = `No se pudo subir el archivo original: supera los 8 MB.

La factura se guardará igualmente pero sin archivo adjunto.`

/** Says what the catalogue has made of the products. What does not answer now is made up for with the next document. */
async function matchProducts(factura_id: string) {
  const { data } = await backendClient.functions.invoke('match-invoice-products', {
    local_id: page.adminLocalId,
    factura_id,
  })
  if (!data) return []
  const dearer = data.matched.filter(({ alerta }) => alerta).length
  return [
    data.created.length && `• ${data.created.length} producto(s) nuevos añadidos al catálogo`,
    data.matched.length && `• ${data.matched.length} producto(s) reconocidos`,
    dearer && `⚠️ ${dearer} producto(s) con subida de precio detectada`,
    data.pending.length && `🔎 ${data.pending.length} producto(s) pendientes de revisar (catálogo > revisar)`,
  ].filter(line => line !== 0)
}
