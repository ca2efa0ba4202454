import { notThereYet } from '../../shared/not-there-yet.ts'
import type { View } from '../views.ts'

export const kdsConfig: View = { open: () => {}, draw: () => notThereYet('«KDS Estaciones»') }
