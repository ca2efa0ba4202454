/** A conversation on WhatsApp with this phone, with the text ready to be sent. Without a phone the person chooses it. */
import { backendClient } from './backend/index.ts'

export function whatsApp(phone: string, text = '') {
  const address = (backendClient.settings.whatsAppUrl || 'https://wa.me').replace(/\/$/, '')
  return `${address}/${withCountry(phone)}${text && `?text=${encodeURIComponent(text)}`}`
}

export const writeOnWhatsApp = (phone: string, text: string) =>
  void open(whatsApp(phone, text), '_blank', 'noopener')

/** Nine digits are a phone of this country, which WhatsApp does not know without it. */
function withCountry(phone: string) {
  const digits = phone.replace(/\D/g, '').replace(/^00/, '')
  return digits.length === 9 && !phone.trim().startsWith('+') ? `34${digits}` : digits
}
