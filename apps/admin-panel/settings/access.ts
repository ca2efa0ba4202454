import { notThereYet } from '../../shared/not-there-yet.ts'

export const loadEncargados = async () => {}

export const accessTab = () => notThereYet('«Accesos»')
