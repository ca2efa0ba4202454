import { notThereYet } from '../../shared/not-there-yet.ts'

export const fiscalTab = () => notThereYet('«Fiscal»')
