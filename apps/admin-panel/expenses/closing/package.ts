/** Hands the books of a quarter to the owner as a ZIP, or has the backend mail them to the accountant. */
import type { Voucher } from '../../../../domain/quarter-books/books.ts'
import { packageName, packQuarter } from '../../../../domain/quarter-books/package.ts'
import { backendClient } from '../../../shared/backend/index.ts'
import type { Answered } from '../../../shared/backend/request.ts'
import { download } from '../../../shared/download.ts'
import { askText, once } from '../../../shared/kit/index.ts'
import { showToast } from '../../../shared/toast.ts'
import { changeRestaurant, restaurant } from '../../restaurant.ts'
import { page } from '../../state.ts'
import { readDocument } from '../document.ts'

/**
 * Delivers the books of one quarter in one of two ways. For a download the backend makes the
 * books, the attached documents are read here, and everything is packed and saved in the browser.
 * For a mail the accountant's address is settled and stored first, and then the backend does the
 * sending. Both ways run inside `told`, so a step may simply throw and the owner gets a toast.
 */
interface Quarter {
  anio: number
  trimestre: number
}

/**
 * The address is settled before `once` starts, so the mail button does not look busy while the
 * owner is still being asked. Without a usable address nothing is sent.
 */
export async function gdDownloadCierre(mode: 'download' | 'email', quarter: Quarter, typed: string) {
  if (mode === 'download') return once('closing download', () => told(saveZip(quarter)))
  const address = await accountant(typed)
  if (address) await once('closing email', () => told(mail(quarter, address)))
}

/**
 * Takes work that has already begun and ends normally even when that work fails, so its callers
 * have nothing to catch.
 */
async function told(work: Promise<void>) {
  try {
    await work
  } catch (error) {
    console.error('El cierre del trimestre no ha salido:', error)
    showToast(`Error: ${(error as Error).message || 'desconocido'}`, 'error', 8000)
  }
}

/**
 * The backend reports an error as part of its answer. Throwing it here lets the callers use the
 * data directly and leaves the message to `told`.
 */
async function dataOf<Data>(asked: Promise<Answered<Data>>) {
  const { data, error } = await asked
  if (error) throw new Error(error.message)
  return data
}

/**
 * Both backend functions get this same body, so the field names of `Quarter` are part of what is
 * sent.
 */
const here = (quarter: Quarter) => ({ local_id: page.adminLocalId, ...quarter })

// ---------------------------------------------------------------- the ZIP

async function saveZip(quarter: Quarter) {
  const { anio, trimestre } = quarter
  const { soportes, stats, ...files } = await dataOf(
    backendClient.functions.invoke('generate-aeat-book', here(quarter)),
  )
  // Documents that cannot be read are left out instead of stopping the package. With 12 listed and
  // 10 read, the ZIP is still saved and the closing toast names 2.
  const vouchers = await readVouchers(soportes)
  const archive = await packQuarter({
    year: anio,
    quarter: trimestre,
    books: {
      recibidas: bytesOf(files.recibidas_b64),
      emitidas: bytesOf(files.emitidas_b64),
      resumen: bytesOf(files.resumen_b64),
    },
    sums: stats,
    vouchers,
  })
  download(new Blob([archive as BlobPart], { type: 'application/zip' }), packageName(anio, trimestre))
  showToast('ZIP descargado. ¡Envíaselo a tu gestor!')
  tellMissing(soportes.length - vouchers.length)
}

function tellMissing(documents: number) {
  if (documents) showToast(`Documentos que no se han podido añadir: ${documents}.`, 'warning', 8000)
}

/** Documents are read one after the other: a phone's line is soon full. */
async function readVouchers(vouchers: Voucher[]) {
  const read: { voucher: Voucher; content: Uint8Array }[] = []
  for (const voucher of vouchers) {
    const { data, error } = await readDocument(voucher.archivo_url)
    if (data) read.push({ voucher, content: new Uint8Array(await data.arrayBuffer()) })
    else console.warn('No se ha podido descargar el documento:', voucher.archivo_url, error)
  }
  return read
}

/**
 * `atob` gives one character for each byte, with codes from 0 to 255, so the codes are the bytes:
 * "AQI=" becomes 1 and 2.
 */
const bytesOf = (base64: string) => Uint8Array.from(atob(base64), letter => letter.charCodeAt(0))

// ---------------------------------------------------------------- the mail

const known = () => restaurant.row?.config_servicio.gestor_email ?? ''

/** The accountant's address: as typed, else as remembered, else as the owner answers now. */
async function accountant(typed: string) {
  // A typed text without an @ is passed over in favour of the remembered address, and the question
  // comes only when none is remembered. The check below covers the remembered and the answered
  // address too, so a dismissed question ends with the warning.
  const address = typed.includes('@')
    ? typed.trim()
    : known() || (await askText('Email del gestor al que enviar el ZIP:'))
  if (address?.includes('@')) return address
  showToast('Email inválido', 'warning')
}

/**
 * An address that differs from the remembered one is stored before sending, with the other
 * settings of `config_servicio` copied along so that they are kept.
 */
async function mail(quarter: Quarter, gestor_email: string) {
  // the backend writes to the address that is stored
  const isStored =
    known() === gestor_email ||
    (await changeRestaurant(row => ({ config_servicio: { ...row.config_servicio, gestor_email } })))
  if (!isStored) return
  // Counts the backend leaves out become 0, and a 0 shows no toast. Documents that did not fit and
  // documents that could not be added are told separately.
  const {
    enviado,
    faltan = 0,
    no_caben: tooMuch = 0,
  } = await dataOf(backendClient.functions.invoke('send-gestor-email', here(quarter)))
  if (!enviado)
    return void showToast('No hay un servidor de correo: descarga el ZIP y envíaselo tú.', 'warning', 8000)
  showToast(`✉️ Enviado al gestor (${gestor_email})`)
  if (tooMuch)
    showToast(
      `En el correo no han cabido todos los documentos (faltan ${tooMuch}). Tu gestor ve cuáles son, y el ZIP los tiene.`,
      'warning',
      12_000,
    )
  tellMissing(faltan)
}
