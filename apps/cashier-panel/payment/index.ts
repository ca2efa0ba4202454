/** The ways of paying at a table. */
import { mostrarNotificacion } from '../notice.ts'
import type { Checkout } from './checkout.ts'

export const openSimplePayModal = async (_method: string, _checkout: Checkout) =>
  mostrarNotificacion('El cobro todavía no está disponible')

export const openMyPOSPayment = async (_checkout: Checkout) =>
  mostrarNotificacion('El datáfono todavía no está disponible')
