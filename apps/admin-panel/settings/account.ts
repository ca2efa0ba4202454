import { notThereYet } from '../../shared/not-there-yet.ts'

export const loadCuentaTab = async () => {}

export const accountTab = () => notThereYet('«Mi Cuenta»')
