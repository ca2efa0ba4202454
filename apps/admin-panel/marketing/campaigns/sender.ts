/** The restaurant as its mails show it. */
import { takesGuestBookings } from '../../../../domain/bookings.ts'
import type { Sender } from '../../../../domain/mail-templates.ts'
import type { WebButton } from '../../../../domain/web-buttons.ts'
import { isSwitchedOn } from '../../../../domain/web-orders.ts'
import { type Restaurant, restaurant } from '../../restaurant.ts'
import { page } from '../../state.ts'

/**
 * Put together anew at each call, because the restaurant may be read after the page opens. Until
 * then the name comes from `page`, or is 'Tu Restaurante'.
 */
export function sender(): Sender {
  const { row } = restaurant
  // Reads null or undefined as an empty object, so a missing field is undefined and not an error.
  // The type is only asserted; nothing is checked.
  const texts = (object: unknown) => (object ?? {}) as Record<string, string | undefined>
  const tax = texts(row?.datos_fiscales)
  // `||` passes over empty strings too: a blank address gives way to the city. `ofrece` is
  // undefined while the restaurant is unread, which differs from an empty list, where nothing is
  // switched on.
  return {
    id: page.adminLocalId,
    nombre: row?.nombre.trim() || page.restaurantName || 'Tu Restaurante',
    logo_url: row?.logo_url,
    direccion: tax.direccion || tax.ciudad,
    telefono: tax.telefono || texts(row?.config_servicio).telefono,
    ofrece: row ? offeredBy(row) : undefined,
  }
}

/** As the office has switched them on. */
const offeredBy = (row: Restaurant): WebButton[] => [
  ...(takesGuestBookings(row) ? (['reservas'] as const) : []),
  ...(['llevar', 'domicilio'] as const).filter(service => isSwitchedOn(row, service)),
]
