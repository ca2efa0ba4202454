/** The same numbers for the same seed. */
export function dice(seed: number) {
  let state = seed
  const roll = () => {
    state = (state * 48271) % 2147483647
    return state / 2147483647
  }
  const upTo = (most: number) => Math.floor(roll() * most)
  return {
    upTo,
    often: (share: number) => roll() < share,
    one: <T>(things: T[]) => things[upTo(things.length)],
  }
}
