import { notThereYet } from '../../../shared/not-there-yet.ts'

export const initZonas = async () => {}

export const zonesTab = () => notThereYet('«Zonas y Precios»')
