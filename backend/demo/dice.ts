/** Chance that falls the same in every run. */

export type Dice = ReturnType<typeof dice>

/** Each roll gives a number from 0 to below the sides. */
export function dice(seed: number) {
  return (sides: number) => {
    seed = (seed * 48271) % 2147483647
    return seed % sides
  }
}
