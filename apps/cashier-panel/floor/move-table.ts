/** Moves the guests of the open table, or joins them with others. */
import { mostrarNotificacion } from '../notice.ts'

export const openChangeTableModal = async () =>
  mostrarNotificacion('Cambiar de mesa todavía no está disponible')
