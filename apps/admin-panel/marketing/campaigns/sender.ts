/** The restaurant as its mails show it. */
import type { Sender } from '../../../../domain/mail-templates.ts'
import { restaurant } from '../../restaurant.ts'
import { page } from '../../state.ts'

export function sender(): Sender {
  const { row } = restaurant
  const texts = (object: unknown) => (object ?? {}) as Record<string, string | undefined>
  const tax = texts(row?.datos_fiscales)
  return {
    id: page.adminLocalId,
    nombre: row?.nombre.trim() || page.restaurantName || 'Tu Restaurante',
    logo_url: row?.logo_url,
    direccion: tax.direccion || tax.ciudad,
    telefono: tax.telefono || texts(row?.config_servicio).telefono,
  }
}
