import { notThereYet } from '../../shared/not-there-yet.ts'
import type { View } from '../views.ts'

export const webButtons: View = { open: () => {}, draw: () => notThereYet('«Botones Web»') }
