import { notThereYet } from '../../../shared/not-there-yet.ts'

export const allergensTab = () => notThereYet('«Alérgenos»')
