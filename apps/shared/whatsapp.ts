/** A conversation on WhatsApp with this phone, with the text ready to be sent. */
import { backendClient } from './backend/index.ts'

export function whatsApp(phone: string, text = '') {
  const address = (backendClient.settings.whatsAppUrl || 'https://wa.me').replace(/\/$/, '')
  return `${address}/${phone.replace(/\D/g, '')}${text && `?text=${encodeURIComponent(text)}`}`
}

/** Nine digits are a phone of this country, which WhatsApp does not know without it. */
export function withCountry(phone: string) {
  const digits = phone.replace(/\D/g, '')
  return digits.length === 9 && !phone.trim().startsWith('+') ? `34${digits}` : digits
}
