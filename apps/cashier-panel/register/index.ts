/** What the buttons of the till's bars do with the register. */
import { mostrarNotificacion } from '../notice.ts'

const soon = (what: string) => () => mostrarNotificacion(`${what} todavía no está disponible`)

export const handleCajaBtn = soon('El cierre de caja')
export const openRetiradaModal = soon('La retirada')
export const abrirCajonMonedero = soon('El cajón')
