/** What is set up once for this till: its name and the printer of its receipts. */
import { mostrarNotificacion } from '../notice.ts'

export const openTerminalSetupModal = async () =>
  mostrarNotificacion('La configuración del terminal todavía no está disponible')
