import { notThereYet } from '../../../shared/not-there-yet.ts'

export const productsTab = () => notThereYet('«Carta Maestra»')
