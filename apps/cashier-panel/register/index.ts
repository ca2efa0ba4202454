/** The register, as the buttons in the till's bars open it. */
import { openCierreCajaModal } from './closing.ts'
import { openAperturaModal } from './opening.ts'
import { cashSession } from './session.ts'

export { abrirCajonMonedero, openDrawerForCash } from './drawer.ts'
export { openHistorialCierres } from './history.ts'
export { openRetiradaModal } from './withdrawal.ts'

/** Opens the register, or begins to close the open one. */
export const handleCajaBtn = () => (cashSession.opening ? openCierreCajaModal() : openAperturaModal())
