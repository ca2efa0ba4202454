import { notThereYet } from '../../shared/not-there-yet.ts'
import type { View } from '../views.ts'

export const payments: View = { open: () => {}, draw: () => notThereYet('«Pagos y Terminales»') }
