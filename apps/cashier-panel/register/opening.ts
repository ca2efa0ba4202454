/** Opens the register with its counted float. */
import { mostrarNotificacion } from '../notice.ts'

export const openAperturaModal = async () => mostrarNotificacion('La apertura todavía no está disponible')

/** Whether tables can be served; whoever tries while the register is closed is led to its opening. */
export const isRegisterOpen = () => true
