/** The day by the restaurant's clock, wherever its owner is; the device's, while several restaurants stand together. */
import { momentOf } from '../../domain/wall-clock.ts'
import { serviceTime } from '../shared/clock.ts'
import { restaurant } from './restaurant.ts'

/** "2026-12-31" */
export const today = () => momentOf(new Date(serviceTime()), restaurant.row?.zona_horaria).date

export const thisYear = () => Number(today().slice(0, 4))
