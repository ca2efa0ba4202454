/** For what can only do so much at a time: the most urgent work goes first, and nobody waits for another's heap of it. */

export interface Turns {
  /**
   * Does the work when its turn comes. The lower its rank, the sooner. Within a rank those who ask take turns, each with
   * their own work in its order.
   */
  take<Result>(rank: number, who: string, work: () => Promise<Result>): Promise<Result>
  /** Whether anything waits that goes before this rank. */
  isWanted(rank: number): boolean
}

type Work = () => Promise<void>

export function takeTurns(places = 1): Turns {
  /** By rank, and there by who asks; whoever had the last turn stands last. */
  const waiting: Map<string, Work[]>[] = []
  let busy = 0

  /** The less urgent, the fewer places it may fill: there is one left for an order. */
  const isFree = (rank: number) => busy < places - rank * Math.floor(places / 8)

  function startNext() {
    const rank = waiting.findIndex(people => people?.size)
    if (rank < 0 || !isFree(rank)) return
    const [[who, works]] = waiting[rank]
    const work = works.shift() as Work
    waiting[rank].delete(who)
    if (works.length) waiting[rank].set(who, works)
    busy++
    void work().then(() => {
      busy--
      startNext()
    })
  }

  return {
    take: (rank, who, work) =>
      new Promise((resolve, reject) => {
        waiting[rank] ??= new Map()
        const mine = waiting[rank].get(who) ?? []
        mine.push(() => work().then(resolve, reject))
        waiting[rank].set(who, mine)
        startNext()
      }),
    isWanted: rank => waiting.slice(0, rank).some(people => people?.size),
  }
}
