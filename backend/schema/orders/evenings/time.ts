/** Time passes, and what runs by itself does its work. */
import type { Moments } from './scene.ts'
import { loseEndedCarts } from './witness.ts'

export const time: Moments = {
  async wait({ house, witness, one, tell }) {
    const minutes = one([2, 15, 45])
    tell(`${minutes} minutes`)
    const phones = witness.parties.flatMap(({ isGone, phones }) => (isGone ? [] : phones))
    await house.wait(minutes, phones)
    // guests who had paid an hour ago count as gone, and so do those who have only looked at the menu
    return loseEndedCarts
  },
}
