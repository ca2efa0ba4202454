import { notThereYet } from '../../shared/not-there-yet.ts'

export const hoursTab = () => notThereYet('«Horarios»')
