/** What is set for this till. */
import { mostrarNotificacion } from '../notice.ts'

export const openSettings = async () => mostrarNotificacion('Los ajustes todavía no están disponibles')
