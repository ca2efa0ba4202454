import { notThereYet } from '../../shared/not-there-yet.ts'

export const serviceTab = () => notThereYet('«Servicio»')
