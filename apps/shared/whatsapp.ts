/** A conversation on WhatsApp with this phone, with the text ready to be sent. */
import { backendClient } from './backend/index.ts'

export function whatsApp(phone: string, text = '') {
  const address = (backendClient.settings.whatsAppUrl || 'https://wa.me').replace(/\/$/, '')
  return `${address}/${phone.replace(/\D/g, '')}${text && `?text=${encodeURIComponent(text)}`}`
}
