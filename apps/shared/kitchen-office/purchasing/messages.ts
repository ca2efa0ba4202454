/** Orders on WhatsApp. They hold what is on the screen; the person sends them there. */
import { ownerMessage, supplierMessage } from '../../../../domain/purchasing.ts'
import { backendClient } from '../../backend/index.ts'
import type { Read } from '../../backend/rows.ts'
import { serviceTime } from '../../clock.ts'
import { showToast } from '../../toast.ts'
import { writeOnWhatsApp } from '../../whatsapp.ts'
import { office } from '../state.ts'
import { buying } from './order.ts'

const senderColumns = 'nombre, telefono'
/** The restaurant. It is read before a message is written: a browser opens a conversation only at the tap itself. */
let sender: Read<'locales', typeof senderColumns> | null = null

export async function loadSender() {
  const { data } = await backendClient
    .from('locales')
    .select(senderColumns)
    .eq('id', office.restaurantId)
    .maybeSingle()
  sender = data
}

const now = () => new Date(serviceTime())

export function sendWhatsAppProveedor(id: string) {
  const { words } = buying.how
  const lines = buying.lines.filter(line => line.proveedor_id === id)
  const supplier = lines[0]?.proveedores ?? buying.suppliers.find(one => one.id === id)
  if (!supplier?.telefono) return showToast(words.noPhone, 'error')
  if (!lines.length) return showToast(words.noLines, 'error')
  writeOnWhatsApp(supplier.telefono, supplierMessage(supplier.nombre, lines, now()))
}

export function sendWhatsAppOwner() {
  const { lines, how } = buying
  if (!lines.length) return showToast(how.words.nothingToSend, 'error')
  const title = `${how.words.title} - ${sender?.nombre || 'Restaurante'}`
  // without a phone the person chooses the conversation
  writeOnWhatsApp(sender?.telefono ?? '', ownerMessage(title, lines, now()))
}
