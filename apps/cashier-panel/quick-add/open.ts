/** Opens the quick add: products for the table at hand. */
import { mostrarNotificacion } from '../notice.ts'

export const openQuickAddMenu = async () => mostrarNotificacion('Añadir productos todavía no está disponible')
