import { notThereYet } from '../../../shared/not-there-yet.ts'

export const loadDynamicMenus = async () => {}

export const setMenusTab = () => notThereYet('«Menús Especiales»')
