/** Says what keeps the restaurant's web page from taking orders, though its services are switched on. */
import { html, nothing } from 'lit-html'
import { bringsOrders, pointOf } from '../../domain/delivery.ts'
import { isCardServiceOn } from '../../domain/web-orders.ts'
import { icon } from '../shared/icon.ts'
import type { Restaurant } from './restaurant.ts'

/** `hasZones` where that is known. */
export function webOrdersNote(row: Restaurant | null, hasZones?: boolean) {
  if (!row) return nothing
  const { config_servicio, config_impresoras, es_demo } = row
  const takesCards = isCardServiceOn(row) && (es_demo || config_impresoras.integraciones?.stripe_key)
  if (takesCards && config_impresoras.integraciones?.stripe_fallo)
    return note('Tus clientes no pueden pagar con tarjeta. Mira por qué en', 'payments', 'Pagos y Terminales')
  const delivers = bringsOrders(row)
  if (!takesCards && (delivers || config_servicio.takeaway !== false))
    return note(
      'Tu web todavía no acepta pedidos, porque se pagan con tarjeta: activa Stripe en',
      'payments',
      'Pagos y Terminales',
    )
  const reaches = pointOf(row) ? hasZones !== false : config_servicio.codigos_postales_permitidos?.length
  if (delivers && !reaches)
    return note(
      'Tu web todavía no reparte a ninguna parte: di adónde en',
      'delivery-config/zonas',
      'Zonas de Envío',
    )
  return nothing
}

const note = (words: string, view: string, name: string) => html`
  <p class="mb-4 rounded-field bg-info/10 px-4 py-3 text-sm" role="note">
    ${icon('info', 'align-middle text-info')} ${words} <a class="link" href="#${view}">${name}</a>.
  </p>`
