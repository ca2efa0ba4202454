/** Lazy loading of the waiters' page beyond its map (rest.ts), right after it. */
import { partForLater } from '../shared/dining-room/later.ts'

export const { rest, withRest, bringRest } = partForLater<typeof import('./rest.ts')>()
