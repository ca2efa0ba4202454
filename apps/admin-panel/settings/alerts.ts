import { notThereYet } from '../../shared/not-there-yet.ts'

export const alertsTab = () => notThereYet('«Alertas»')
