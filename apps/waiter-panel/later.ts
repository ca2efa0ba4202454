/** The waiters' page beyond its map (rest.ts), which comes right after it. */
import { partForLater } from '../shared/dining-room/later.ts'

export const { rest, withRest, bringRest } = partForLater<typeof import('./rest.ts')>()
