/** Putting set menus together at the till. */
import { mostrarNotificacion } from '../notice.ts'

export const quickAddMenu = async (_menuId: string, _resume = false) =>
  mostrarNotificacion('Los menús todavía no están disponibles')
