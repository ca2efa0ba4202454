import { notThereYet } from '../../shared/not-there-yet.ts'

export const paymentsTab = () => notThereYet('«Pagos»')
