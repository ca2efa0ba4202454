import { notThereYet } from '../../shared/not-there-yet.ts'
import type { View } from '../views.ts'

export const assistant: View = { open: () => {}, draw: () => notThereYet('«Configuración AI»') }
