import { notThereYet } from '../../shared/not-there-yet.ts'
import type { View } from '../views.ts'

export const printers: View = { open: () => {}, draw: () => notThereYet('«Impresoras»') }
