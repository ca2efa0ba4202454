/** For what can only do so much at a time: the most urgent work goes first. */

export interface Turns {
  /** Does the work when its turn comes. The lower its rank, the sooner, and in its order among those of one rank. */
  take<Result>(rank: number, work: () => Promise<Result>): Promise<Result>
  /** Whether anything waits that goes before this rank. */
  isWanted(rank: number): boolean
}

export function takeTurns(places = 1): Turns {
  const waiting: (() => Promise<void>)[][] = []
  let busy = 0

  /** The less urgent, the fewer places it may fill: there is one left for an order. */
  const isFree = (rank: number) => busy < places - rank * Math.floor(places / 8)

  function startNext() {
    const rank = waiting.findIndex(queue => queue?.length)
    if (rank < 0 || !isFree(rank)) return
    busy++
    const work = waiting[rank].shift() as () => Promise<void>
    void work().then(() => {
      busy--
      startNext()
    })
  }

  return {
    take: (rank, work) =>
      new Promise((resolve, reject) => {
        waiting[rank] ??= []
        waiting[rank].push(() => work().then(resolve, reject))
        startNext()
      }),
    isWanted: rank => waiting.slice(0, rank).some(queue => queue?.length),
  }
}
