/** Lazy loading of the till beyond its floor (rest.ts), right after it. */
import { partForLater } from '../shared/dining-room/later.ts'

export const { rest, withRest, bringRest } = partForLater<typeof import('./rest.ts')>()
