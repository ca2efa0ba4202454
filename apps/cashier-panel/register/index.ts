/** What the buttons of the till's bars do with the register. */
import { mostrarNotificacion } from '../notice.ts'
import { openAperturaModal } from './opening.ts'
import { cashSession } from './session.ts'

export { abrirCajonMonedero } from './drawer.ts'

const soon = (what: string) => () => mostrarNotificacion(`${what} todavía no está disponible`)

export const openRetiradaModal = soon('La retirada')
const openCierreCajaModal = soon('El cierre de caja')

/** Opens the register, or begins to close the open one. */
export const handleCajaBtn = () => (cashSession.opening ? openCierreCajaModal() : openAperturaModal())
