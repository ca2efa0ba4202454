import { notThereYet } from '../../shared/not-there-yet.ts'

export const profileTab = () => notThereYet('«Ficha»')
