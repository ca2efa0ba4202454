import { notThereYet } from '../../shared/not-there-yet.ts'
import type { View } from '../views.ts'

export const tables: View = { open: () => {}, draw: () => notThereYet('«Mesas y Plano»') }
