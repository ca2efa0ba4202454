/** A conversation on WhatsApp with this phone, with the text ready to be sent. Without a phone the person chooses it. */
import { fromAbroad } from '../../domain/countries.ts'
import { backendClient } from './backend/index.ts'
import { country } from './currency.ts'

export function whatsApp(phone: string, text = '') {
  const address = (backendClient.settings.whatsAppUrl || 'https://wa.me').replace(/\/$/, '')
  return `${address}/${fromAbroad(phone, country())}${text && `?text=${encodeURIComponent(text)}`}`
}

export const writeOnWhatsApp = (phone: string, text: string) =>
  void open(whatsApp(phone, text), '_blank', 'noopener')
