import { notThereYet } from '../../../shared/not-there-yet.ts'

export const modifiersTab = () => notThereYet('«Modificadores»')
