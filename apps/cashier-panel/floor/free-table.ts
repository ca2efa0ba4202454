/** Ends the service of a table without a payment. */
import { mostrarNotificacion } from '../notice.ts'

export const liberarMesa = async () => mostrarNotificacion('Liberar la mesa todavía no está disponible')
export const cancelarComanda = async () =>
  mostrarNotificacion('Cancelar la comanda todavía no está disponible')
