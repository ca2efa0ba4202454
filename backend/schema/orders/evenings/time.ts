/** Time passes, and what runs by itself does its work. */
import type { Moments } from './scene.ts'
import { cancel } from './witness.ts'

export const time: Moments = {
  async wait({ house, witness, one, tell }) {
    const minutes = one([2, 15, 45])
    tell(`${minutes} minutes`)
    const phones = witness.parties.flatMap(({ isGone, phones }) => (isGone ? [] : phones))
    await house.wait(minutes, phones)
    return (now, shown) => {
      // guests who had paid an hour ago count as gone, with what they have never sent
      const isLive = (whose: string) =>
        shown.tables.some(({ sesion_actual_id }) => now.seatings[sesion_actual_id ?? ''] === whose)
      cancel(now, ({ at, whose }) => at === 'unsent' && !isLive(whose))
    }
  },
}
